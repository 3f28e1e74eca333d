#include "LumedraDataModel/Queries/ListAnew.h"

#include "LumedraDataModel/Operations/DMLumedraDocObserver.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraDataModel/Workstation.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "StudyDataModel/Workflows/DMPACSWorkflowProxy.h"
#include "Support/PracticeArchive.h"
#include "Support/Sandbox.h"
#include "Support/ScriptedMessageBoxes.h"
#include "samples/SampleStudies.h"

#include <QApplication>
#include <QDialog>
#include <QTimer>
#include <dcmtk/dcmdata/dctk.h>

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::SizeIs;

namespace {

// A CT of which the archive has the localizer and two slices when it is listed
class ListAnewTest : public testing::Test {
protected:
    ListAnewTest() {
        workstation.UseArchive(location);
        EXPECT_TRUE(workstation.QueryProfile("Local All Archive"));
        EXPECT_THAT(list.GetSelectedImages(), SizeIs(3));
    }

    void Send(const samples::Images& images) {
        const auto folder = test::SandboxFolder() / "scanner";
        std::filesystem::remove_all(folder);
        samples::Save({images}, folder);
        test::ServerProcess scanner({"storescu", "+sd", "+r", "-R", "-aec", archive.AeTitle(), "127.0.0.1",
                                     std::to_string(archive.Port()), folder});
        EXPECT_EQ(scanner.WaitForEnd(), 0) << scanner.Output();
    }

    const samples::Images slices = samples::CtThorax({.matrix = 16, .images = 4});
    test::PracticeArchive archive{
        {.objects = {samples::Save({{slices.begin(), slices.begin() + 3}}, test::SandboxFolder() / "begun")}}};
    const DMArchiveLocation location{
        "Practice", "127.0.0.1", archive.AeTitle(), archive.Port(), ArchiveLocationType::Archive, "", true, 0};
    Workstation workstation;
    DMLumedraDoc& document = workstation.GetDocument();
    DMWorkList& list = document.GetWorkList();
};

} // namespace

TEST_F(ListAnewTest, ShowsWhatHasComeAndTheMarksOfColleagues) {
    Send(slices);
    DMDicomTreeElement study(level::Study);
    study.SetAttribute(*list.GetSelectedStudies().front()->FindAttribute(tag::StudyInstanceUID));
    const auto colleague = std::make_shared<DMLumedraDocObserver>();
    colleague->StartOperation(OperationType::SetAttributes);
    DMPACSWorkflowProxy::Set(study, tag::Diagnosed, "Y", colleague, {&location, nullptr, DMSelectionFilter()});
    colleague->WaitWhileRunning();

    EXPECT_TRUE(document.GetQueries().ListSelectionAnew());
    EXPECT_THAT(list.GetSelectedImages(), SizeIs(slices.size()));
    EXPECT_EQ(list.GetSelectedStudies().front()->GetAttributeValue(tag::Diagnosed), "Y");
}

TEST_F(ListAnewTest, LeavesImagesThatWereChosenAsTheyAreListed) {
    auto* const series = list.GetSelectedSeries().back();
    series->GetChildren().front()->SetSelected(false, true, false);
    const auto chosen = list.GetSelectedImageElements().size();
    Send(slices);
    const ChosenAnew present = ListAnew(list, location);
    ASSERT_TRUE(present.workList);
    EXPECT_THAT(present.workList->GetImages(), SizeIs(chosen)) << "for a disc";
    EXPECT_TRUE(document.GetQueries().ListSelectionAnew());
    EXPECT_THAT(list.GetSelectedImageElements(), SizeIs(chosen));
}

TEST(ListAnew, TellsWhatADiscHas) {
    const auto disc = samples::Save({samples::CtThorax({.matrix = 16, .images = 4})}, test::SandboxFolder() / "disc");
    ASSERT_EQ(test::ServerProcess({"dcmmkdir", "+r", "1", "2", "3", "4", "5"}, disc).WaitForEnd(), 0);
    const DMArchiveLocation location("Disc", disc.string(), false);
    Workstation workstation;
    workstation.UseArchive(location);
    ASSERT_TRUE(workstation.QueryProfile("Local All Archive"));
    const ChosenAnew present = ListAnew(workstation.GetDocument().GetWorkList(), location);
    ASSERT_TRUE(present.workList);
    EXPECT_THAT(present.workList->GetImages(), SizeIs(5));
}

TEST_F(ListAnewTest, DoesNotShowAStudyThatIsAnotherPatientsByNow) {
    samples::Images corrected;
    for (const auto& make : slices)
        corrected.push_back([make] {
            auto image = make();
            image->putAndInsertString(DCM_PatientID, "C1");
            image->putAndInsertString(DCM_PatientName, "Kim^Minji");
            return image;
        });
    Send(corrected);
    const test::ScriptedMessageBoxes told{platform::IDOK};
    EXPECT_FALSE(document.GetQueries().ListSelectionAnew());
    EXPECT_THAT(told.Texts(), ElementsAre(HasSubstr("belongs to Kim, Minji (C1) now")));
    EXPECT_THAT(list.GetSelectedStudies(), SizeIs(0));
}

TEST_F(ListAnewTest, ShowsWhatWasListedWhenTheArchiveIsSilent) {
    archive.Suspend();
    const auto begin = std::chrono::steady_clock::now();
    EXPECT_TRUE(document.GetQueries().ListSelectionAnew());
    EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(8));
    EXPECT_THAT(list.GetSelectedImages(), SizeIs(3));
    archive.Resume();
}

TEST_F(ListAnewTest, WhoDoesNotWaitForTheArchivePressesCancelOnce) {
    archive.Suspend();
    int cancelled = 0;
    QTimer user;
    user.callOnTimeout([&] {
        if (auto* const wait = qobject_cast<QDialog*>(QApplication::activeModalWidget())) {
            wait->reject();
            ++cancelled;
        }
    });
    user.start(10);
    EXPECT_TRUE(document.GetQueries().ListSelectionAnew());
    EXPECT_EQ(cancelled, 1);
    archive.Resume();
}
