#pragma once

#include "DicomDataModel/Requests/DMDicomAssociationCommand.h"

// Changes of archived objects that take the archive a while: one request starts a transaction, others ask how far it
// is. The archive's status is the answer, also when it tells of a failure; then there is nothing else.
class DMDicomModify : public DMDicomAssociationCommand {
public:
    using DMDicomAssociationCommand::DMDicomAssociationCommand;

    std::uint16_t Modify(std::uint16_t actionType, DMDataset* request, std::string& transactionUid,
                         std::unique_ptr<DMDataset>& response) override;
    std::uint16_t ModifyProgress(std::uint16_t actionType, const std::string& transactionUid,
                                 std::unique_ptr<DMDataset>& response) override;

private:
    DicomMessage Exchange(std::uint16_t actionType, const std::string& sopInstanceUid, DMDataset* request,
                          std::unique_ptr<DMDataset>& response);
};
