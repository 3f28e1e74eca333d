#include "LumedraDataModel/Settings/Viewing/DMDicomOverlayConfigurationsSetting.h"

#include "LumedraDataModel/Settings/Viewing/DefaultDicomOverlayConfigurations.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "LumedraInfrastructure/Settings/DMRegistry.h"
#include "StudyDataModel/Looks/DMFrameViewSetting.h"
#include "Support/CommaLocale.h"
#include "Support/StoredForm.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::Pair;
using testing::UnorderedElementsAre;

using Configurations = DMDicomOverlayConfigurationsSetting::Configurations;

class DMDicomOverlayConfigurationsSettingTest : public testing::Test {
protected:
    DMDicomOverlayConfigurationsSettingTest() { test::ClearSettings(); }

    static void Load(Configurations& loaded) { DMDicomOverlayConfigurationsSetting(loaded).Load(); }
    bool Save() { return DMDicomOverlayConfigurationsSetting(configurations).Save(); }

    Configurations configurations;
};

// One with a value of its own for each member.
DMDicomOverlayData MakeItem() {
    DMDicomOverlayData item(0x00100010);
    item.x = 0.914787F;
    item.y = 0.25F;
    item.color = 0xC0FFEE;
    item.alignment = TextAlignment::Right;
    item.opaque = true;
    item.extended = false;
    item.fontOutline = true;
    item.roundedOff = true;
    item.roundOffDigits = 3;
    item.rectangle = {1, 2, 3, 4};
    item.font = {-11, 1, 2, 3, 400, 1, 0, 1, 4, 5, 6, 7, 8, "Verdana"};
    item.suffix = " ms";
    item.prefix = "TE";
    item.formatString = "%s";
    return item;
}

} // namespace

TEST_F(DMDicomOverlayConfigurationsSettingTest, ItemsAreStoredValueByValue) {
    const test::CommaLocale locale;
    configurations.Add(std::make_unique<DMDicomOverlayConfiguration>("Empty"));
    configurations.Add(std::make_unique<DMDicomOverlayConfiguration>("Texts", true));
    configurations[1]->AddDicomOverlayData(MakeItem());
    ASSERT_TRUE(Save());
    EXPECT_EQ(configurations[1]->GetPersistentKey(), "DicomOverlayConfigurations\\1");

    const auto form = test::StoredForm("DicomOverlayConfigurations");
    const std::string item = "1\\DicomOverlayDataObjects\\0", font = item + "\\Font";
    EXPECT_THAT(
        form, UnorderedElementsAre(Pair("|numberOfDicomOverlayConfigurations", "dword:2"),
                                   Pair("0|configurationName", "text:Empty"), Pair("0|autoScaleFont", "dword:0"),
                                   Pair("1|configurationName", "text:Texts"), Pair("1|autoScaleFont", "dword:1"),
                                   Pair("1\\DicomOverlayDataObjects|numberOfDicomOverlayDataObjects", "dword:1"),
                                   Pair(item + "|x", "text:0.914787"), Pair(item + "|y", "text:0.250000"),
                                   Pair(item + "|Color", "dword:12648430"), Pair(item + "|DicomTag", "dword:1048592"),
                                   Pair(item + "|Alignment", "dword:2"), Pair(item + "|Opaque", "dword:1"),
                                   Pair(item + "|Extended", "dword:0"), Pair(item + "|FontOutline", "dword:1"),
                                   Pair(item + "|RoundedOff", "dword:1"), Pair(item + "|RoundOffDigits", "dword:3"),
                                   Pair(item + "|Rect", "texts:1,2,3,4,"), Pair(item + "|SuffixString", "text: ms"),
                                   Pair(item + "|PrefixString", "text:TE"), Pair(item + "|FormatString", "text:%s"),
                                   Pair(font + "|FaceName", "text:Verdana"), Pair(font + "|Height", "dword:4294967285"),
                                   Pair(font + "|Width", "dword:1"), Pair(font + "|Escapement", "dword:2"),
                                   Pair(font + "|Orientation", "dword:3"), Pair(font + "|Weight", "dword:400"),
                                   Pair(font + "|Italic", "dword:1"), Pair(font + "|Underline", "dword:0"),
                                   Pair(font + "|StrikeOut", "dword:1"), Pair(font + "|CharSet", "dword:4"),
                                   Pair(font + "|OutPrecision", "dword:5"), Pair(font + "|ClipPrecision", "dword:6"),
                                   Pair(font + "|Quality", "dword:7"), Pair(font + "|PitchAndFamily", "dword:8")));

    Configurations loaded;
    Load(loaded);
    ASSERT_EQ(loaded.GetCount(), 2);
    EXPECT_TRUE(loaded[0]->GetItems().empty());
    EXPECT_EQ(loaded[1]->GetPersistentKey(), "DicomOverlayConfigurations\\1");
    EXPECT_TRUE(DMDicomOverlayConfigurationsSetting(loaded).Save());
    EXPECT_EQ(test::StoredForm("DicomOverlayConfigurations"), form) << "what was loaded is what was saved";
}

