#include "StudyDataModel/Workflows/WorkflowTest.h"

#include <dcmtk/dcmdata/dctk.h>

#include <ctime>

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

class DMFlatQueryWorkflowTest : public WorkflowTest {
protected:
    Observer FlatQuery(std::vector<std::uint32_t> returnKeys, ArchiveLocationType type,
                       std::vector<DMDicomAttribute> keys) {
        archive.Order("forget");
        auto observer = StartObserver();
        DMPACSWorkflowProxy::FlatQuery(
            root, observer, std::move(returnKeys),
            Profile(LocationAt(archive.Port(), archive.AeTitle(), type), SelectionType::MostRecentStudy, keys));
        Wait(observer);
        return observer;
    }

    DMDicomTreeElement root{level::WorkList};
};

std::string GetToday() {
    const std::time_t now = std::time(nullptr);
    char today[9];
    std::strftime(today, sizeof today, "%Y%m%d", std::localtime(&now));
    return today;
}

std::filesystem::path WriteWorklist() {
    const auto folder = test::SandboxFolder() / "worklist";
    std::filesystem::create_directories(folder);
    DcmFileFormat file;
    DcmDataset& entry = *file.getDataset();
    entry.putAndInsertString(DCM_PatientID, "ANNA-1");
    entry.putAndInsertString(DCM_AccessionNumber, "4711");
    DcmItem* step = nullptr;
    entry.findOrCreateSequenceItem(DCM_ScheduledProcedureStepSequence, step);
    step->putAndInsertString(DCM_Modality, "CT");
    step->putAndInsertString(DCM_ScheduledProcedureStepStartDate, GetToday().c_str());
    file.saveFile((folder / "entry").c_str(), EXS_LittleEndianExplicit);
    return folder;
}

} // namespace

TEST_F(DMFlatQueryWorkflowTest, AnArchiveAnswersWithOneElementForEachMatch) {
    const std::vector<std::uint32_t> returnKeys{tag::StudyInstanceUID, tag::PatientID};
    const auto observer =
        FlatQuery(returnKeys, ArchiveLocationType::Archive, {DMDicomAttribute(tag::PatientID, "ANNA-1")});
    EXPECT_THAT(observer->results, ElementsAre(&root));
    ASSERT_THAT(root.GetChildren(), SizeIs(2));
    EXPECT_EQ(root.GetChildren()[0]->GetLevel(), 1);
    EXPECT_EQ(root.GetChildren()[0]->GetAttributeValue(tag::PatientID), "ANNA-1");
    auto request = archive.Seen("request").at(0);
    EXPECT_EQ(request["2E151039"], "500");
    EXPECT_EQ(request["00080052"], "STUDY");

    // Modalities are attributes of series here, and nothing is scheduled any more.
    FlatQuery({tag::SeriesInstanceUID}, ArchiveLocationType::Archive,
              {DMDicomAttribute(tag::QueryRetrieveLevel, "SERIES"), DMDicomAttribute(tag::Modality, "MR")});
    request = archive.Seen("request").at(0);
    EXPECT_EQ(request["00080052"], "SERIES");
    EXPECT_EQ(request["00080060"], "MR");
    const auto seriesOfMr = root.GetChildren().size();
    EXPECT_GT(seriesOfMr, 0u);
    FlatQuery({tag::SeriesInstanceUID}, ArchiveLocationType::Archive,
              {DMDicomAttribute(tag::QueryRetrieveLevel, "SERIES")});
    EXPECT_GT(root.GetChildren().size(), seriesOfMr);
}

TEST_F(DMFlatQueryWorkflowTest, AWorklistServerKeepsScheduledStepsInASequence) {
    test::PracticeArchive server({.worklist = WriteWorklist(), .aeTitle = "WORKLIST"});
    auto observer = StartObserver();
    const DMArchiveLocation location = LocationAt(server.Port(), "WORKLIST", ArchiveLocationType::WorklistServer);
    DMPACSWorkflowProxy::FlatQuery(root, observer, {tag::Modality, tag::StudyDate, tag::AccessionNumber},
                                   Profile(location, SelectionType::MostRecentStudy,
                                           {DMDicomAttribute(tag::ScheduledProcedureStepStartDate, "TODAY")}));
    Wait(observer);
    EXPECT_THAT(observer->errors, IsEmpty());
    ASSERT_THAT(root.GetChildren(), SizeIs(1));
    const auto& step = *root.GetChildren()[0];
    EXPECT_EQ(step.GetAttributeValue(tag::Modality), "CT");
    EXPECT_EQ(step.GetAttributeValue(tag::AccessionNumber), "4711");
    EXPECT_EQ(step.GetAttributeValue(tag::ScheduledProcedureStepStartDate, Relatives::None, ValueForm::Stored),
              GetToday());

    const auto request = server.Seen("request").at(0);
    EXPECT_TRUE(request.Has("00400100.0.00080060"));
    EXPECT_EQ(request["00400100.0.00400002"], GetToday());
    EXPECT_TRUE(request.Has("00080020"));
    EXPECT_FALSE(request.Has("2E151039"));
}

TEST_F(DMFlatQueryWorkflowTest, AFailureLeavesNothing) {
    FlatQuery({tag::PatientID}, ArchiveLocationType::Archive, {});
    ASSERT_THAT(root.GetChildren(), testing::Not(IsEmpty()));
    archive.Order("fault find status 0xC001");
    const auto observer = FlatQuery({tag::PatientID}, ArchiveLocationType::Archive, {});
    EXPECT_THAT(observer->errors, ElementsAre(testing::StartsWith("Failed To Query\n")));
    EXPECT_THAT(observer->results, IsEmpty());
    EXPECT_THAT(root.GetChildren(), IsEmpty());
}
