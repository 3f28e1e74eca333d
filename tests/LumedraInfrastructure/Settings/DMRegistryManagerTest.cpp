#include "LumedraInfrastructure/Settings/DMRegistryManager.h"

#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "LumedraInfrastructure/Settings/DMRegistry.h"
#include "Platform/Drawing/Geometry.h"
#include "Support/CommaLocale.h"
#include "Support/Sandbox.h"
#include "Support/StoredForm.h"

#include <filesystem>
#include <gmock/gmock.h>
#include <stdexcept>

namespace {

using testing::Contains;
using testing::Pair;
using testing::UnorderedElementsAre;

// A preset: two numbers and the inherited name.
struct Preset : DMNamedObject {
    using DMNamedObject::DMNamedObject;
    double center = 0;
    double width = 0;
};

struct PresetSetting : DMComplexSetting {
    PresetSetting(const std::string& name, DMNamedObject* object)
        : DMComplexSetting(name, object), preset(dynamic_cast<Preset&>(*object)) {
        SetReferenceTarget(true);
    }
    void ExchangeMembers() override {
        if (preset.width == -1)
            throw std::runtime_error("an object that cannot be stored");
        ExchangeFloat(preset.center, "mWindowCenter");
        ExchangeFloat(preset.width, "mWindowWidth");
    }
    Preset& preset;
};

struct PresetManager : DMNamedObject {
    using DMNamedObject::DMNamedObject;
    Preset& Add(const std::string& name, double center, double width) {
        auto& preset = *presets[presets.Add(std::make_unique<Preset>(name))];
        preset.center = center;
        preset.width = width;
        return preset;
    }
    DMVectorManager<Preset> presets;
};

struct PresetManagerSetting : DMComplexSetting {
    explicit PresetManagerSetting(PresetManager& manager) : DMComplexSetting("", &manager), manager(manager) {}
    void ExchangeMembers() override { ExchangeVector("m_vManagedObjects"); }
    std::unique_ptr<DMComplexSetting> CreateElementSetting(const std::string& name, DMNamedObject* element) override {
        return std::make_unique<PresetSetting>(name, element);
    }
    DMNamedObject* GetElement(const std::string&, int index) override { return manager.presets[index]; }
    int GetElementCount(const std::string&) override { return manager.presets.GetCount(); }
    void SetElementCount(const std::string&, int count) override {
        manager.presets.RemoveAll();
        for (int index = 0; index < count; ++index)
            manager.Add("new", -5, -5);
    }
    PresetManager& manager;
};

// One member of every kind.
enum class Colour { Red, Green };

struct View : DMNamedObject {
    using DMNamedObject::DMNamedObject;
    bool flag = false;
    int number = 0;
    Colour colour = Colour::Red;
    float factor = 0;
    std::string text;
    std::vector<std::string> texts;
    RECT area;
    Preset* chosen = nullptr;
    Preset own;
};

struct ViewSetting : DMComplexSetting {
    explicit ViewSetting(View& view) : DMComplexSetting("", &view), view(view) {}
    void ExchangeMembers() override {
        ExchangeBool(view.flag, "flag");
        ExchangeInt(view.number, "number");
        ExchangeInt(view.colour, "colour");
        ExchangeFloat(view.factor, "factor");
        ExchangeString(view.text, "text");
        ExchangeStringVector(view.texts, "texts");
        ExchangeRect(view.area, "area");
        view.chosen = dynamic_cast<Preset*>(ExchangePointer(view.chosen, "chosen"));
        ExchangeObject(&view.own, "own");
    }
    std::unique_ptr<DMComplexSetting> CreateElementSetting(const std::string& name, DMNamedObject* element) override {
        return std::make_unique<PresetSetting>(name, element);
    }
    View& view;
};

// Holds its members itself.
struct PlacementSetting : DMComplexSetting {
    PlacementSetting() : DMComplexSetting("", nullptr) {}
    void ExchangeMembers() override { ExchangeRect(position, "mNormalPosition"); }
    RECT position;
};

class DMRegistryManagerTest : public testing::Test {
protected:
    DMRegistryManagerTest() { test::ClearSettings(); }

