#include "DicomDataModel/Requests/DMDicomCommand.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "LumedraInfrastructure/Errors/DMException.h"

namespace {

[[noreturn]] void ThrowNotImplemented(const std::string& method,
                                      std::source_location where = std::source_location::current()) {
    throw DMException(DMDicomErrorCode::ILLEGAL_CALL, method + " method not implemented", where);
}

} // namespace

DMDicomCommand::Datasets DMDicomCommand::Query(DMDataset&) {
    ThrowNotImplemented("Query");
}

void DMDicomCommand::CMove(DMDataset&, const std::string&) {
    ThrowNotImplemented("CMove");
}

void DMDicomCommand::CStore(DMDataset&, bool) {
    ThrowNotImplemented("CStore");
}

int DMDicomCommand::GetResponseCount() const {
    ThrowNotImplemented("GetResponseCount");
}

std::unique_ptr<DMDataset> DMDicomCommand::NAction(const std::string&, DMDataset*) {
    ThrowNotImplemented("NAction");
}

std::uint16_t DMDicomCommand::Modify(std::uint16_t, DMDataset*, std::string&, std::unique_ptr<DMDataset>& response) {
    if (response != nullptr)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Pointer should be initialised to NULL\n");
    ThrowNotImplemented("Modify");
}

std::uint16_t DMDicomCommand::ModifyProgress(std::uint16_t, const std::string&, std::unique_ptr<DMDataset>&) {
    ThrowNotImplemented("Modify Progress");
}
