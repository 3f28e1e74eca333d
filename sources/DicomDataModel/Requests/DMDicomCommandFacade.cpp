#include "DicomDataModel/Requests/DMDicomCommandFacade.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/Discs/DMDicomDirFind.h"
#include "DicomDataModel/Discs/DMDicomDirGet.h"
#include "DicomDataModel/Network/DMDicomConnectionPool.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "DicomDataModel/Requests/DMDicomCEcho.h"
#include "DicomDataModel/Requests/DMDicomCMove.h"
#include "DicomDataModel/Requests/DMDicomCStore.h"
#include "DicomDataModel/Requests/DMDicomModify.h"
#include "DicomDataModel/Requests/DMDicomNAction.h"
#include "DicomDataModel/Requests/DMDicomQuery.h"
#include "LumedraInfrastructure/Errors/DMException.h"

#include <optional>

namespace {

template <class Command>
std::unique_ptr<DMDicomCommand> Create(DMDicomConnection& connection, DicomCommandKind kind) {
    return std::make_unique<Command>(connection, kind);
}

struct CommandType {
    DicomConnectionType connectionType;
    DicomCommandKind kind;
    std::optional<DicomService> service; // none when the command needs a connection that was opened by other means
    std::unique_ptr<DMDicomCommand> (*create)(DMDicomConnection&, DicomCommandKind);
};

constexpr CommandType commandTypes[] = {
    {DicomConnectionType::Archive, DicomCommandKind::Query, DicomService::Query, Create<DMDicomQuery>},
    {DicomConnectionType::Archive, DicomCommandKind::GetImage, DicomService::GetImage, Create<DMDicomNAction>},
    {DicomConnectionType::Archive, DicomCommandKind::Move, DicomService::Move, Create<DMDicomCMove>},
    {DicomConnectionType::Archive, DicomCommandKind::SetAttributes, DicomService::Action, Create<DMDicomNAction>},
    {DicomConnectionType::Archive, DicomCommandKind::SetImageAttributes, DicomService::SetImageAttributes,
     Create<DMDicomNAction>},
    {DicomConnectionType::Archive, DicomCommandKind::Delete, DicomService::Action, Create<DMDicomNAction>},
    {DicomConnectionType::Archive, DicomCommandKind::Store, DicomService::Store, Create<DMDicomCStore>},
    {DicomConnectionType::Archive, DicomCommandKind::Modify, DicomService::Modify, Create<DMDicomModify>},
    {DicomConnectionType::Archive, DicomCommandKind::ActionWithParameters, DicomService::ActionWithParameters,
     Create<DMDicomNAction>},
    {DicomConnectionType::Archive, DicomCommandKind::QualityControl, DicomService::ActionWithParameters,
     Create<DMDicomNAction>},
    {DicomConnectionType::Archive, DicomCommandKind::Echo, std::nullopt, Create<DMDicomCEcho>},
    {DicomConnectionType::Worklist, DicomCommandKind::Query, DicomService::WorklistQuery, Create<DMDicomQuery>},
    {DicomConnectionType::DicomDir, DicomCommandKind::Query, DicomService::DicomDir, Create<DMDicomDirFind>},
    {DicomConnectionType::DicomDir, DicomCommandKind::GetImage, DicomService::DicomDir, Create<DMDicomDirGet>},
};

const CommandType& GetCommandType(DicomConnectionType connectionType, DicomCommandKind kind) {
    bool hasConnectionType = false;
    for (const CommandType& type : commandTypes) {
        if (type.connectionType == connectionType && type.kind == kind)
            return type;
        hasConnectionType |= type.connectionType == connectionType;
    }
    throw DMException(DMDicomErrorCode::ILLEGAL_CALL,
                      hasConnectionType ? "Dicom Command Type not implemented" : "Connection Type not implemented");
}

} // namespace

DMDicomCommandFacade::DMDicomCommandFacade() = default;

