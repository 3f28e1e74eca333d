#include "LumedraDataModel/Settings/HangingProtocols/DMHangingProtocolManagerSetting.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/BuiltInProtocols/CreateDefaultHangingProtocols.h"
#include "LumedraDataModel/Settings/Viewing/DMWindowLevelManagerSetting.h"
#include "LumedraDataModel/Settings/Viewing/DefaultDicomOverlayConfigurations.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "LumedraInfrastructure/Settings/DMRegistry.h"
#include "StudyDataModel/LoggedText.h"
#include "Support/CommaLocale.h"
#include "Support/Sandbox.h"
#include "Support/StoredForm.h"

#include <filesystem>
#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsSupersetOf;

const std::string protocolKey = "mHangingProtocolVector0";
const std::string monitorKey = protocolKey + "\\mMonitorVector0";
const std::string viewPortKey = monitorKey + "\\mViewPortVector0";
const std::string stateKey = viewPortKey + "\\mViewPortPresentationState";

// All that a document keeps of protocols and of what they name.
struct Lists {
    using Configurations = DMDicomOverlayConfigurationsSetting::Configurations;

    Lists() = default;
    explicit Lists(const std::vector<std::string>& names) {
        for (const auto& name : names) {
            AddWindowLevel(name);
            configurations.Add(std::make_unique<DMDicomOverlayConfiguration>(name));
        }
    }

    DMWindowLevel& AddWindowLevel(const std::string& name) {
        auto windowLevel = std::make_unique<DMWindowLevel>(40, 400);
        windowLevel->SetName(name);
        windowLevels.AddManagedObject(std::move(windowLevel));
        return static_cast<DMWindowLevel&>(*windowLevels.GetManagedObjects().back());
    }

    DMHangingProtocolManagerSetting GetProtocolsSetting() { return {protocols, configurations, windowLevels}; }
    bool SaveProtocols() { return GetProtocolsSetting().Save(); }
    void SaveLists() {
        EXPECT_TRUE(DMWindowLevelManagerSetting(windowLevels).Save());
        EXPECT_TRUE(DMDicomOverlayConfigurationsSetting(configurations).Save());
    }
    void Load() {
        DMWindowLevelManagerSetting(windowLevels).Load();
        DMDicomOverlayConfigurationsSetting(configurations).Load();
        GetProtocolsSetting().Load();
    }

    DMViewPortPresentationState& GetState(std::size_t protocol = 0) {
        return protocols.GetHangingProtocol(protocol)->GetMonitor(0).GetViewPortAt(0).mViewPortPresentationState;
    }

    Configurations configurations;
    DMHangingProtocolManager protocols;
    DMWindowLevelManager windowLevels{protocols};
};

class DMHangingProtocolManagerSettingTest : public testing::Test {
protected:
    DMHangingProtocolManagerSettingTest() { test::ClearSettings(); }

    // One protocol with one viewport for each configuration and window level, which it names.
    static void AddProtocols(Lists& lists) {
        for (const auto& configuration : lists.configurations) {
            DMHangingProtocol protocol({{true, 1, 1, true}}, "of " + configuration->GetName());
            lists.protocols.AddHangingProtocol(protocol);
            auto& state = lists.GetState(lists.protocols.GetCount() - 1);
            state.SetDicomOverlayConfiguration(configuration.get());
            state.SetWindowLevelPreset(
                static_cast<DMWindowLevel*>(lists.windowLevels.FindByName(configuration->GetName())));
        }
    }

    // "protocol: configuration, window level"
    static std::vector<std::string> GetNamed(Lists& lists) {
        std::vector<std::string> named;
        for (std::size_t index = 0; index < lists.protocols.GetCount(); ++index) {
            const auto nameOf = [](const DMNamedObject* object) { return object ? object->GetName() : "none"; };
            const auto& state = lists.GetState(index);
            named.push_back(lists.protocols.GetHangingProtocol(index)->GetName() + ": " +
                            nameOf(state.GetDicomOverlayConfiguration()) + ", " + nameOf(state.GetWindowLevelPreset()));
        }
        return named;
    }
};