TEST_F(DMDicomOverlayConfigurationsSettingTest, DamageCostsTheValueOrTheItem) {
    configurations.Add(std::make_unique<DMDicomOverlayConfiguration>("Texts", true));
    for (const char* prefix : {"A", "B", "C"}) {
        configurations[0]->AddDicomOverlayData(MakeItem());
        configurations[0]->GetItems().back().prefix = prefix;
    }
    Save();
    const std::string items = "DicomOverlayConfigurations\\0\\DicomOverlayDataObjects\\";
    DMEasyPersist::WriteDWORD(items + "0", "Alignment", 7, true);
    DMRegistry(items + "0", "Color", true).DeleteValue();
    DMRegistry(items + "0", "RoundedOff", true).DeleteValue();
    DMRegistry(items + "1", {}, true).DeleteKey();

    Configurations loaded;
    Load(loaded);
    ASSERT_EQ(loaded.GetCount(), 1);
    const auto& loadedItems = loaded[0]->GetItems();
    ASSERT_EQ(loadedItems.size(), 2u);
    EXPECT_EQ(loadedItems[0].prefix, "A");
    EXPECT_EQ(loadedItems[0].alignment, TextAlignment::Left);
    EXPECT_EQ(loadedItems[0].color, DMFrameViewSetting().annotationColor);
    EXPECT_FALSE(loadedItems[0].roundedOff);
    EXPECT_EQ(loadedItems[1].prefix, "C");
}

TEST_F(DMDicomOverlayConfigurationsSettingTest, FourAreBuiltIn) {
    DMFrameViewSetting looks;
    looks.overlayOutlining = false;
    looks.Write();
    CreateDefaultDicomOverlayConfigurations(configurations);

    std::vector<std::pair<std::string, std::size_t>> found;
    for (const auto& configuration : configurations) {
        found.emplace_back(configuration->GetName(), configuration->GetItems().size());
        EXPECT_TRUE(configuration->IsReadOnly() && configuration->HasAutoScaleFont());
        for (const auto& item : configuration->GetItems())
            EXPECT_FALSE(item.fontOutline) << "as the user has chosen";
    }
    EXPECT_THAT(found, ElementsAre(Pair("Patient Data Left", 3), Pair("Patient Data Right", 3), Pair("CT", 10),
                                   Pair("MR", 16)));
    const auto& thickness = configurations[2]->GetItems()[6];
    EXPECT_TRUE(thickness.roundedOff && thickness.roundOffDigits == 2) << "scanners store 1.9866667";
    const auto& echoTime = configurations[3]->GetItems()[14];
    EXPECT_EQ(echoTime.dicomTag, 0x00180081u);
    EXPECT_EQ(echoTime.prefix + "|" + echoTime.suffix, "ECHO TIME |ms");
    EXPECT_EQ(echoTime.x, 1);
    EXPECT_EQ(echoTime.y, 0.02005F) << "halfway between its neighbours, or it touches one of them";
    EXPECT_EQ(echoTime.color, 0xC0C0C0u);
    EXPECT_EQ(echoTime.font.lfHeight, -8);
}
