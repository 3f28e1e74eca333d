#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "LumedraDataModel/Hanging/ImageHanging.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/DMLumedraDocObserver.h"
#include "LumedraDataModel/Queries/QueryPACSProfile.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/Workstation.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Windows/View.h"
#include "StudyDataModel/Hanging/DMHangingProtocol.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"
#include "StudyDataModel/LoadedImage.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"
#include "StudyDataModel/Searches/DMSelectionFilter.h"
#include "StudyDataModel/TreeBuilder.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "Support/Failures.h"
#include "Support/PracticeArchive.h"
#include "Support/ScriptedMessageBoxes.h"
#include "Support/Waiting.h"
#include "samples/SampleStudies.h"

#include <QCoreApplication>
#include <QTimer>
#include <dcmtk/dcmdata/dcdatset.h>
#include <dcmtk/dcmdata/dcuid.h>

#include <gmock/gmock.h>

// What the document makes of queries and their results.

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

const std::filesystem::path& StudyFolder() {
    const samples::Patient other{.id = "OTHER", .name = "Zuse^Zoe"};
    static const auto folder = samples::Save({samples::CtThorax({.matrix = 16, .images = 2}),
                                              samples::CrThorax({.number = 2, .date = "20200101", .matrix = 16}),
                                              samples::DxThorax({.patient = other, .matrix = 16})},
                                             test::SandboxFolder() / "document-studies");
    return folder;
}

class DocumentQueriesTest : public testing::Test {
protected:
    DocumentQueriesTest() {
        workstation.UseArchive(
            {"Practice", "127.0.0.1", archive.AeTitle(), archive.Port(), ArchiveLocationType::Archive, "", true, 0});
    }

    test::PracticeArchive archive{{.objects = {StudyFolder()}}};
    Workstation workstation;
    DMLumedraDoc& document = workstation.GetDocument();
    DMPACSProfileManager& profiles = document.GetPACSProfileManager();
};

} // namespace

TEST_F(DocumentQueriesTest, AProfileFillsTheWorkListAndSelectsAPatient) {
    auto* profile = profiles.GetProfileByName("Local All Archive");
    document.GetQueries().ActivatePACSProfile(profile);
    EXPECT_THAT(document.GetCurrentWorkList().GetPatients(), IsEmpty()) << "it is being filled";
    EXPECT_FALSE(document.GetQueries().ExpandTreeElements({&document.GetWorkList()}, {}));
    ASSERT_TRUE(workstation.QueryProfile("Local All Archive"));
    EXPECT_EQ(profiles.GetSelectedProfile(), profile);
    EXPECT_THAT(document.GetCurrentWorkList().GetPatients(), SizeIs(2));
    EXPECT_EQ(document.GetTitle(), "Sample, Sophie");
    EXPECT_EQ(document.GetHangingProtocolManager().GetSelectedHangingProtocol()->GetName(),
              document.GetHanging().FindMatchingHangingProtocols(false).at(0).GetName());
    EXPECT_THAT(workstation.commands, IsEmpty()) << "the profile shows the work list";

    profile->SetShowWorkListViewer(false);
    ASSERT_TRUE(workstation.QueryProfile("Local All Archive"));
    EXPECT_THAT(workstation.commands, ElementsAre(command::ViewImages));
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return document.GetDisplaySets().AreSelectedImagesLoaded(); }));
}

// As by Enter that is pressed twice.
TEST_F(DocumentQueriesTest, ASearchThatIsCancelledAtOnceLeavesNoPatientsOfAnotherArchive) {
    ASSERT_TRUE(workstation.QueryProfile("Local All Archive"));
    document.GetQueries().ActivatePACSProfile(profiles.GetProfileByName("Local Today"));
    document.GetOperations().CancelAllOperations();
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return document.GetQueries().IsIdle(); }));
    EXPECT_THAT(document.GetCurrentWorkList().GetPatients(), IsEmpty());
}

TEST_F(DocumentQueriesTest, AProfileFindsItsArchiveWhenAnAdministratorHasSetItUpAgain) {
    auto& profile = *profiles.GetProfileByName("Local All Archive");
    profile.SetArchiveLocation(nullptr);
    profile.SetMissingLocationName("Hospital");
    {
        const test::ScriptedMessageBoxes boxes{platform::IDOK};
        EXPECT_FALSE(HasArchiveToAsk(document, profile));
        EXPECT_THAT(boxes.Texts(), ElementsAre(HasSubstr("'Hospital', which is no longer there")));
    }
    DMPACSProfileManager othersProfiles;
    DMArchiveLocationList others(othersProfiles);
    others.LoadArchiveLocations();
    auto location = std::make_unique<DMArchiveLocation>(*others[0]);
    location->SetName("Hospital");
    location->SetReadOnly(true);
    others.Add(std::move(location));
    others.SaveArchiveLocations();
    ASSERT_TRUE(workstation.QueryProfile("Local All Archive"));
    EXPECT_THAT(document.GetCurrentWorkList().GetPatients(), SizeIs(2));
}