// A protocol with a value of its own for nearly every member.
DMHangingProtocol MakeProtocol() {
    DMCriterium body(tag::BodyPartExamined, CriteriumOperator::Contains, {"CHEST", "THORAX"});
    DMCriterium view(tag::ViewPosition, CriteriumOperator::NotEqual, {"LAT", ""});
    view.SetSubCriteria({DMCriterium(tag::StudyDate, CriteriumOperator::IsEqual, {"MostRecent"})});
    body.SetSubCriteria({view});

    DMViewPortPresentationState state;
    state.SetZoomFactor(2.5F);
    state.SetFitToWindow(false);
    state.SetAnimationMode(true);
    state.SetDisplayedImageArea({1, 2, 30, 40});
    state.SetInverted(true);
    state.GetTransformation().SetMirrorFlag(true);
    state.SetAngle(270);
    state.SetImageAlignment(ImageAlignment::Left);
    state.ShowOverlay(OverlayType::Annotations, false);
    state.ShowOverlay(OverlayType::ScoutLines, true);
    state.ShowOverlay(OverlayType::Shutters, false);
    state.SetWindowLevel(40.5, 1500);
    state.ShowNavigator(true);
    state.SetImageSortingData(DMImageSortingData(-1, tag::SliceLocation));
    DMHangingProtocolMonitorViewPort viewPort(DMCriteriumCollection("", {body}), state);
    viewPort.tileMatrix = {2, 16};

    DMHangingProtocol protocol(
        {{true, 1, 2, false, {viewPort, DMHangingProtocolMonitorViewPort()}}, {false, 1, 1, true}}, "CT Thorax");
    protocol.mMatchingCriteria.SetCriteria({DMCriterium(tag::Modality, CriteriumOperator::IsEqual, {"CT"}), body});
    protocol.mbShowReportViewer = false;
    protocol.mReportViewerMonitorNumber = 1;
    protocol.SetReadOnly(true);
    return protocol;
}

} // namespace

TEST_F(DMHangingProtocolManagerSettingTest, TreeHasTheNamesOfTheMembers) {
    Lists lists({"A", "B", "C"});
    lists.protocols.AddHangingProtocol(MakeProtocol());
    lists.GetState().SetDicomOverlayConfiguration(lists.configurations[2]);
    ASSERT_TRUE(lists.SaveProtocols());

    const std::string criteriumKey = protocolKey + "\\mMatchingCriteria\\mCriteriumVector0";
    const std::string subCriteriumKey = viewPortKey + "\\mDisplayCriteria\\mCriteriumVector0\\mSubCriteria0";
    const std::map<std::string, std::string> expected{
        {"|NumberOf_mHangingProtocolVector", "dword:1"},
        {"|mSelectedHangingProtocolIndex", "dword:0"},
        {protocolKey + "|Name", "text:CT Thorax"},
        {protocolKey + "|ReadOnly", "dword:1"},
        {protocolKey + "|mbEnabled", "dword:1"},
        {protocolKey + "|mbShowReportViewer", "dword:0"},
        {protocolKey + "|mReportViewerMonitorNumber", "dword:1"},
        {protocolKey + "|NumberOf_mMonitorVector", "dword:2"},
        {criteriumKey + "|mTag", "dword:524384"},
        {criteriumKey + "|mOperator", "dword:1"},
        {criteriumKey + "|mValueVector", "texts:CT,"},
        {criteriumKey + "|NumberOf_mSubCriteria", "dword:0"},
        {monitorKey + "|mbEnabled", "dword:1"},
        {monitorKey + "|mbDisplayToolbars", "dword:0"},
        {monitorKey + "|mRows", "dword:1"},
        {monitorKey + "|mColumns", "dword:2"},
        {monitorKey + "|NumberOf_mViewPortVector", "dword:2"},
        {viewPortKey + "|TileRows", "dword:2"},
        {viewPortKey + "|TileColumns", "dword:16"},
        {subCriteriumKey + "|mTag", "dword:" + std::to_string(tag::ViewPosition)},
        {subCriteriumKey + "\\mSubCriteria0|mValueVector", "texts:MostRecent,"},
        {stateKey + "|mZoomFactor", "text:250.000000"},
        {stateKey + "|FitToWindow", "dword:0"},
        {stateKey + "|mAnimationMode", "dword:1"},
        {stateKey + "|mpDicomOverlayConfiguration", "text:DicomOverlayConfigurations\\2"},
        {stateKey + "|mWindowLevelPreset", "text:"},
        {stateKey + "|mDisplayedImageArea", "texts:1,2,30,40,"},
        {stateKey + "|mInvert", "dword:1"},
        {stateKey + "|mMirror", "dword:1"},
        {stateKey + "|mRotateAngle", "dword:270"},
        {stateKey + "|mShowAnnotationsOverlay", "dword:0"},
        {stateKey + "|mShowScoutLinesOverlay", "dword:1"},
        {stateKey + "|mShowDicomOverlay", "dword:1"},
        {stateKey + "|mShowModalityOverlay", "dword:1"},
        {stateKey + "|mShowShuttersOverlay", "dword:0"},
        {stateKey + "|mShowPositionOverlay", "dword:1"},
        {stateKey + "|mShowNavigator", "dword:1"},
        {stateKey + "|mImageAlignment", "dword:3"},
        {stateKey + "\\mWindowLevel|mWindowCenter", "text:40.500000"},
        {stateKey + "\\mWindowLevel|mWindowWidth", "text:1500.000000"},
        {stateKey + "\\mImageSortSettings|mSortDirection", "dword:4294967295"},
        {stateKey + "\\mImageSortSettings|mSortAttribute", "dword:" + std::to_string(tag::SliceLocation)},
    };
    EXPECT_THAT(test::StoredForm("HangingProtocolManager"), IsSupersetOf(expected));
}