    bool Save(PresetManager& manager) {
        PresetManagerSetting setting(manager);
        return DMRegistryManager().Save("WindowLevelManager", setting);
    }
    void Load(PresetManager& manager) {
        PresetManagerSetting setting(manager);
        DMRegistryManager().Load("WindowLevelManager", setting);
    }

    PresetManager presets{"Presets"};
};

} // namespace

TEST_F(DMRegistryManagerTest, TreeBecomesKeysAndValues) {
    const test::CommaLocale locale;
    auto& first = presets.Add("CT-Cerebellum", 40, 80);
    presets.Add("CT-Bone", 300.5, 1500).SetReadOnly(true);

    EXPECT_TRUE(Save(presets));

    EXPECT_THAT(test::StoredForm("WindowLevelManager"),
                UnorderedElementsAre(
                    Pair("|NumberOf_m_vManagedObjects", "dword:2"), Pair("|Name", "text:Presets"),
                    Pair("|ReadOnly", "dword:0"), Pair("m_vManagedObjects0|mWindowCenter", "text:40.000000"),
                    Pair("m_vManagedObjects0|mWindowWidth", "text:80.000000"),
                    Pair("m_vManagedObjects0|Name", "text:CT-Cerebellum"),
                    Pair("m_vManagedObjects0|ReadOnly", "dword:0"),
                    Pair("m_vManagedObjects1|mWindowCenter", "text:300.500000"),
                    Pair("m_vManagedObjects1|mWindowWidth", "text:1500.000000"),
                    Pair("m_vManagedObjects1|Name", "text:CT-Bone"), Pair("m_vManagedObjects1|ReadOnly", "dword:1")));
    EXPECT_EQ(first.GetPersistentKey(), "WindowLevelManager\\m_vManagedObjects0");

    PresetManager loaded;
    Load(loaded);
    ASSERT_EQ(loaded.presets.GetCount(), 2);
    EXPECT_TRUE(loaded.HasName("Presets"));
    EXPECT_TRUE(loaded.presets[1]->HasName("CT-Bone"));
    EXPECT_TRUE(loaded.presets[1]->IsReadOnly());
    EXPECT_EQ(loaded.presets[1]->center, 300.5);
    EXPECT_EQ(loaded.presets[1]->GetPersistentKey(), "WindowLevelManager\\m_vManagedObjects1");
}

TEST_F(DMRegistryManagerTest, SavedTreeReplacesAllOfTheFormer) {
    presets.Add("A", 1, 1);
    presets.Add("B", 2, 2);
    Save(presets);
    presets.presets.Remove(presets.presets[0]);
    Save(presets);

    const auto form = test::StoredForm("WindowLevelManager");
    EXPECT_EQ(form.size(), 7);
    EXPECT_THAT(form, Contains(Pair("m_vManagedObjects0|Name", "text:B")));
}

TEST_F(DMRegistryManagerTest, EveryKindOfMemberComesBack) {
    auto& preset = presets.Add("Lung", -600, 1600);
    Save(presets);
    View view("view");
    view.flag = true;
    view.number = -7;
    view.colour = Colour::Green;
    view.factor = 0.1f;
    view.text = "Grüße";
    view.texts = {"CT", "MR"};
    view.area = {1, 2, 3, -4};
    view.chosen = &preset;
    view.own.width = 5;
    ViewSetting stored(view);
    EXPECT_TRUE(DMRegistryManager().Save("View", stored));
    EXPECT_EQ(test::StoredForm("View")["|chosen"], "text:WindowLevelManager\\m_vManagedObjects0");

    View loaded;
    ViewSetting setting(loaded);
    DMRegistryManager manager;
    manager.RegisterObject(&preset);
    manager.Load("View", setting);

    EXPECT_TRUE(loaded.flag);
    EXPECT_EQ(loaded.number, -7);
    EXPECT_EQ(loaded.colour, Colour::Green);
    EXPECT_EQ(loaded.factor, 0.1f);
    EXPECT_EQ(loaded.text, "Grüße");
    EXPECT_EQ(loaded.texts, view.texts);
    EXPECT_EQ(loaded.area, view.area);
    EXPECT_EQ(loaded.chosen, &preset);
    EXPECT_EQ(loaded.own.width, 5);
}