TEST_F(DocumentQueriesTest, TheUserIsToldWhenNothingIsFound) {
    {
        const test::ScriptedMessageBoxes boxes{platform::IDOK, platform::IDOK};
        document.GetQueries().ClearSelection();
        ASSERT_TRUE(workstation.QueryProfile("Local Today"));
        profiles.GetProfileByName("Query Criteria")->SetArchiveLocation(nullptr);
        document.GetQueries().ActivatePACSProfile(profiles.GetProfileByName("Query Criteria"));
        EXPECT_THAT(boxes.Texts(),
                    ElementsAre(testing::StartsWith("No data matched your query.\nArchive: "),
                                "Location in the PACS profile is empty.\n Cannot activate PACS profile."));
    }
    EXPECT_EQ(profiles.GetSelectedProfile()->GetName(), "Local Today");
    EXPECT_EQ(test::FailureOf([&] { document.GetQueries().ActivatePACSProfile(nullptr); }),
              "Passed PACS Profile is 0.\n");
    DMPACSProfile stranger = *profiles.GetSelectedProfile();
    document.GetQueries().ActivatePACSProfile(&stranger);
    EXPECT_TRUE(document.GetQueries().IsIdle()) << "it is none of the manager's";
}

TEST_F(DocumentQueriesTest, APatientWhoHasGoneMeanwhileIsNoQueryWithoutAResult) {
    ASSERT_TRUE(workstation.QueryProfile("Local All Archive"));
    for (auto* const patient : document.GetCurrentWorkList().GetPatients())
        if (!patient->IsSelected())
            patient->SetAttributeValue(tag::PatientID, "CORRECTED SINCE");
    const test::ScriptedMessageBoxes boxes{platform::IDOK};
    workstation.ExpandPatient("CORRECTED SINCE");
    EXPECT_THAT(boxes.Texts(), ElementsAre(HasSubstr("refresh of the work list")));
}

TEST_F(DocumentQueriesTest, AnAdHocQueryReturnsWithItsResult) {
    const DMSearchFilter filter("", {DMDicomAttribute(tag::PatientID, "OTHER")});
    document.GetQueries().QueryWithAdHocProfile(filter, DMSelectionFilter(SelectionType::Patient), true);
    ASSERT_THAT(document.GetCurrentWorkList().GetPatients(), SizeIs(1));
    EXPECT_TRUE(document.GetCurrentWorkList().HasSelectedImages());
    EXPECT_EQ(profiles.GetSelectedProfile(), profiles.GetDefaultProfile());
}

TEST_F(DocumentQueriesTest, TheListsSayThatAnAdHocQueryWasCancelled) {
    class List : public platform::View {
        using View::View;
        void OnUpdate(View*, int, platform::Payload*) override {
            text = dynamic_cast<DMLumedraDoc&>(*GetDocument()).GetQueries().DescribeEmptyWorkList();
        }

    public:
        std::string text;
    };
    const List list({&document, nullptr}, nullptr);
    archive.Order("fault find silence");
    QTimer::singleShot(300, [&] { document.GetOperations().GetLastObserver()->Cancel(); });
    document.GetQueries().QueryWithAdHocProfile(DMSearchFilter(), DMSelectionFilter(SelectionType::Patient), true);
    EXPECT_THAT(list.text, HasSubstr("cancelled"));
}

TEST_F(DocumentQueriesTest, ElementsAreAskedForOnceAndThenSelected) {
    ASSERT_TRUE(workstation.QueryProfile("Local All Archive"));
    ASSERT_TRUE(workstation.ExpandPatient("SAMPLE-00"));
    auto& patient = *document.GetCurrentWorkList().GetSelectedPatient();
    ASSERT_THAT(patient.GetChildren(), SizeIs(2));
    EXPECT_FALSE(document.GetQueries().ExpandTreeElement(&patient, true)) << "it is selected already";
    auto& older = *patient.GetChildren()[patient.GetChildren()[0]->IsSelected() ? 1 : 0];
    EXPECT_TRUE(document.GetQueries().ExpandTreeElements({&older}, {&patient})) << "its series are not known";
    ASSERT_TRUE(test::ProcessEventsUntil([&] { return document.GetQueries().IsIdle(); }));
    EXPECT_FALSE(older.GetDescendants(level::Image).empty());
    EXPECT_EQ(document.GetWorkList().GetSelectedStudies(), std::vector{&older});
    EXPECT_FALSE(document.GetQueries().ExpandTreeElements({}, {&older}));
    EXPECT_FALSE(document.GetWorkList().HasSelectedPatient());
    EXPECT_EQ(test::FailureOf([&] { document.GetQueries().ExpandTreeElement(nullptr, true); }),
              "Pointer to tree element is invalid.\n");
}

