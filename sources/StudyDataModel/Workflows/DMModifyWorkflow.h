#pragma once

#include "DicomDataModel/DMDicomCommand.h"
#include "StudyDataModel/DMArchiveLocation.h"

// Changes that an archive makes to what it holds, for quality control. Unlike the other workflows it runs at once and
// its caller waits for it, with the user, who may cancel it: then these throw USER_CANCELLED.
class DMModifyWorkflow {
public:
    static constexpr std::uint16_t failedStatus = 526;

    explicit DMModifyWorkflow(const DMArchiveLocation& location) : location(location) {}

    // Answer the archive's status, or the failed one when there was no answer; the log tells why. The archive names the
    // transaction in which it makes the change. The response must be null before.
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
