#include "Platform/Settings/FileRegistryStore.h"

#include <benchmark/benchmark.h>
#include <cstdlib>

namespace {

using platform::FileRegistryStore;
using platform::RegistryTransaction;

// As many values as the settings of a large site: 2,000 keys of 10.
class Settings : public benchmark::Fixture {
public:
    void SetUp(benchmark::State&) override {
        auto pattern = (std::filesystem::temp_directory_path() / "lumedra-benchmark-XXXXXX").string();
        folder = mkdtemp(pattern.data());
        store = Open();
        Save("a");
    }

    void TearDown(benchmark::State&) override {
        store.reset();
        std::filesystem::remove_all(folder);
    }

    std::unique_ptr<FileRegistryStore> Open() const {
        return std::make_unique<FileRegistryStore>(folder / "settings.db", platform::RegistryDatabase::Readers::Owner);
    }

    void Save(const std::string& text) {
        RegistryTransaction save(*store);
        store->DeleteTree("Protocols");
        for (int key = 0; key < 2000; ++key) {
            const auto path = "Protocols\\" + std::to_string(key);
            store->CreateKey(path);
            for (int value = 0; value < 10; ++value)
                store->Write(path, "Value" + std::to_string(value), {platform::RegistryType::String, text});
        }
        if (save.Commit() != platform::ERROR_SUCCESS)
            std::abort();
    }

    std::filesystem::path folder;
    std::unique_ptr<FileRegistryStore> store;
};

BENCHMARK_F(Settings, Load)(benchmark::State& state) {
    for (auto _ : state)
        benchmark::DoNotOptimize(Open()->KeyExists("Protocols"));
}

BENCHMARK_F(Settings, ReadOneValue)(benchmark::State& state) {
    platform::RegistryValue value;
    for (auto _ : state)
        benchmark::DoNotOptimize(store->Read("Protocols\\1000", "Value5", value));
}

BENCHMARK_F(Settings, ReplaceTheWholeTree)(benchmark::State& state) {
    for (int number = 0; auto _ : state)
        Save(std::to_string(++number));
}

} // namespace