TEST_F(DMHangingProtocolManagerSettingTest, WhatWasSavedComesBack) {
    const test::CommaLocale locale;
    Lists lists({"A", "B"});
    EXPECT_FALSE(lists.GetProtocolsSetting().Load());
    AddProtocols(lists);
    lists.protocols.AddHangingProtocol(MakeProtocol());
    lists.protocols.SelectHangingProtocol(1);
    ASSERT_TRUE(lists.SaveProtocols());
    const auto form = test::StoredForm("HangingProtocolManager");

    Lists loaded;
    const std::string log = LoggedBy([&] { loaded.Load(); });
    EXPECT_EQ(log, "");
    EXPECT_THAT(GetNamed(loaded), ElementsAre("of A: A, A", "of B: B, B", "CT Thorax: none, none"));
    EXPECT_EQ(loaded.GetState(2).GetWindowLevel(), DMWindowLevel(40.5, 1500));
    EXPECT_EQ(loaded.GetState(2).GetZoomFactor(), 2.5F);
    const auto& body = loaded.protocols.GetHangingProtocol(2)->mMatchingCriteria.GetCriteriumAt(1);
    EXPECT_THAT(body.GetSubCriteria().at(0).GetValues(), ElementsAre("LAT", ""));
    ASSERT_TRUE(loaded.SaveProtocols());
    EXPECT_EQ(test::StoredForm("HangingProtocolManager"), form);
}

TEST_F(DMHangingProtocolManagerSettingTest, ModalitiesThatWereStoredAsOneAreTwo) {
    Lists lists({"A"});
    lists.protocols.AddHangingProtocol(MakeProtocol());
    lists.protocols.GetHangingProtocol(0)->mMatchingCriteria.GetCriteriumAt(0).SetValue(0, "CT, MR");
    ASSERT_TRUE(lists.SaveProtocols());
    Lists loaded;
    loaded.Load();
    EXPECT_THAT(loaded.protocols.GetHangingProtocol(0)->mMatchingCriteria.GetCriteriumAt(0).GetValues(),
                ElementsAre("CT", "MR"));
}