TEST_F(DocumentQueriesTest, TheNextChoiceNeedNotWaitForASilentArchive) {
    ASSERT_TRUE(workstation.QueryProfile("Local All Archive"));
    auto* const other = document.GetWorkList().FindElements(level::Patient, tag::PatientID, "OTHER", false).front();
    ASSERT_TRUE(workstation.ExpandPatient("SAMPLE-00"));
    auto& patient = *document.GetWorkList().GetSelectedPatient();
    auto* const study = patient.GetSelectedChildren().front();
    study->RemoveAllChildren();
    document.GetQueries().ClearSelection();

    archive.Order("forget");
    archive.Order("fault find silence times 1");
    EXPECT_TRUE(document.GetQueries().ExpandTreeElements({study}, {}));
    archive.WaitForSeen("request");
    EXPECT_FALSE(document.GetQueries().IsIdle());
    EXPECT_THAT(document.GetHanging().FindMatchingHangingProtocols(false), IsEmpty())
        << "they were the former selection's";
    EXPECT_TRUE(document.GetQueries().ExpandTreeElements({other}, {}));
    ASSERT_TRUE(test::ProcessEventsUntil([&] { return document.GetQueries().IsIdle(); }));
    EXPECT_EQ(document.GetWorkList().GetSelectedPatient(), other);
    EXPECT_THAT(document.GetWorkList().GetSelectedStudies(), SizeIs(1));
    EXPECT_THAT(workstation.errors, IsEmpty());
}

TEST_F(DocumentQueriesTest, AnAnswerThatIsNoLongerWantedIsNoError) {
    ASSERT_TRUE(workstation.QueryProfile("Local All Archive"));
    auto& study = *document.GetWorkList().GetSelectedStudies().front();
    study.RemoveAllChildren();
    document.GetQueries().ClearSelection();
    ASSERT_TRUE(document.GetQueries().ExpandTreeElements({&study}, {}));
    document.GetOperations().GetLastObserver()->WaitWhileRunning(); // its messages come later
    document.GetQueries().ExpandTreeElements({}, {&study});
    QCoreApplication::processEvents();
    EXPECT_THAT(study.GetChildren(), testing::Not(IsEmpty()));
    EXPECT_THAT(workstation.errors, IsEmpty());
}

TEST_F(DocumentQueriesTest, AViewThatDoesNotLetGoKeepsNothingFromGoing) {
    class StubbornView : public platform::View {
        using View::View;
        void OnUpdate(View*, int hint, platform::Payload*) override {
            if (hint == hint::ElementsRemoved)
                throw std::runtime_error("on purpose");
        }
    };
    ASSERT_TRUE(workstation.QueryProfile("Local All Archive"));
    const StubbornView view({&document, nullptr}, nullptr);
    ASSERT_TRUE(workstation.QueryProfile("Local All Archive"));
    EXPECT_THAT(document.GetWorkList().GetPatients(), SizeIs(2));
}

TEST_F(DocumentQueriesTest, TheArchiveOfTheStudyLearnsWhatIsDiagnosedAndTheListsShowIt) {
    class StudyList : public platform::View {
    public:
        using View::View;
        const DMDicomTreeElement* study = nullptr;
        std::string shown;

    private:
        void OnUpdate(View*, int hint, platform::Payload*) override {
            if (hint == hint::ElementsLoaded)
                shown = study->GetAttributeValue(tag::Diagnosed).value_or("");
        }
    };
    ASSERT_TRUE(workstation.QueryProfile("Local All Archive"));
    DMArchiveLocation other("Other", "127.0.0.1", "OTHER", 1, ArchiveLocationType::Archive, "", true, 0);
    profiles.GetDefaultProfile()->SetArchiveLocation(&other); // as when an information system has asked it
    auto& patient = *document.GetCurrentWorkList().GetSelectedPatient();
    StudyList list({&document, nullptr}, nullptr);
    list.study = patient.GetChildren().front().get();
    document.MarkDiagnosed(*patient.GetChildren().front());
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return list.shown == "Y"; }));
    EXPECT_TRUE(document.GetOperations().GetAttributeWriter().IsIdle());
    profiles.GetDefaultProfile()->SetArchiveLocation(nullptr);
    EXPECT_THAT(workstation.errors, IsEmpty());
}

