#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/Tasks/DMDicomTasking.h"
#include "LumedraDataModel/ArchiveWorkflowTest.h"
#include "LumedraDataModel/Operations/AttributeWriter.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Texts/StringTable.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/Searches/DMSearchFilter.h"
#include "Support/ScriptedMessageBoxes.h"

#include <dcmtk/dcmdata/dcuid.h>

#include <future>

using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;
using testing::StartsWith;

namespace {

class DMLumedraWorkflowTest : public ArchiveWorkflowTest {
protected:
    // A profile like the test's, but of another kind of location.
    DMPACSProfile ProfileOf(ArchiveLocationType type) {
        location.SetLocationType(type);
        return profile;
    }

    const DMArchiveLocation destination{
        "Second archive", "127.0.0.1", "OTHER", 104, ArchiveLocationType::Archive, "", false, 0};
};

// Keeps its thread until it is told to end.
class BlockingTask : public DMSubjectTask {
public:
    BlockingTask(std::promise<void>& start, std::future<void> end) : start(start), end(std::move(end)) {}
    void Execute(DMDicomMessenger&) override {
        start.set_value();
        end.wait();
    }

private:
    std::promise<void>& start;
    std::future<void> end;
};

} // namespace

TEST_F(DMLumedraWorkflowTest, AQueryFillsTheWorkListAndPostsTheResult) {
    workflow.QueryElement(workList, profile);
    EXPECT_TRUE(observer->IsPending());
    ASSERT_TRUE(WaitForNews(OperationNews::Result));
    EXPECT_THAT(log.results, ElementsAre(&workList));
    EXPECT_FALSE(observer->IsPending());
    EXPECT_TRUE(workList.HasSelectedImages());
    EXPECT_THAT(log.news, Contains(OperationNews::Progress));
}

TEST_F(DMLumedraWorkflowTest, ASecondQueryTakesThePlaceOfTheFirst) {
    archive.Order("fault find silence");
    workflow.QueryElement(workList, profile);
    archive.WaitForSeen("request");
    archive.Order("clear");
    workflow.QueryElement(workList, profile);
    ASSERT_TRUE(WaitForNews(OperationNews::Result));
    EXPECT_THAT(log.results, SizeIs(1));
    EXPECT_THAT(workList.GetPatients(), SizeIs(1));
}

TEST_F(DMLumedraWorkflowTest, ImagesAreLoadedOnce) {
    QueryWorkList();
    const auto images = GetImages();
    EXPECT_THAT(workflow.LoadImagesAndWait({images[0]}, profile), ElementsAre(images[0]));
    workflow.LoadImages(images, profile);
    ASSERT_TRUE(WaitForNews(OperationNews::Result, static_cast<std::ptrdiff_t>(images.size()) + 1));
    EXPECT_EQ(observer->GetProgressRange(), static_cast<int>(images.size()));
    EXPECT_THAT(archive.Seen("request"), SizeIs(images.size()));
    for (auto* image : images)
        EXPECT_NE(dynamic_cast<DMImage*>(image)->GetDataset(), nullptr);
}

TEST_F(DMLumedraWorkflowTest, ListsWithoutImagesLeaveNothingRunning) {
    QueryWorkList();
    workflow.LoadImages({}, profile);
    EXPECT_FALSE(observer->IsRunning());
    EXPECT_TRUE(workflow.CopyTo({}, profile, destination));
    EXPECT_FALSE(observer->IsRunning());
    EXPECT_THROW(workflow.LoadImages({workList.GetSeries()[0]}, profile), DMException);
    EXPECT_THROW(workflow.DeleteImages({nullptr}, profile, true), DMException);
    EXPECT_FALSE(observer->IsRunning());
}

