#pragma once

#include "LumedraDataModel/OperationLog.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfile.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "Support/PracticeArchive.h"

#include <gmock/gmock.h>

// The document-level workflow with a work list and the practice archive, which holds a CT study of one patient.
class ArchiveWorkflowTest : public testing::Test {
protected:
    ArchiveWorkflowTest();
    ~ArchiveWorkflowTest() override;

    static const std::filesystem::path& StudyFolder();
    void QueryWorkList();
    std::vector<DMDicomTreeElement*> GetImages() const { return workList.GetImages(); }
    bool WaitForNews(OperationNews news, std::ptrdiff_t count = 1);

    test::PracticeArchive archive;
    DMArchiveLocation location;
    DMPACSProfile profile;
    OperationLog log;
    DMWorkList workList;
    const std::shared_ptr<DMLumedraDocObserver> observer = std::make_shared<DMLumedraDocObserver>(&log);
    DMLumedraWorkflow workflow{observer};
};