TEST_F(DMHangingProtocolManagerSettingTest, BuiltInProtocolsComeBack) {
    Lists lists({"Window"});
    lists.configurations.RemoveAll();
    CreateDefaultDicomOverlayConfigurations(lists.configurations);
    CreateDefaultHangingProtocols(lists.protocols, lists.configurations, lists.windowLevels, 2);
    ASSERT_TRUE(lists.SaveProtocols());
    const auto form = test::StoredForm("HangingProtocolManager");

    Lists loaded;
    EXPECT_EQ(LoggedBy([&] { loaded.Load(); }), "");
    EXPECT_EQ(loaded.protocols.GetCount(), lists.protocols.GetCount());
    ASSERT_TRUE(loaded.SaveProtocols());
    EXPECT_TRUE(test::StoredForm("HangingProtocolManager") == form);
}

TEST_F(DMHangingProtocolManagerSettingTest, StoredProtocolsFollowWhatTheyName) {
    {
        Lists lists({"A", "B", "C", "D"});
        AddProtocols(lists);
        ASSERT_TRUE(lists.SaveProtocols());
    }
    Lists lists;
    lists.Load();
    // Without the second, and the others in another order. The protocols are not saved again.
    lists.protocols.RemoveHangingProtocol(1);
    lists.configurations.Remove(lists.configurations[1]);
    auto& windowLevels = lists.windowLevels.GetManagedObjects();
    ASSERT_TRUE(lists.windowLevels.RemoveManagedObject(windowLevels[1].get()));
    std::swap(windowLevels[0], windowLevels[2]);
    lists.AddWindowLevel("new");
    lists.SaveLists();

    Lists loaded;
    loaded.Load();
    EXPECT_THAT(GetNamed(loaded), ElementsAre("of A: A, A", "of B: none, none", "of C: C, C", "of D: D, D"));
}

TEST_F(DMHangingProtocolManagerSettingTest, ProtocolsCanNameWhatHasNeverBeenStored) {
    Lists lists({"A"});
    AddProtocols(lists);
    lists.SaveLists();
    lists.GetState().SetWindowLevelPreset(&lists.AddWindowLevel("new"));
    ASSERT_TRUE(lists.SaveProtocols());
    Lists loaded;
    loaded.Load();
    EXPECT_THAT(GetNamed(loaded), ElementsAre("of A: A, new"));
}

TEST_F(DMHangingProtocolManagerSettingTest, BuiltInConfigurationsReplaceLostOnes) {
    Lists lists({"A", "B"});
    AddProtocols(lists);
    ASSERT_TRUE(lists.SaveProtocols());
    DMRegistry("DicomOverlayConfigurations", {}, true).DeleteKey();
    Lists::Configurations builtIn;
    for (const char* name : {"Built-in 1", "Built-in 2"})
        builtIn.Add(std::make_unique<DMDicomOverlayConfiguration>(name));
    ASSERT_TRUE(DMDicomOverlayConfigurationsSetting(builtIn).Save());
    Lists loaded;
    loaded.Load();
    EXPECT_THAT(GetNamed(loaded), ElementsAre("of A: Built-in 1, A", "of B: Built-in 2, B"));
}

TEST_F(DMHangingProtocolManagerSettingTest, FailedSaveLeavesReferencesAndKeys) {
    Lists lists({"A", "B"});
    AddProtocols(lists);
    ASSERT_TRUE(lists.SaveProtocols());
    const auto before = test::StoredForm("");
    lists.protocols.RemoveHangingProtocol(0);
    lists.configurations.Remove(lists.configurations[0]);
    lists.windowLevels.RemoveManagedObject(lists.windowLevels.GetManagedObjects()[0].get());

    const auto file = test::SandboxFolder() / "home/.config/lumedra/user-settings.db";
    std::filesystem::permissions(file, std::filesystem::perms::owner_read);
    EXPECT_FALSE(DMDicomOverlayConfigurationsSetting(lists.configurations).Save());
    EXPECT_FALSE(DMWindowLevelManagerSetting(lists.windowLevels).Save());
    std::filesystem::permissions(file, std::filesystem::perms::owner_read | std::filesystem::perms::owner_write);
    EXPECT_EQ(test::StoredForm(""), before);
    EXPECT_EQ(lists.configurations[0]->GetPersistentKey(), "DicomOverlayConfigurations\\1");
    EXPECT_EQ(lists.windowLevels.GetManagedObjects()[0]->GetPersistentKey(), "WindowLevelManager\\m_vManagedObjects1");
}