TEST_F(DMLumedraWorkflowTest, WhatALocationCannotDoIsRefused) {
    QueryWorkList();
    auto& image = *GetImages()[0];
    {
        const auto worklistProfile = ProfileOf(ArchiveLocationType::WorklistServer);
        workflow.QueryElement(workList, worklistProfile);
        EXPECT_FALSE(workflow.CopyTo({&image}, worklistProfile, destination));
    }
    const auto mediumProfile = ProfileOf(ArchiveLocationType::DicomDir);
    test::ScriptedMessageBoxes boxes{platform::IDOK, platform::IDOK, platform::IDOK};
    EXPECT_FALSE(workflow.CopyTo({&image}, mediumProfile, destination));
    AttributeWriter writer(log);
    for (int length = 0; length < 3; ++length) // which is told once
        EXPECT_FALSE(writer.Store(image, tag::GraphAttribute, "N", mediumProfile));
    EXPECT_FALSE(writer.Store(*workList.GetStudies()[0], tag::Diagnosed, "Y", mediumProfile));
    EXPECT_THAT(boxes.Texts(),
                ElementsAre(platform::LoadString(4153), platform::LoadString(4154), platform::LoadString(4155)));
    EXPECT_FALSE(observer->IsRunning());
    EXPECT_THAT(archive.Seen("request"), IsEmpty());
    EXPECT_TRUE(DMLumedraWorkflow::IsOperationAllowed(mediumProfile, OperationType::Query, level::WorkList));
}

TEST_F(DMLumedraWorkflowTest, CopiesAndDeletionsAreToldOneByOne) {
    QueryWorkList();
    test::PracticeArchive other({.aeTitle = "OTHER"});
    archive.Order("peer OTHER " + other.Address());
    const auto images = GetImages();
    const auto count = static_cast<std::ptrdiff_t>(images.size());
    EXPECT_TRUE(workflow.CopyTo(images, profile, destination));
    EXPECT_THAT(observer->GetText(), StartsWith("Copy to Second archive"));
    ASSERT_TRUE(WaitForNews(OperationNews::Progress, count + 1)) << "also of the beginning";
    EXPECT_THAT(other.Seen("request"), SizeIs(images.size()));

    log.news.clear();
    workflow.DeleteImages(images, profile, true);
    ASSERT_TRUE(WaitForNews(OperationNews::Progress, count + 1));
    EXPECT_EQ(observer->GetErrorCount(), 0);
    EXPECT_EQ(observer->GetText(), "Deleting Images...");
}

TEST_F(DMLumedraWorkflowTest, CopiesAndDeletionsGoOnWhenTheWorkListShowsSomethingElse) {
    test::PracticeArchive other({.aeTitle = "OTHER"});
    archive.Order("peer OTHER " + other.Address());
    const auto changeAll = [&](const std::function<void(const DMLumedraWorkflow::Elements&)>& start) {
        QueryWorkList();
        const auto images = GetImages();
        start(images);
        workList.RemoveAllChildren();
        observer->WaitWhileRunning();
        EXPECT_EQ(observer->GetStepCount(), std::ssize(images));
        EXPECT_EQ(observer->GetErrorCount(), 0);
        return images.size();
    };
    const auto copied = changeAll([&](const auto& images) { workflow.CopyTo(images, profile, destination); });
    EXPECT_THAT(other.Seen("request"), SizeIs(copied));
    changeAll([&](const auto& images) { workflow.DeleteImages(images, profile, true); });
    workflow.QueryElement(workList, profile);
    observer->WaitWhileRunning();
    EXPECT_THAT(workList.GetImages(), IsEmpty());
}

TEST_F(DMLumedraWorkflowTest, FlatQueriesPostNothing) {
    DMDicomTreeElement root(level::WorkList);
    const DMSearchFilter filter("", {DMDicomAttribute(tag::QueryRetrieveLevel, "IMAGE")});
    workflow.FlatQuery(root, {tag::SOPInstanceUID}, location, &filter);
    observer->WaitWhileRunning();
    EXPECT_THAT(root.GetChildren(), testing::Not(IsEmpty()));
    workflow.FlatQuery(root, {tag::StudyInstanceUID}, location, nullptr);
    observer->WaitWhileRunning();
    EXPECT_THAT(root.GetChildren(), SizeIs(1));
    EXPECT_FALSE(WaitForNews(OperationNews::Result, 0) && !log.news.empty());
}

