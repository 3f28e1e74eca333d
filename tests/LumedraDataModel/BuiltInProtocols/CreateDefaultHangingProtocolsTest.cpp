#include "LumedraDataModel/BuiltInProtocols/CreateDefaultHangingProtocols.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "LumedraDataModel/BuiltInProtocols/DrawHangingProtocol.h"
#include "LumedraDataModel/Hanging/CriteriaMatching.h"
#include "LumedraDataModel/Settings/HangingProtocols/DMHangingProtocolManagerSetting.h"
#include "LumedraDataModel/Settings/Viewing/DMWindowLevelManagerSetting.h"
#include "LumedraDataModel/Settings/Viewing/DefaultDicomOverlayConfigurations.h"
#include "LumedraDataModel/Settings/Viewing/DefaultWindowLevels.h"
#include "Support/StoredForm.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

// What a document hands over, and what it gets.
struct Document {
    Document() { CreateDefaultDicomOverlayConfigurations(configurations); }

    void CreateProtocols(std::size_t usableMonitors = 1) {
        CreateDefaultHangingProtocols(protocols, configurations, presets, usableMonitors);
    }
    std::string Draw(std::string_view name) const {
        return "\n" + DrawHangingProtocol(*protocols.GetHangingProtocolByName(name));
    }

    DMVectorManager<DMDicomOverlayConfiguration> configurations;
    DMHangingProtocolManager protocols;
    DMWindowLevelManager presets{protocols};
};

std::vector<std::string> GetNames(const DMHangingProtocolManager& manager) {
    std::vector<std::string> names;
    for (const auto& protocol : manager.GetHangingProtocols())
        names.push_back(protocol->GetName());
    return names;
}

} // namespace

TEST(BuiltInProtocols, StandInTheirOrder) {
    Document document;
    document.CreateProtocols();
    const auto names = GetNames(document.protocols);
    ASSERT_EQ(names.size(), 66u);
    const std::pair<std::size_t, const char*> places[] = {{0, "MAMMO CRAN CAU (CR)"},
                                                          {2, "MAMMO CC+OBL 1X4 (CR)"},
                                                          {3, "MAMMO OLD-NEW RIGHT CC (CR)"},
                                                          {11, "CR"},
                                                          {12, "AP-LAT (DX)"},
                                                          {16, "ScoutLines (CT)"},
                                                          {23, "T1-T2"},
                                                          {24, "MAMMO 2X2 (CR) (S)"},
                                                          {38, "THORAX PA-LAT (S)"},
                                                          {61, "T1-T2-PROTON 1X3 (S)"}};
    for (const auto& [index, name] : places)
        EXPECT_EQ(names[index], name) << index;
    EXPECT_THAT(std::span(names).last(4), ElementsAre("1 X 1", "2 X 2", "1 X 2", "2 X 1"));

    document.CreateProtocols();
    EXPECT_EQ(GetNames(document.protocols), names) << "made a second time";
}

// "(S)" in a name stands for a single monitor, "(CR)" and the like for the modality.
TEST(BuiltInProtocols, AreWhatTheirNamesSay) {
    Document document;
    document.CreateProtocols();
    for (const auto& protocol : document.protocols.GetHangingProtocols()) {
        const auto& name = protocol->GetName();
        const auto picture = name + document.Draw(name);
        if (!protocol->mMatchingCriteria.GetCriteria().empty()) {
            EXPECT_EQ(protocol->GetNumberOfEnabledMonitors(), name.ends_with("(S)") ? 1u : 2u) << picture;
            const auto& modality = protocol->mMatchingCriteria.GetCriteriumByTag(tag::Modality).GetValue(0);
            for (const std::string other : {"CR", "DX", "MG", "CT", "MR"})
                EXPECT_TRUE(other == modality || name.find("(" + other + ")") == name.npos) << picture;
        }
        EXPECT_EQ(protocol->UsesPriorStudy(), name.find("OLD") != name.npos) << picture;
        for (const auto& monitor : protocol->GetMonitors())
            EXPECT_EQ(monitor.GetNumberOfViewPorts(), static_cast<std::size_t>(monitor.mRows * monitor.mColumns))
                << picture;
    }
}