TEST_F(DocumentQueriesTest, ADataSetIsStoredInTheArchiveOfTheSelectedProfile) {
    DMDataset report(samples::CrThorax({.number = 7, .matrix = 16}).front()());
    profiles.SelectProfile(profiles.GetDefaultProfile());
    EXPECT_EQ(test::FailureOf([&] { document.StoreDatasetToArchive(report); }),
              "Invalid pointer to the archive location.\n");
    DMArchiveLocation disc("Disc", "/media/disc", false);
    profiles.GetDefaultProfile()->SetArchiveLocation(&disc);
    EXPECT_THAT(test::FailureOf([&] { document.StoreDatasetToArchive(report); }), HasSubstr("read-only"));
    profiles.GetDefaultProfile()->SetArchiveLocation(nullptr);
    profiles.SelectProfile(profiles.GetProfileAt(0));
    document.StoreDatasetToArchive(report);
    EXPECT_THAT(archive.Seen("request"),
                ElementsAre(testing::Truly([](const auto& event) { return event["service"] == "store"; })));
}

TEST_F(DocumentQueriesTest, ReportsOpenTheirWindow) {
    auto& series = Add(Add(Add(document.GetWorkList())));
    const auto load = [&](const char* description) {
        series.AddChild(LoadedImage({{tag::SeriesDescription, description}}));
        document.GetHanging().OnImageLoaded(dynamic_cast<DMImage&>(*series.GetChildren().back()));
    };
    load("Mammo technician's report");
    load("Report");
    EXPECT_THAT(workstation.commands, ElementsAre(command::ShowTechniciansReport.id, command::ShowReport.id));
    DMImage unloaded;
    EXPECT_EQ(test::FailureOf([&] { document.GetHanging().OnImageLoaded(unloaded); }), "Invalid image.\n");
}

TEST_F(DocumentQueriesTest, AReportOfAMachineOpensItsWindowOnlyWithoutTheImagesOfTheStudy) {
    auto& study = Add(Add(document.GetWorkList()));
    auto &images = Add(study, {{tag::Modality, "CT"}}), &reports = Add(study, {{tag::Modality, "SR"}});
    for (const auto* const storageClass :
         {UID_XRayRadiationDoseSRStorage, UID_PerformedImagingAgentAdministrationSRStorage,
          UID_MammographyCADSRStorage})
        reports.AddChild(LoadedImage({{tag::SOPClassUID, storageClass}}));
    reports.AddChild(LoadedImage({{tag::SOPClassUID, UID_EnhancedSRStorage}}));
    dynamic_cast<DMImage&>(*reports.GetChildren().back())
        .GetDataset()
        ->SetSequenceItemString(tag::ConceptNameCodeSequence, tag::CodeValue, "113701"); // as a title
    reports.AddChild(LoadedImage(
        {{tag::SOPClassUID, UID_EnhancedSRStorage}, {tag::ImageType, "ORIGINAL\\PRIMARY\\OTHER\\CSA REPORT"}}));
    reports.SetSelected(true, false, true);
    document.GetHangingProtocolManager().AddHangingProtocol({{DMHangingProtocolMonitor(true, 1, 1, true)}, "1 X 1"});
    document.GetHangingProtocolManager().SelectHangingProtocol(0);
    for (const bool withImages : {true, false}) {
        images.SetSelected(withImages, false, true);
        document.GetHanging().BuildDisplaySets();
        for (const auto& report : reports.GetChildren())
            document.GetHanging().OnImageLoaded(dynamic_cast<DMImage&>(*report));
        EXPECT_EQ(std::ranges::count(workstation.commands, command::ShowReport.id),
                  withImages ? 0 : std::ssize(reports.GetChildren()));
    }
}

TEST_F(DocumentQueriesTest, WhatIsStillToBeStoredIsThereWhenItsElementComesAgain) {
    ASSERT_TRUE(workstation.QueryProfile("Local All Archive"));
    archive.Order("fault set silence");
    const auto getStudy = [&] { return document.GetWorkList().GetStudies().front(); };
    for (const char* value : {"N", "Y"}) // the archive hears nothing of the second one yet
        document.GetOperations().GetAttributeWriter().Store(*getStudy(), tag::Diagnosed, value,
                                                            *profiles.GetSelectedProfile());
    ASSERT_TRUE(workstation.QueryProfile("Local All Archive"));
    EXPECT_EQ(getStudy()->GetAttributeValue(tag::Diagnosed), "Y");
    EXPECT_THAT(document.GetOperations().FinishWriting({}).postponed, SizeIs(2));
}
