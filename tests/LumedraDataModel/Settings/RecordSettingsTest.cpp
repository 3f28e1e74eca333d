#include "LumedraDataModel/Settings/Archives/DMDicomConnectivitySetting.h"
#include "LumedraDataModel/Settings/Archives/DMMwlServerLocationSetting.h"
#include "LumedraDataModel/Settings/DMPermission.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMBarcodeReaderSetting.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMQualityControlSetting.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMSpeechSetting.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMTerareconSetting.h"
#include "LumedraDataModel/Settings/Viewing/DMImageReductionSetting.h"
#include "LumedraDataModel/Settings/Viewing/DMNavigationConfigurationSetting.h"
#include "LumedraDataModel/Settings/Viewing/DMPictorialIndexConfigurationSetting.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "StudyDataModel/LoggedText.h"
#include "StudyDataModel/Looks/DMNavigationConfiguration.h"
#include "StudyDataModel/Looks/DMPictorialIndexConfiguration.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"
#include "StudyDataModel/Searches/DMDicomConnectivityConfiguration.h"
#include "Support/OrdinaryUser.h"
#include "Support/StoredForm.h"

#include <gmock/gmock.h>

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pair;
using testing::UnorderedElementsAre;

// Settings that are one object each.
class RecordSettings : public testing::Test {
protected:
    RecordSettings() {
        test::ClearSettings();
        DestroyPermission();
    }
    ~RecordSettings() override { DestroyPermission(); }

    static auto MachineForm(const std::string& key) {
        return test::StoredForm(key, platform::RegistryRoot::LocalMachine);
    }
};

DMArchiveLocation MakeServer() {
    return {"", "127.0.0.1", "ARCHIVE", 104, ArchiveLocationType::Archive, "C:\\SPOOL\\", false, 0};
}

} // namespace

TEST_F(RecordSettings, WorklistServerIsStoredForTheMachine) {
    auto server = MakeServer();
    EXPECT_FALSE(DMMwlServerLocationSetting(server).Load());
    EXPECT_EQ(server.GetPort(), 104);

    server.SetHostAddress("10.1.2.3");
    server.SetPort(11112);
    server.SetAETitle("RIS");
    EXPECT_TRUE(DMMwlServerLocationSetting(server).Save());
    EXPECT_THAT(MachineForm("MwlServerLocation"),
                UnorderedElementsAre(Pair("|IP address", "text:10.1.2.3"), Pair("|Port Number", "dword:11112"),
                                     Pair("|Application Entity Title", "text:RIS")));
    auto loaded = MakeServer();
    EXPECT_TRUE(DMMwlServerLocationSetting(loaded).Load());
    EXPECT_EQ(loaded.GetConnectionString(), "10.1.2.3:11112");
    EXPECT_EQ(loaded.GetAETitle(), "RIS");
    EXPECT_EQ(loaded.GetLocationType(), ArchiveLocationType::WorklistServer);

    DMEasyPersist::WriteDWORD("MwlServerLocation", "Port Number", 70000, false);
    DMRegistry("MwlServerLocation", "Application Entity Title", false).DeleteValue();
    DMMwlServerLocationSetting(loaded).Load();
    EXPECT_EQ(loaded.GetConnectionString(), "10.1.2.3:0");
    EXPECT_EQ(loaded.GetAETitle(), "");
}

TEST_F(RecordSettings, OwnIdentityKeepsWhatIsNotStored) {
    DMDicomConnectivityConfiguration identity("XQZAE", 3000);
    EXPECT_FALSE(DMDicomConnectivitySetting(identity).Load());
    DMEasyPersist::WriteDWORD("DicomConnectivity", "Port Number", 11112, false);
    DMDicomConnectivitySetting(identity).Load();
    EXPECT_EQ(identity.GetAETitle(), "XQZAE");
    EXPECT_EQ(identity.GetPort(), 11112);
    EXPECT_FALSE(identity.IsReadOnly());

    identity.SetAETitle("STATION7");
    EXPECT_TRUE(DMDicomConnectivitySetting(identity).Save());
    const test::OrdinaryUser user;
    DestroyPermission();
    DMDicomConnectivityConfiguration loaded("XQZAE", 3000);
    EXPECT_TRUE(DMDicomConnectivitySetting(loaded).Load());
    EXPECT_EQ(loaded.GetAETitle(), "STATION7");
    EXPECT_TRUE(loaded.IsReadOnly());
    EXPECT_FALSE(DMDicomConnectivitySetting(loaded).Save());
}

