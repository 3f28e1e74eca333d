#include "LumedraInfrastructure/Settings/DMRegistryManager.h"
#include "Platform/Settings/FileRegistryStore.h"
#include "Support/Sandbox.h"

#include <benchmark/benchmark.h>
#include <cstdlib>

namespace {

// A tree of the size and shape of a rich set of hanging protocols: 66 protocols for 2 monitors of 3 viewports each, and
// 48 values for a viewport.
constexpr std::array listLengths{66, 2, 3};

struct Node : DMNamedObject {
    explicit Node(std::size_t level = 0) : DMNamedObject("node"), level(level) {
        if (level < listLengths.size())
            for (int index = 0; index < listLengths[level]; ++index)
                children.Add(std::make_unique<Node>(level + 1));
    }

    const std::size_t level;
    DMVectorManager<Node> children;
    std::array<bool, 16> flags{};
    std::array<int, 16> numbers{};
    std::array<float, 8> factors{};
    std::array<std::string, 8> texts;
};

struct NodeSetting : DMComplexSetting {
    NodeSetting(const std::string& name, DMNamedObject* object)
        : DMComplexSetting(name, object), node(static_cast<Node&>(*object)) {}

    void ExchangeMembers() override {
        if (node.level < listLengths.size()) {
            ExchangeVector("mChildVector");
            return;
        }
        for (std::size_t index = 0; index < node.flags.size(); ++index) {
            ExchangeBool(node.flags[index], "mbShowOverlay" + std::to_string(index));
            ExchangeInt(node.numbers[index], "mImageAlignment" + std::to_string(index));
        }
        for (std::size_t index = 0; index < node.factors.size(); ++index) {
            ExchangeFloat(node.factors[index], "mWindowCenter" + std::to_string(index));
            ExchangeString(node.texts[index], "mDescription" + std::to_string(index));
        }
    }
    std::unique_ptr<DMComplexSetting> CreateElementSetting(const std::string& name, DMNamedObject* element) override {
        return std::make_unique<NodeSetting>(name, element);
    }
    DMNamedObject* GetElement(const std::string&, int index) override { return node.children[index]; }
    int GetElementCount(const std::string&) override { return node.children.GetCount(); }
    void SetElementCount(const std::string&, int count) override {
        node.children.RemoveAll();
        for (int index = 0; index < count; ++index)
            node.children.Add(std::make_unique<Node>(node.level + 1));
    }

    Node& node;
};

void Save(Node& manager) {
    NodeSetting setting("", &manager);
    if (!DMRegistryManager().Save("HangingProtocolManager", setting))
        std::abort();
}

Node& SavedManager() {
    static auto& manager = *[] {
        auto* made = new Node;
        Save(*made);
        return made;
    }();
    return manager;
}

void SaveTree(benchmark::State& state) {
    auto& manager = SavedManager();
    for ([[maybe_unused]] auto iteration : state) {
        manager.children[0]->SetName(std::to_string(state.iterations()));
        Save(manager);
    }
}
BENCHMARK(SaveTree)->Unit(benchmark::kMillisecond);

// From the settings in memory.
void LoadTree(benchmark::State& state) {
    auto& manager = SavedManager();
    for ([[maybe_unused]] auto iteration : state) {
        NodeSetting setting("", &manager);
        DMRegistryManager().Load("HangingProtocolManager", setting);
    }
}
BENCHMARK(LoadTree)->Unit(benchmark::kMillisecond);

// Comes before it when the program starts: reading the file.
void ReadFile(benchmark::State& state) {
    SavedManager();
    const auto file = test::SandboxFolder() / "home/.config/lumedra/user-settings.db";
    for ([[maybe_unused]] auto iteration : state) {
        platform::FileRegistryStore store(file, platform::RegistryDatabase::Readers::Owner);
        if (!store.KeyExists("Software"))
            std::abort();
    }
}
BENCHMARK(ReadFile)->Unit(benchmark::kMillisecond);

} // namespace