TEST(BuiltInProtocols, ShowEveryImageInItsPlace) {
    const std::pair<const char*, const char*> pictures[] = {
        {"MAMMO CC+OBL 1X4 (CR)", R"(
Modality Contains CR
BodyPartExamined Contains BREAST
+-----------------------------------+
| ProtocolName IsEqual CC (R) Cr-Ca |
| StudyDate IsEqual MostRecent      |
| [Patient Data Left] Right         |
+-----------------------------------+
| ProtocolName IsEqual MLO (R) MLO  |
| StudyDate IsEqual MostRecent      |
| [Patient Data Left] Right         |
+-----------------------------------+
+-----------------------------------+
| ProtocolName IsEqual CC (L) Cr-Ca |
| StudyDate IsEqual MostRecent      |
| [Patient Data Right] Left         |
+-----------------------------------+
| ProtocolName IsEqual MLO (L) MLO  |
| StudyDate IsEqual MostRecent      |
| [Patient Data Right] Left         |
+-----------------------------------+
)"},
        {"MAMMO 2X2 (MG) (S)", R"(
Modality Contains MG
+------------------------------+------------------------------+
| ViewPosition Contains RCC    | ViewPosition Contains LCC    |
| StudyDate IsEqual MostRecent | StudyDate IsEqual MostRecent |
| [Patient Data Left] Right    | [Patient Data Right] Left    |
+------------------------------+------------------------------+
| ViewPosition Contains RMLO   | ViewPosition Contains LMLO   |
| StudyDate IsEqual MostRecent | StudyDate IsEqual MostRecent |
| [Patient Data Left] Right    | [Patient Data Right] Left    |
+------------------------------+------------------------------+
)"},
        {"THORAX PA-LAT (S)", R"(
Modality Contains CR
BodyPartExamined Contains CHEST
+------------------------------+------------------------------+
| ViewPosition IsEqual PA, AP  | ViewPosition NotEqual AP, PA |
| StudyDate IsEqual MostRecent | StudyDate IsEqual MostRecent |
| [Patient Data Left] Right    | [Patient Data Left] Right    |
+------------------------------+------------------------------+
)"},
        {"OLD-NEW-NEW-OLD (CR)", R"(
Modality Contains CR
+------------------------------------+------------------------------------+
| ProtocolName Contains AP, PA       | ProtocolName Contains AP, PA       |
| StudyDate IsEqual SecondMostRecent | StudyDate IsEqual MostRecent       |
| [Patient Data Left]                | [Patient Data Left]                |
+------------------------------------+------------------------------------+
+------------------------------------+------------------------------------+
| ProtocolName Contains not AP, PA   | ProtocolName Contains not AP, PA   |
| StudyDate IsEqual MostRecent       | StudyDate IsEqual SecondMostRecent |
| [Patient Data Left] Right          | [Patient Data Left] Right          |
+------------------------------------+------------------------------------+
)"},
        {"OLD-NEW PA&LAT 2X2 (DX)(S)", R"(
Modality Contains DX
+------------------------------------+------------------------------------+
| ViewPosition IsEqual AP, PA        | ViewPosition NotEqual AP, PA       |
| StudyDate IsEqual SecondMostRecent | StudyDate IsEqual SecondMostRecent |
| [Patient Data Left]                | [Patient Data Left]                |
+------------------------------------+------------------------------------+
| ViewPosition IsEqual AP, PA        | ViewPosition NotEqual AP, PA       |
| StudyDate IsEqual MostRecent       | StudyDate IsEqual MostRecent       |
| [Patient Data Left]                | [Patient Data Left]                |
+------------------------------------+------------------------------------+
)"},
        {"ScoutLines (CT)", R"(
Modality Contains CT
+---------------------------------------+
| Image Plane IsEqual CORONAL, SAGITTAL |
| [CT] scout lines, no annotations      |
+---------------------------------------+
+---------------------------+
| Image Plane IsEqual AXIAL |
| [CT]                      |
+---------------------------+
)"},
        {"THORAX-MEDIASTINUM 1X2 (S)", R"(
Modality Contains CT
+------------------------------+------------------------------+
| StudyDate IsEqual MostRecent | StudyDate IsEqual MostRecent |
| Image Plane IsEqual AXIAL    | Image Plane IsEqual AXIAL    |
| [CT] -500/1500               | [CT] 40/500                  |
+------------------------------+------------------------------+
)"},
        {"ScoutLines (MR)", R"(
Modality Contains MR
+----------------------------------+
| Image Plane IsEqual CORONAL      |
| [MR] scout lines, no annotations |
+----------------------------------+
| Image Plane IsEqual SAGITTAL     |
| [MR] scout lines, no annotations |
+----------------------------------+
+---------------------------+
| Image Plane IsEqual AXIAL |
| [MR]                      |
+---------------------------+
)"},
        {"ScoutLines 1x2 (MR) (S)", R"(
Modality Contains MR
+-------------------------------------+-------------------------------------+
| Image Plane IsEqual CORONAL         | Image Plane IsEqual AXIAL, SAGITTAL |
| StudyDate IsEqual MostRecent        | StudyDate IsEqual MostRecent        |
| [MR] scout lines, no annotations    | [MR]                                |
+-------------------------------------+-------------------------------------+
)"},
        {"T1-T2-PROTON 1X3 (S)", R"(
Modality Contains MR
+------------------------------------+------------------------------------+------------------------------------+
| RepetitionTime LessThan 1000       | RepetitionTime GreaterOrEqual 1000 | RepetitionTime GreaterOrEqual 1000 |
| StudyDate IsEqual MostRecent       | EchoTime GreaterOrEqual 50         | EchoTime LessThan 50               |
| [MR]                               | StudyDate IsEqual MostRecent       | StudyDate IsEqual MostRecent       |
|                                    | [MR]                               | [MR]                               |
+------------------------------------+------------------------------------+------------------------------------+
)"},
        {"2 X 1", R"(
+------------------------------+
| StudyDate IsEqual MostRecent |
| []                           |
+------------------------------+
| StudyDate IsEqual MostRecent |
| []                           |
+------------------------------+
)"},
    };
    Document document;
    CreateDefaultWindowLevels(document.presets);
    document.CreateProtocols();
    for (const auto& [name, picture] : pictures)
        EXPECT_EQ(document.Draw(name), picture) << name;
}