TEST_F(DMRegistryManagerTest, WhatIsNotStoredBecomesEmpty) {
    View view("view");
    view.flag = true;
    view.text = "text";
    view.chosen = &presets.Add("A", 1, 1);
    ViewSetting setting(view);
    DMRegistryManager().Load("Nowhere", setting);
    EXPECT_FALSE(view.flag);
    EXPECT_EQ(view.text, "");
    EXPECT_EQ(view.chosen, nullptr);
    EXPECT_EQ(view.GetName(), "");
    EXPECT_TRUE(test::StoredForm("").empty());

    // An element that is missing in the middle of a list is an empty one.
    presets.Add("B", 2, 2);
    presets.Add("C", 3, 3);
    Save(presets);
    DMRegistry("WindowLevelManager\\m_vManagedObjects1", {}, true).DeleteKey();
    Load(presets);
    ASSERT_EQ(presets.presets.GetCount(), 3);
    EXPECT_EQ(presets.presets[1]->GetName(), "");
    EXPECT_EQ(presets.presets[1]->width, 0);
    EXPECT_EQ(presets.presets[2]->GetName(), "C");
}

TEST_F(DMRegistryManagerTest, SettingWithoutObjectStoresItsMembersOnly) {
    PlacementSetting placement;
    placement.position = {10, 20, 410, 320};
    EXPECT_TRUE(DMRegistryManager().Save("Main worklist viewer", placement));
    EXPECT_THAT(test::StoredForm("Main worklist viewer"),
                UnorderedElementsAre(Pair("|mNormalPosition", "texts:10,20,410,320,")));

    PlacementSetting loaded;
    DMRegistryManager().Load("Main worklist viewer", loaded);
    EXPECT_EQ(loaded.position, placement.position);
}

TEST_F(DMRegistryManagerTest, FailedSaveLeavesTheOldTreeAndKeys) {
    auto& first = presets.Add("A", 1, 1);
    auto& second = presets.Add("B", 2, 2);
    Save(presets);
    const auto before = test::StoredForm("WindowLevelManager");

    second.width = -1;
    EXPECT_THROW(Save(presets), std::runtime_error);
    EXPECT_EQ(test::StoredForm("WindowLevelManager"), before);

    second.width = 2;
    presets.presets.Remove(&first);
    const auto file = test::SandboxFolder() / "home/.config/lumedra/user-settings.db";
    std::filesystem::permissions(file, std::filesystem::perms::owner_read);
    EXPECT_FALSE(Save(presets));
    std::filesystem::permissions(file, std::filesystem::perms::owner_read | std::filesystem::perms::owner_write);
    EXPECT_EQ(test::StoredForm("WindowLevelManager"), before);
    EXPECT_EQ(second.GetPersistentKey(), "WindowLevelManager\\m_vManagedObjects1");
}

TEST_F(DMRegistryManagerTest, DamagedCountCostsNoElement) {
    presets.Add("A", 1, 1);
    presets.Add("B", 2, 2);
    Save(presets);
    const auto countAfterLoading = [] {
        PresetManager loaded;
        PresetManagerSetting setting(loaded);
        DMRegistryManager().Load("WindowLevelManager", setting);
        return loaded.presets.GetCount();
    };
    for (const DWORD damaged : {3U, 0xffffffffU}) {
        DMEasyPersist::WriteDWORD("WindowLevelManager", "NumberOf_m_vManagedObjects", damaged, true);
        EXPECT_EQ(countAfterLoading(), 2);
    }
    DMEasyPersist::WriteString("WindowLevelManager", "NumberOf_m_vManagedObjects", "2", true);
    EXPECT_EQ(countAfterLoading(), 2);
}

TEST_F(DMRegistryManagerTest, ObjectsAreKnownOnceAndFoundByTheirExactKey) {
    DMRegistryManager manager;
    auto& first = presets.Add("A", 1, 1);
    auto& second = presets.Add("B", 1, 1);
    first.SetPersistentKey("Key\\0");
    second.SetPersistentKey("Key\\0");
    manager.RegisterObject(&first);
    manager.RegisterObject(&second);
    EXPECT_EQ(manager.FindObject("Key\\0"), &first);
    EXPECT_EQ(manager.FindObject("key\\0"), nullptr);
}