TEST_F(DMHangingProtocolManagerSettingTest, ImpossibleValuesAreMendedAndLogged) {
    Lists lists({"A"});
    lists.protocols.AddHangingProtocol(MakeProtocol());
    lists.protocols.AddHangingProtocol(DMHangingProtocol({}, "Other"));
    ASSERT_TRUE(lists.SaveProtocols());
    const std::string top = "HangingProtocolManager\\";
    DMEasyPersist::WriteDWORD(top + viewPortKey, "TileRows", 17, true);
    DMEasyPersist::WriteString(top + stateKey, "mZoomFactor", "3300.000000", true);
    DMEasyPersist::WriteDWORD(top + stateKey, "mRotateAngle", 400, true);
    DMEasyPersist::WriteDWORD(top + stateKey, "mImageAlignment", 9, true);
    DMEasyPersist::WriteString(top + stateKey, "mInvert", "yes", true);
    DMEasyPersist::WriteString(top + stateKey, "mWindowLevelPreset", "DicomOverlayConfigurations\\0", true);
    DMEasyPersist::WriteDWORD(top + monitorKey, "mRows", 5, true);
    DMEasyPersist::WriteDWORD(top + protocolKey + "\\mMatchingCriteria\\mCriteriumVector0", "mOperator", 99, true);
    DMEasyPersist::WriteDWORD(top + protocolKey + "\\mMatchingCriteria\\mCriteriumVector1", "mTag", 0x99991800, true);
    DMEasyPersist::WriteDWORD("HangingProtocolManager", "mSelectedHangingProtocolIndex", 2, true);

    Lists loaded;
    const std::string log = LoggedBy([&] { loaded.Load(); });
    for (const char* text :
         {"Setting tile matrix to default of 1 x 1 (not tiled).\n", "Invalid zoomfactor: 33.0000", "angle",
          "Invalid image alignment: 9", "mInvert' is damaged", "Invalid criterium: operator 99", "tag 2576947200",
          "2 viewports for 5 rows and 2 columns"})
        EXPECT_THAT(log, HasSubstr(text));

    EXPECT_EQ(loaded.protocols.mSelectedHangingProtocolIndex, 0);
    const auto& criteria = loaded.protocols.GetHangingProtocol(0)->mMatchingCriteria.GetCriteria();
    EXPECT_FALSE(criteria.at(1).Matches(DMDicomAttribute(criteria.at(1).mTag, "1"), false));
    const auto& monitor = loaded.protocols.GetHangingProtocol(0)->GetMonitor(0);
    EXPECT_FALSE(monitor.GetViewPortAt(0).IsTiled());
    EXPECT_EQ(monitor.mRows, 1);
    EXPECT_EQ(monitor.GetNumberOfViewPorts(), 2u);
    const auto& state = loaded.GetState();
    EXPECT_EQ(state.GetZoomFactor(), 1);
    EXPECT_TRUE(state.IsFitToWindow());
    EXPECT_TRUE(state.IsAngleValid());
    EXPECT_EQ(state.GetImageAlignment(), ImageAlignment::Centered);
    EXPECT_FALSE(state.IsInverted());
    EXPECT_TRUE(state.IsMirrored()) << "the values beside them stay";
    EXPECT_EQ(state.GetWindowLevelPreset(), nullptr);
    EXPECT_TRUE(loaded.protocols.GetHangingProtocol(1)->HasName("Other"));
    EXPECT_TRUE(loaded.SaveProtocols());
}

TEST_F(DMHangingProtocolManagerSettingTest, LostWindowLevelCostsNoOther) {
    Lists lists({"A", "B", "C"});
    AddProtocols(lists);
    ASSERT_TRUE(lists.SaveProtocols());
    DMRegistry("WindowLevelManager\\m_vManagedObjects1", {}, true).DeleteKey();
    Lists loaded;
    loaded.Load();
    EXPECT_THAT(GetNamed(loaded), ElementsAre("of A: A, A", "of B: B, none", "of C: C, C"));
    loaded.SaveLists();
    Lists again;
    again.Load();
    EXPECT_EQ(GetNamed(again), GetNamed(loaded));
}
