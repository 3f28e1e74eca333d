#include "DicomDataModel/Requests/DMDicomModify.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "LumedraInfrastructure/Errors/DMException.h"

namespace {

// Of a change that the archive has made or still works on. All others are failures.
constexpr std::uint16_t successStatuses[] = {0, 523, 524, 525, 526, 530, 531};

bool IsSuccess(std::uint16_t status) {
    return std::ranges::find(successStatuses, status) != std::end(successStatuses);
}

} // namespace

std::uint16_t DMDicomModify::Modify(std::uint16_t actionType, DMDataset* request, std::string& transactionUid,
                                    std::unique_ptr<DMDataset>& response) {
    if (response != nullptr)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Pointer should be initialised to NULL\n");
    transactionUid.clear();
    if (request != nullptr)
        request->PutPrivateCreators();
    DicomMessage answer;
    Perform(
        Effect::ChangesArchive, [&] { answer = Exchange(actionType, "", request, response); }, "Unknown exception");
    if (IsSuccess(answer.status))
        transactionUid = answer.sopInstanceUid;
    return answer.status;
}

std::uint16_t DMDicomModify::ModifyProgress(std::uint16_t actionType, const std::string& transactionUid,
                                            std::unique_ptr<DMDataset>& response) {
    response.reset();
    DicomMessage answer;
    Perform(
        Effect::None, [&] { answer = Exchange(actionType, transactionUid, nullptr, response); }, "Unknown exception");
    return answer.status;
}

DicomMessage DMDicomModify::Exchange(std::uint16_t actionType, const std::string& sopInstanceUid, DMDataset* request,
                                     std::unique_ptr<DMDataset>& response) {
    if (kind != DicomCommandKind::Modify)
        throw DMException(DMDicomErrorCode::ILLEGAL_CALL, "The operation is illegal");
    SendAction(actionType, sopInstanceUid, request);
    const DicomMessage answer = ReceivePatiently();
    auto dataset = ReceiveDataset(answer); // in any case, or it would be taken for the start of the next answer
    response = IsSuccess(answer.status) ? std::move(dataset) : nullptr;
    return answer;
}