TEST_F(RecordSettings, ImageReductionIsOffWhereNothingIsStored) {
    const DMImageReductionConfiguration stored{false, true, false, true, true, false, true, 700, 900};
    auto configuration = stored;
    EXPECT_TRUE(DMImageReductionSetting(configuration).Save());
    EXPECT_THAT(test::StoredForm("ImageReduction"),
                UnorderedElementsAre(
                    Pair("|ApplyReduction", "dword:0"), Pair("|WindowLevel", "dword:1"), Pair("|Panning", "dword:0"),
                    Pair("|Thumbnails", "dword:1"), Pair("|Navigation", "dword:1"), Pair("|ReductionLevel1", "dword:0"),
                    Pair("|ReductionLevel2", "dword:1"), Pair("|ReductionLevel1WidthHeight", "dword:700"),
                    Pair("|ReductionLevel2WidthHeight", "dword:900")));
    configuration = {};
    EXPECT_TRUE(DMImageReductionSetting(configuration).Load());
    EXPECT_EQ(configuration, stored);

    DMRegistry("ImageReduction", {}, true).DeleteKey();
    configuration = {};
    EXPECT_FALSE(DMImageReductionSetting(configuration).Load());
    EXPECT_EQ(configuration, DMImageReductionConfiguration());
    DMEasyPersist::WriteDWORD("ImageReduction", "Thumbnails", 1, true);
    DMImageReductionSetting(configuration).Load();
    EXPECT_EQ(configuration, DMImageReductionConfiguration(false, false, false, true, false, false, false, 0, 0));
}

TEST_F(RecordSettings, ModalityListsComeBack) {
    DMPictorialIndexConfiguration index({"CR", "DX"});
    DMNavigationConfiguration navigation({"CT", "MR"});
    navigation.scrollingTime = 25;
    EXPECT_TRUE(DMPictorialIndexConfigurationSetting(index).Save());
    EXPECT_TRUE(DMNavigationConfigurationSetting(navigation).Save());
    EXPECT_THAT(test::StoredForm("PictorialIndexConfiguration"),
                ElementsAre(Pair("|ModalitiesShowingAllThumbnails", "texts:CR,DX,")));
    EXPECT_THAT(test::StoredForm("NavigationConfiguration"),
                UnorderedElementsAre(Pair("|NavigateOverAllSeriesModalities", "texts:CT,MR,"),
                                     Pair("|ScrollingTime", "dword:25")));

    DMPictorialIndexConfiguration loadedIndex;
    DMNavigationConfiguration loadedNavigation;
    EXPECT_TRUE(DMPictorialIndexConfigurationSetting(loadedIndex).Load());
    EXPECT_TRUE(DMNavigationConfigurationSetting(loadedNavigation).Load());
    EXPECT_THAT(loadedIndex.GetModalityList(), ElementsAre("CR", "DX"));
    EXPECT_THAT(loadedNavigation.GetModalityList(), ElementsAre("CT", "MR"));
    EXPECT_EQ(loadedNavigation.scrollingTime, 25);

    DMEasyPersist::WriteString("NavigationConfiguration", "ScrollingTime", "25", true);
    DMNavigationConfiguration damaged;
    EXPECT_FALSE(DMNavigationConfigurationSetting(damaged).Load());
    EXPECT_THAT(damaged.GetModalityList(), ElementsAre("CT", "MR"));
    EXPECT_EQ(damaged.scrollingTime, 1);
}

TEST_F(RecordSettings, BarcodeReaderNeedsAllButTheYoungestValue) {
    const DMBarcodeReaderConfiguration stored{false, true, false, tag::PatientID, BarcodeUse::LastCharacters, 9, true};
    auto configuration = stored;
    EXPECT_TRUE(DMBarcodeReaderSetting(configuration).Save());
    EXPECT_THAT(MachineForm("Barcode Reader"),
                UnorderedElementsAre(Pair("|Show Worklist Viewer", "dword:0"),
                                     Pair("|Show Relevant Studies", "dword:1"), Pair("|Startup Speech", "dword:0"),
                                     Pair("|Number of characters", "dword:9"),
                                     Pair("|DICOM Query Type", "dword:1048608"), Pair("|Barcode Use", "dword:2"),
                                     Pair("|Query DMWLS", "dword:1")));
    configuration = {};
    EXPECT_TRUE(DMBarcodeReaderSetting(configuration).Load());
    EXPECT_EQ(configuration, stored);

    DMRegistry("Barcode Reader", "Query DMWLS", false).DeleteValue();
    configuration = {};
    EXPECT_TRUE(DMBarcodeReaderSetting(configuration).Load());
    EXPECT_FALSE(configuration.queryWorklistServer);
    DMEasyPersist::WriteString("Barcode Reader", "Number of characters", "9", false);
    EXPECT_FALSE(DMBarcodeReaderSetting(configuration).Load());

    const test::OrdinaryUser user;
    DMBarcodeReaderSetting refused(configuration);
    EXPECT_FALSE(refused.Save());
    EXPECT_EQ(refused.GetLastResult(), platform::ERROR_ACCESS_DENIED);
}

