#pragma once

#include "DicomDataModel/Requests/DMDicomCommand.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"

// Changes that an archive makes to what it holds, for quality control. Unlike the other workflows it runs at once and
// its caller waits for it, with the user, who may cancel it. These throw when there was no answer, and tell whether the
// archive may have got the request all the same; USER_CANCELLED when the user has not waited for it.
class DMModifyWorkflow {
public:
    explicit DMModifyWorkflow(const DMArchiveLocation& location) : location(location) {}

    // Answer the archive's status. The archive names the transaction in which it makes the change. The response must be
    // null before.
    std::uint16_t Modify(std::uint16_t type, DMDataset* request, std::string& transactionUid,
                         std::unique_ptr<DMDataset>& response) const;
    std::uint16_t ModifyProgress(std::uint16_t type, const std::string& transactionUid,
                                 std::unique_ptr<DMDataset>& response) const;

    // A private action of another kind. Throws when the archive refuses it.
    std::unique_ptr<DMDataset> NAction(DicomCommandKind kind, const std::string& sopInstanceUid,
                                       DMDataset& request) const;

private:
    const DMArchiveLocation location;
};
