#include "DicomDataModel/Requests/DMDicomNAction.h"

#include "DicomDataModel/Codecs/DMPixelData.h"
#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "DicomDataModel/Network/DicomErrors.h"
#include "LumedraInfrastructure/Errors/DMException.h"

namespace {

struct ActionType {
    DicomCommandKind kind;
    std::uint16_t number;
};

constexpr ActionType actionTypes[] = {
    {DicomCommandKind::GetImage, 0},       {DicomCommandKind::SetAttributes, 0},
    {DicomCommandKind::Delete, 1},         {DicomCommandKind::ActionWithParameters, 1},
    {DicomCommandKind::QualityControl, 3},
};

// Archives that have no time or no room at the moment say so in different ways. But a failure may also be about this
// object alone.
const DMErrorCode& GetChangeFailure(std::uint16_t status) {
    if (IsOutOfResources(status))
        return DMDicomErrorCode::ARCHIVE_TIMEOUT;
    return status == STATUS_N_ProcessingFailure ? DMDicomErrorCode::COMMAND_FAILED : DMBasicErrorCode::FUNCTION_FAILED;
}

void CheckStatus(const DicomMessage& answer, bool changesValues) {
    if (answer.status == 0)
        return;
    if (answer.status == STATUS_N_Refused_NotAuthorized)
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED,
                          "The archive does not allow you to do this. Your login may have expired.");
    const DMErrorCode& failure = changesValues ? GetChangeFailure(answer.status) : DMBasicErrorCode::FUNCTION_FAILED;
    if (answer.command == DIMSE_N_SET_RSP)
        throw DMException(failure, "Could not Persist Presentation State. " + DescribeStatus(answer.status));
    if (answer.hasDataset)
        throw DMException(DMDicomErrorCode::IMAGE_OFFLINE, "Image cannot be found in Archive");
    throw DMException(failure, DescribeStatus(answer.status));
}

// Nobody may see one image in the place of another. The answer itself need not name the image.
void CheckImage(const DicomMessage& answer, const DMDataset& image, const std::string& sopInstanceUid) {
    std::string received;
    image.FindString(tag::SOPInstanceUID, received);
    if (received != sopInstanceUid || (!answer.sopInstanceUid.empty() && answer.sopInstanceUid != sopInstanceUid))
        throw DMException(DMDicomErrorCode::COMMAND_FAILED, "The archive sent another image than " + sopInstanceUid);
}

} // namespace

std::unique_ptr<DMDataset> DMDicomNAction::NAction(const std::string& sopInstanceUid, DMDataset* request) {
    if (request != nullptr)
        request->PutPrivateCreators();
    const Effect effect = kind == DicomCommandKind::GetImage ? Effect::None : Effect::ChangesArchive;
    std::unique_ptr<DMDataset> response;
    Perform(
        effect, [&] { response = Exchange(sopInstanceUid, request); }, "Unknown exception");
    return response;
}

std::unique_ptr<DMDataset> DMDicomNAction::Exchange(const std::string& sopInstanceUid, DMDataset* request) {
    std::unique_ptr<DMDataset> response;
    const auto ask = [&] {
        SendRequest(sopInstanceUid, request);
        const DicomMessage answer = ReceivePatiently();
        response = ReceiveDataset(answer);
        return answer;
    };
    const DicomMessage answer = kind == DicomCommandKind::GetImage ? AskUntilItHasResources(ask) : ask();
    CheckStatus(answer, kind == DicomCommandKind::SetAttributes || kind == DicomCommandKind::SetImageAttributes);
    if (response == nullptr || kind == DicomCommandKind::SetImageAttributes)
        return nullptr;
    if (kind == DicomCommandKind::GetImage)
        CheckImage(answer, *response, sopInstanceUid);
    if (association.GetImageQuality() != 0)
        DecodePixelData(*response->GetDcmDataset());
    return response;
}

void DMDicomNAction::SendRequest(const std::string& sopInstanceUid, DMDataset* request) {
    if (kind == DicomCommandKind::SetImageAttributes) {
        T_DIMSE_Message message{DIMSE_N_SET_RQ};
        T_DIMSE_N_SetRQ& set = message.msg.NSetRQ;
        Fill(set.RequestedSOPClassUID, association.GetAbstractSyntax());
        Fill(set.RequestedSOPInstanceUID, sopInstanceUid);
        set.DataSetType = request ? DIMSE_DATASET_PRESENT : DIMSE_DATASET_NULL;
        return Send(message, request);
    }
    const auto* type = std::ranges::find(actionTypes, kind, &ActionType::kind);
    if (type == std::end(actionTypes))
        throw DMException(DMDicomErrorCode::ILLEGAL_CALL, "The operation is illegal");
    SendAction(type->number, sopInstanceUid, request);
}