TEST(BuiltInProtocols, TellMrSequencesByTheirTimes) {
    struct Case {
        const char *repetitionTime, *echoTime;
        std::size_t viewPort;
    };
    const Case cases[] = {
        {"450", "15", 0}, {"999.9", "102", 0}, {"4000", "102", 1}, {"1000", "50", 1}, {"4000", "15", 2}};
    Document document;
    document.CreateProtocols();
    const auto& monitor = document.protocols.GetHangingProtocolByName("T1-T2-PROTON 1X3 (S)")->GetMonitor(0);
    for (const auto& [repetitionTime, echoTime, expected] : cases) {
        DMDicomTreeElement image(level::Image);
        image.SetAttributeValue(tag::RepetitionTime, repetitionTime);
        image.SetAttributeValue(tag::EchoTime, echoTime);
        for (std::size_t index = 0; index < 3; ++index)
            EXPECT_EQ(MatchCriteria(monitor.GetViewPortAt(index).mDisplayCriteria.GetCriteria(), {&image}, {}),
                      index == expected)
                << repetitionTime << "/" << echoTime << " in viewport " << index;
    }
}

// The one for the lungs stands in for a missing one, and the window of the image for that.
TEST(BuiltInProtocols, TakeTheWindowsOfTheThoraxFromThePresets) {
    const DMWindowLevel none(0, DMWindowLevel::NoWindow), lungs(-500, 1500), mediastinum(40, 500);
    struct Case {
        const char *lungsName, *mediastinumName;
        const DMWindowLevel &first, &second;
    };
    const Case cases[] = {{"CT-Lungs 1", "CT-Mediastinum", lungs, mediastinum},
                          {"CT-Lungs 1", "CT-mediastinum", lungs, lungs},
                          {"Lungs", "CT-Mediastinum", none, mediastinum},
                          {"Lungs", "Mediastinum", none, none}};
    for (const auto& [lungsName, mediastinumName, first, second] : cases) {
        Document document;
        for (const auto& [name, window] : {std::pair(lungsName, lungs), {mediastinumName, mediastinum}}) {
            auto preset = std::make_unique<DMWindowLevel>(window);
            preset->SetName(name);
            document.presets.AddManagedObject(std::move(preset));
        }
        document.CreateProtocols();
        const auto& monitor = document.protocols.GetHangingProtocolByName("THORAX-MEDIASTINUM 1X2 (S)")->GetMonitor(0);
        const auto getState = [&](std::size_t index) -> auto& {
            return monitor.GetViewPortAt(index).mViewPortPresentationState;
        };
        EXPECT_EQ(getState(0).GetWindowLevel(), first) << lungsName << ", " << mediastinumName;
        EXPECT_EQ(getState(1).GetWindowLevel(), second) << lungsName << ", " << mediastinumName;
        EXPECT_EQ(getState(0).GetWindowLevelPreset(), nullptr) << "later changes of the preset do not count";
    }
}