TEST_F(RecordSettings, DictationKnowsTheOlderFormOfItsTag) {
    const auto load = [] {
        DMSpeechConfiguration configuration;
        EXPECT_TRUE(DMSpeechSetting(configuration).Load());
        return configuration;
    };
    DMEasyPersist::WriteDWORD("SPEECH", "CUSTOM_DIAGNOSISSTATUSELEMENT", 0x1062, false);
    EXPECT_EQ(load(), (DMSpeechConfiguration{"NO_SPEECH_CONFIGURED", 0, tag::StudyType, "Y,y"}));
    DMEasyPersist::WriteDWORD("SPEECH", "CUSTOM_DIAGNOSISSTATUSTAG", tag::PatientID, false);
    EXPECT_EQ(load().diagnosedTag, tag::PatientID);
    DMEasyPersist::WriteDWORD("SPEECH", "CUSTOM_DIAGNOSISSTATUSGROUP", 0x0011, false);
    EXPECT_EQ(load().diagnosedTag, 0x00111062u);

    DMSpeechConfiguration configuration{"G2", 3, tag::StudyType, "i,r"};
    EXPECT_TRUE(DMSpeechSetting(configuration).Save());
    EXPECT_THAT(MachineForm("SPEECH"),
                UnorderedElementsAre(Pair("|TYPE", "text:G2"), Pair("|BEHAVIOUR", "dword:3"),
                                     Pair("|CUSTOM_DIAGNOSISSTATUSTAG", "dword:" + std::to_string(0x2E151062)),
                                     Pair("|CUSTOM_DIAGNOSEDSTATUSVALUES", "text:i,r")));
}

TEST_F(RecordSettings, TerareconCountsOnlyWithItsTags) {
    DMTerareconConfiguration configuration{"C:\\tera.exe", "-s %s", {tag::StudyInstanceUID}};
    EXPECT_TRUE(DMTerareconSetting(configuration).Save());
    EXPECT_THAT(MachineForm("Terarecon"),
                UnorderedElementsAre(Pair("|Executable Path", "text:C:\\tera.exe"), Pair("|Parameters", "text:-s %s"),
                                     Pair("|DICOM Tags", "texts:2097165,")));
    configuration.dicomTags.clear();
    EXPECT_TRUE(DMTerareconSetting(configuration).Save());
    DMTerareconConfiguration loaded;
    EXPECT_TRUE(DMTerareconSetting(loaded).Load());
    EXPECT_EQ(loaded.parameters, "-s %s");
    EXPECT_TRUE(loaded.dicomTags.empty());

    DMRegistry("Terarecon", "DICOM Tags", false).DeleteValue();
    DMEasyPersist::WriteString("Terarecon Server", "Password", "other", false);
    loaded = {};
    EXPECT_FALSE(DMTerareconSetting(loaded).Load());
    EXPECT_THAT(loaded.parameters, HasSubstr("-l plover -p other -s1 %s -s2 %s "));
    EXPECT_EQ(loaded.dicomTags.size(), 2u);
}

TEST_F(RecordSettings, QualityControlBeginsWithDefaults) {
    DMQualityControlConfiguration configuration;
    EXPECT_TRUE(DMQualityControlSetting(configuration).Load());
    EXPECT_TRUE(DMQualityControlSetting(configuration).Save());
    const auto form = MachineForm("QualityControl");
    EXPECT_EQ(form.size(), 17u);
    EXPECT_THAT(form, Contains(Pair("|InactivityDuration", "dword:600000")));
    EXPECT_THAT(form, Contains(Pair("Tags|Number Of Tags", "dword:15")));
    EXPECT_THAT(form, Contains(Pair("Tags\\0|Tag", "dword:" + std::to_string(0x00100020))));
    EXPECT_THAT(form, Contains(Pair("Tags\\13|Tag", "dword:" + std::to_string(0x00200020))));
}

TEST_F(RecordSettings, QualityControlSkipsUnknownTagsAndShortDurations) {
    DMQualityControlConfiguration configuration{{tag::StudyDate, 0x0099ABCD, tag::PatientID}, 30000};
    EXPECT_TRUE(DMQualityControlSetting(configuration).Save());
    SetLogThreshold(LogLevel::Info);
    const std::string log = LoggedBy([&] { DMQualityControlSetting(configuration).Load(); });
    SetLogThreshold(LogLevel::Error);
    EXPECT_THAT(log, HasSubstr("Invalid DICOM tag in QC config with value 0x99abcd (DICOM tag is skipped).\n"));
    EXPECT_THAT(configuration.tags, ElementsAre(tag::StudyDate, tag::PatientID));
    EXPECT_EQ(configuration.inactivityDuration, 60000u);

    // A list that lacks a tag is none, but the duration stays.
    DMEasyPersist::WriteDWORD("QualityControl", "InactivityDuration", 120000, false);
    DMRegistry("QualityControl\\Tags\\1", {}, false).DeleteKey();
    DMQualityControlSetting(configuration).Load();
    EXPECT_EQ(configuration.tags.size(), 15u);
    EXPECT_EQ(configuration.inactivityDuration, 120000u);
}

TEST_F(RecordSettings, PermissionIsFoundOutOnce) {
    EXPECT_TRUE(GetPermission().IsAdministrator());
    const test::OrdinaryUser user;
    EXPECT_TRUE(GetPermission().IsAdministrator());
    DestroyPermission();
    EXPECT_FALSE(GetPermission().IsAdministrator());
}