TEST_F(DMLumedraWorkflowTest, ImagesAndNewDataSetsAreStored) {
    QueryWorkList();
    test::PracticeArchive receiver({.aeTitle = "RECEIVER"});
    DMArchiveLocation destination("", "127.0.0.1", "RECEIVER", receiver.Port(), ArchiveLocationType::Archive, "", false,
                                  0);
    auto* image = workflow.LoadImagesAndWait({GetImages()[0]}, profile).at(0);
    observer->StartOperation(OperationType::StoreToReceiver);
    workflow.StoreLoadedImage(*image, destination, true);
    observer->WaitWhileRunning();
    EXPECT_THROW(workflow.StoreLoadedImage(*dynamic_cast<DMImage*>(GetImages()[1]), destination, true), DMException);

    DMDataset report;
    report.SetValue(tag::SOPClassUID, UID_BasicTextSRStorage);
    for (const auto tag : {tag::StudyInstanceUID, tag::SeriesInstanceUID, tag::SOPInstanceUID})
        report.SetValue(tag, "1.2.3.4.5");
    DMLumedraWorkflow::StoreDataset(report, destination, UID_BasicTextSRStorage, true);
    const auto requests = receiver.Seen("request");
    ASSERT_THAT(requests, SizeIs(2));
    EXPECT_EQ(requests[1]["class"], UID_BasicTextSRStorage);

    receiver.Order("fault store status 0xA700");
    EXPECT_THROW(DMLumedraWorkflow::StoreDataset(report, destination, UID_BasicTextSRStorage, true), DMException);
    destination.SetAETitle("");
    EXPECT_THROW(DMLumedraWorkflow::StoreDataset(report, destination, UID_BasicTextSRStorage, true), DMException);
}

TEST_F(DMLumedraWorkflowTest, CopiesInAFolderStayInItWhateverTheirUid) {
    QueryWorkList();
    const auto folder = test::SandboxFolder() / "copies";
    std::filesystem::create_directory(folder);
    auto* image = workflow.LoadImagesAndWait({GetImages()[0]}, profile).at(0);
    image->SetAttributeValue(tag::SOPInstanceUID, "../1.2");
    EXPECT_TRUE(DMLumedraWorkflow::CopyImagesToDirectory({image, workList.GetSeries()[0], image}, folder));
    EXPECT_TRUE(exists(folder / "1.dcm") && exists(folder / "2.dcm"));
    EXPECT_FALSE(exists(folder / "../1.2.dcm"));

    test::ScriptedMessageBoxes boxes{platform::IDOK, platform::IDOK};
    EXPECT_FALSE(DMLumedraWorkflow::CopyImagesToDirectory({GetImages()[1]}, folder));
    EXPECT_FALSE(DMLumedraWorkflow::CopyImagesToDirectory({image}, folder / "missing"));
    EXPECT_THAT(boxes.Texts(), ElementsAre("No dataset in SOPInstanceUID: " +
                                               GetImages()[1]->GetAttributeValue(tag::SOPInstanceUID).value(),
                                           "Cannot copy SOPInstanceUID: ../1.2"));
}

TEST_F(DMLumedraWorkflowTest, OnlyElementsWithUnknownChildrenNeedAQuery) {
    QueryWorkList();
    auto& study = *workList.GetStudies()[0];
    EXPECT_TRUE(DMLumedraWorkflow::NeedsQuery(workList));
    EXPECT_TRUE(DMLumedraWorkflow::NeedsQuery(*study.GetParent()));
    EXPECT_FALSE(DMLumedraWorkflow::NeedsQuery(study));
    EXPECT_FALSE(DMLumedraWorkflow::NeedsQuery(*study.GetChildren()[0]));
    study.GetChildren()[0]->RemoveAllChildren(); // as after a query that has failed half-way
    EXPECT_TRUE(DMLumedraWorkflow::NeedsQuery(study));
    study.RemoveAllChildren();
    EXPECT_TRUE(DMLumedraWorkflow::NeedsQuery(study));
    EXPECT_THROW(DMLumedraWorkflow::NeedsQuery(DMDicomTreeElement(7)), DMException);
}

TEST_F(DMLumedraWorkflowTest, AQueryThatCannotBeQueuedIsTriedAgainOnRequest) {
    std::promise<void> start, end;
    DMDicomTasking::Instance().PostRequest(
        DicomPostType::SingleSCU,
        std::make_unique<DMMethodRequest>(std::make_unique<BlockingTask>(start, end.get_future()),
                                          std::make_unique<DMDicomMessenger>(nullptr, observer)));
    start.get_future().wait();
    DMDicomTasking::DestroyInstance(); // gives up waiting for the task; the pools take no more requests

    test::ScriptedMessageBoxes boxes{platform::IDRETRY, platform::IDCANCEL};
    EXPECT_THROW(workflow.QueryElement(workList, profile), DMException);
    EXPECT_THAT(boxes.Texts(), ElementsAre(platform::LoadString(4064), platform::LoadString(4064)));
    EXPECT_FALSE(observer->IsRunning());
    end.set_value();
}