TEST(BuiltInProtocols, FillEveryMonitorWithAGrid) {
    for (const std::size_t monitors : {0, 1, 3}) {
        Document document;
        document.CreateProtocols(monitors);
        const auto* grid = document.protocols.GetHangingProtocolByName("1 X 2");
        EXPECT_EQ(grid->GetNumberOfEnabledMonitors(), monitors);
        for (const auto& monitor : grid->GetMonitors())
            EXPECT_EQ(std::pair(monitor.mRows, monitor.mColumns), std::pair(1, 2));
    }
}

TEST(BuiltInProtocols, ReferToTheOverlayConfigurationsThatExist) {
    Document document;
    document.configurations.RemoveAll();
    for (const auto* name : {"Own", "ct", "MR"})
        document.configurations.Add(std::make_unique<DMDicomOverlayConfiguration>(name));
    document.CreateProtocols();
    const auto getConfiguration = [&](const char* protocol) {
        const auto& monitor = document.protocols.GetHangingProtocolByName(protocol)->GetMonitor(0);
        return monitor.GetViewPortAt(0).mViewPortPresentationState.GetDicomOverlayConfiguration();
    };
    EXPECT_EQ(getConfiguration("CR"), document.configurations[0]) << "for everything";
    EXPECT_EQ(getConfiguration("ScoutLines (CT)"), nullptr);
    EXPECT_EQ(getConfiguration("T1-T2"), document.configurations[2]);
    EXPECT_FALSE(document.protocols.FindUsers(*document.configurations[2]).empty()) << "it may not be removed";
}

TEST(BuiltInProtocols, AreTheSameAfterTheyWereStored) {
    test::ClearSettings();
    Document document, loaded;
    CreateDefaultWindowLevels(document.presets);
    document.CreateProtocols(2);
    const auto setting = [](Document& lists) {
        return DMHangingProtocolManagerSetting(lists.protocols, lists.configurations, lists.presets);
    };
    ASSERT_TRUE(setting(document).Save());
    const auto stored = test::StoredForm("HangingProtocolManager");

    loaded.configurations.RemoveAll();
    ASSERT_TRUE(DMWindowLevelManagerSetting(loaded.presets).Load());
    ASSERT_TRUE(DMDicomOverlayConfigurationsSetting(loaded.configurations).Load());
    ASSERT_TRUE(setting(loaded).Load());
    const auto names = GetNames(document.protocols);
    ASSERT_EQ(GetNames(loaded.protocols), names);
    for (const auto& name : names)
        EXPECT_EQ(loaded.Draw(name), document.Draw(name)) << name;
    ASSERT_TRUE(setting(loaded).Save());
    EXPECT_EQ(test::StoredForm("HangingProtocolManager"), stored) << "also in what the drawings do not show";
}
