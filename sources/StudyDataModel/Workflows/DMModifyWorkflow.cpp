#include "StudyDataModel/Workflows/DMModifyWorkflow.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Windows/UserWait.h"
#include "StudyDataModel/Workflows/ArchiveConnection.h"

namespace {

void Run(const DMArchiveLocation& location, DicomCommandKind kind,
         const std::function<void(DMDicomCommandFacade&)>& command) {
    platform::RunInBackground("Waiting for the archive...", [&](const std::stop_token& stop) {
        DMDicomCommandFacade facade;
        facade.SetStopToken(stop);
        ConnectToArchive(facade, location, kind);
        command(facade);
    });
}

} // namespace

std::uint16_t DMModifyWorkflow::Modify(std::uint16_t type, DMDataset* request, std::string& transactionUid,
                                       std::unique_ptr<DMDataset>& response) const {
    if (response)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Pointer should be initialised to NULL\n");
    transactionUid.clear();
    std::uint16_t status = 0;
    Run(location, DicomCommandKind::Modify,
        [&](DMDicomCommandFacade& facade) { status = facade.Modify(type, request, transactionUid, response); });
    return status;
}

std::uint16_t DMModifyWorkflow::ModifyProgress(std::uint16_t type, const std::string& transactionUid,
                                               std::unique_ptr<DMDataset>& response) const {
    std::uint16_t status = 0;
    Run(location, DicomCommandKind::Modify,
        [&](DMDicomCommandFacade& facade) { status = facade.ModifyProgress(type, transactionUid, response); });
    return status;
}

std::unique_ptr<DMDataset> DMModifyWorkflow::NAction(DicomCommandKind kind, const std::string& sopInstanceUid,
                                                     DMDataset& request) const {
    std::unique_ptr<DMDataset> response;
    Run(location, kind, [&](DMDicomCommandFacade& facade) { response = facade.NAction(sopInstanceUid, &request); });
    return response;
}