DMDicomCommandFacade::~DMDicomCommandFacade() {
    GiveBack();
}

DMDicomCommand& DMDicomCommandFacade::Connect(const std::string& address, DicomConnectionType type,
                                              DicomCommandKind kind, const std::string& aeTitle, int imageQuality,
                                              const std::string& sopClassUid) {
    OpenConnection(address, type, kind, aeTitle, imageQuality, sopClassUid);
    return CreateCommand(kind);
}

void DMDicomCommandFacade::OpenConnection(const std::string& address, DicomConnectionType type, DicomCommandKind kind,
                                          const std::string& aeTitle, int imageQuality,
                                          const std::string& sopClassUid) {
    const auto service = GetCommandType(type, kind).service;
    if (!service)
        throw DMException(DMDicomErrorCode::ILLEGAL_CALL, "Dicom Command Type not implemented");
    GiveBack(); // it may be the very connection that is needed
    connection = DMDicomConnectionPool::Instance().GetAssociation(address, *service, aeTitle, type, imageQuality,
                                                                  sopClassUid, stop);
    canceller.emplace(stop, Canceller{connection});
}

void DMDicomCommandFacade::GiveBack() {
    command.reset();
    canceller.reset(); // who uses it next is not to be cancelled
    if (connection != nullptr)
        connection->SetIdle();
    connection.reset();
}

DMDicomCommand& DMDicomCommandFacade::CreateCommand(DicomCommandKind kind) {
    if (connection == nullptr)
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Null Dicom Connection");
    command = GetCommandType(connection->GetConnectionType(), kind).create(*connection, kind);
    return *command;
}

DMDicomCommand& DMDicomCommandFacade::GetCommand() const {
    if (command == nullptr)
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Null Dicom Command to Excecute");
    return *command;
}

template <class Operation>
auto DMDicomCommandFacade::Run(Operation operation) {
    DMDicomCommand& subject = GetCommand();
    try {
        return operation(subject);
    } catch (const DMException& exception) {
        connection->Fail();
        if (connection->IsCancelled() && exception.GetErrorCode() != DMDicomErrorCode::USER_CANCELLED)
            throw DMException(DMDicomErrorCode::USER_CANCELLED, "");
        throw;
    } catch (...) {
        connection->Fail();
        throw;
    }
}

DMDicomCommand::Datasets DMDicomCommandFacade::Query(DMDataset& request) {
    return Run([&](DMDicomCommand& subject) { return subject.Query(request); });
}

void DMDicomCommandFacade::CMove(DMDataset& identifiers, const std::string& destinationAeTitle) {
    Run([&](DMDicomCommand& subject) { subject.CMove(identifiers, destinationAeTitle); });
}

void DMDicomCommandFacade::CStore(DMDataset& dataset, bool releaseAfterwards) {
    Run([&](DMDicomCommand& subject) { subject.CStore(dataset, releaseAfterwards); });
}

int DMDicomCommandFacade::GetResponseCount() const {
    return GetCommand().GetResponseCount();
}

std::unique_ptr<DMDataset> DMDicomCommandFacade::NAction(const std::string& sopInstanceUid, DMDataset* request) {
    return Run([&](DMDicomCommand& subject) { return subject.NAction(sopInstanceUid, request); });
}

std::uint16_t DMDicomCommandFacade::Modify(std::uint16_t actionType, DMDataset* request, std::string& transactionUid,
                                           std::unique_ptr<DMDataset>& response) {
    if (response != nullptr)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Pointer should be initialised to NULL\n");
    return Run([&](DMDicomCommand& subject) { return subject.Modify(actionType, request, transactionUid, response); });
}

std::uint16_t DMDicomCommandFacade::ModifyProgress(std::uint16_t actionType, const std::string& transactionUid,
                                                   std::unique_ptr<DMDataset>& response) {
    return Run([&](DMDicomCommand& subject) { return subject.ModifyProgress(actionType, transactionUid, response); });
}
