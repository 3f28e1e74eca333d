#include "LumedraDataModel/ArchiveWorkflowTest.h"

#include "DicomDataModel/Network/DMDicomNetwork.h"
#include "StudyDataModel/Workflows/DMPACSWorkflowProxy.h"
#include "Support/Waiting.h"
#include "samples/SampleStudies.h"

#include <dcmtk/dcmdata/dcdatset.h>

const std::filesystem::path& ArchiveWorkflowTest::StudyFolder() {
    static const auto folder =
        samples::Save({samples::CtThorax({.matrix = 16, .images = 3})}, test::SandboxFolder() / "study");
    return folder;
}

ArchiveWorkflowTest::ArchiveWorkflowTest()
    : archive({.objects = {StudyFolder()}}),
      location("Practice", "127.0.0.1", archive.AeTitle(), archive.Port(), ArchiveLocationType::Archive, "", false, 0),
      profile("Practice", &location, nullptr, nullptr, DMSelectionFilter(SelectionType::MostRecentStudy), false, true,
              false) {
    InitDicomNetwork(0, "WS");
}

ArchiveWorkflowTest::~ArchiveWorkflowTest() {
    DMDicomTasking::DestroyInstance();
}

void ArchiveWorkflowTest::QueryWorkList() {
    workflow.QueryElement(workList, profile);
    observer->WaitWhileRunning();
    ASSERT_GT(GetImages().size(), 2u);
    ASSERT_TRUE(WaitForNews(OperationNews::Result));
    log.news.clear();
    log.results.clear();
    archive.Order("forget");
}

bool ArchiveWorkflowTest::WaitForNews(OperationNews news, std::ptrdiff_t count) {
    return test::ProcessEventsUntil([=, this] { return std::ranges::count(log.news, news) >= count; });
}
