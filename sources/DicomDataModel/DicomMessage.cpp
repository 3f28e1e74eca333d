#include "DicomDataModel/DicomMessage.h"

#include "DicomDataModel/DicomInput.h"

#include <dcmtk/dcmdata/dctk.h>
#include <dcmtk/dcmnet/dimse.h>

namespace {

using Bytes = std::vector<std::byte>;

constexpr std::size_t maximalCommandLength = 64 * 1024; // they have some hundred bytes
constexpr std::size_t maximalDatasetLength = std::size_t(4) << 30;
constexpr std::size_t keptBufferLength = 16 * 1024 * 1024;
constexpr std::chrono::seconds longestGap(60); // for a peer that has stopped in the middle of a message

OFCondition NextFragment(DMDicomAssociation& association, std::chrono::milliseconds limit, DUL_PDV& fragment) {
    DUL_ASSOCIATIONKEY*& connection = association.GetAssociation().DULassociation;
    if (DUL_NextPDV(&connection, &fragment).good())
        return EC_Normal;
    if (!association.WaitForData(limit))
        return DIMSE_NODATAAVAILABLE;
    const OFCondition condition = DUL_ReadPDVs(&connection, nullptr, DUL_NOBLOCK, longestGap.count());
    if (condition == DUL_PDATAPDUARRIVED)
        return DUL_NextPDV(&connection, &fragment);
    return condition.bad() ? condition : DIMSE_RECEIVEFAILED; // something else has come, and is dealt with
}

// A command or a data set comes in fragments, all of the same kind and presentation context. Each is taken in turn;
// false ends it.
OFCondition ReceiveFragments(DMDicomAssociation& association, std::chrono::milliseconds limit, DUL_DATAPDV kind,
                             T_ASC_PresentationContextID& contextId,
                             const std::function<bool(std::span<const std::byte>)>& take) {
    DUL_PDV fragment{};
    for (bool isFirst = true; isFirst || !fragment.lastPDV; isFirst = false) {
        const OFCondition condition = NextFragment(association, isFirst ? limit : longestGap, fragment);
        if (condition.bad())
            return isFirst || condition != DIMSE_NODATAAVAILABLE ? condition : DIMSE_RECEIVEFAILED;
        if (fragment.pdvType != kind)
            return DIMSE_UNEXPECTEDPDVTYPE;
        if (!isFirst && fragment.presentationContextID != contextId)
            return DIMSE_RECEIVEFAILED;
        contextId = fragment.presentationContextID;
        if (!take({static_cast<const std::byte*>(fragment.data), fragment.fragmentLength}))
            return DIMSE_RECEIVEFAILED;
    }
    return EC_Normal;
}

OFCondition ReceiveData(DMDicomAssociation& association, std::chrono::milliseconds limit, DUL_DATAPDV kind,
                        std::size_t maximalLength, Bytes& data, T_ASC_PresentationContextID& contextId) {
    data.clear();
    return ReceiveFragments(association, limit, kind, contextId, [&](std::span<const std::byte> fragment) {
        if (fragment.size() > maximalLength - data.size())
            return false;
        data.insert(data.end(), fragment.begin(), fragment.end());
        return true;
    });
}

std::uint16_t GetNumber(DcmDataset& command, const DcmTagKey& tag) {
    Uint16 number = 0;
    command.findAndGetUint16(tag, number);
    return number;
}

std::string GetUid(DcmDataset& command, const DcmTagKey& affected, const DcmTagKey& requested) {
    OFString uid;
    if (command.findAndGetOFString(affected, uid).bad())
        command.findAndGetOFString(requested, uid);
    return uid.c_str();
}

E_TransferSyntax GetTransferSyntax(DMDicomAssociation& association, T_ASC_PresentationContextID id) {
    T_ASC_PresentationContext context;
    if (ASC_findAcceptedPresentationContext(association.GetAssociation().params, id, &context).bad())
        return EXS_Unknown;
    return DcmXfer(context.acceptedTransferSyntax).getXfer();
}

} // namespace

OFCondition ReceiveMessage(DMDicomAssociation& association, std::chrono::milliseconds limit, DicomMessage& message) {
    Bytes data;
    DcmDataset command;
    OFCondition condition =
        ReceiveData(association, limit, DUL_COMMANDPDV, maximalCommandLength, data, message.presentationContextId);
    if (condition.good())
        condition = ReadDicomDataset(data, EXS_LittleEndianImplicit, command);
    if (condition.bad())
        return condition;
    if (GetTransferSyntax(association, message.presentationContextId) == EXS_Unknown)
        return DIMSE_RECEIVEFAILED;

    message.command = GetNumber(command, DCM_CommandField);
    const bool isResponse = (message.command & 0x8000) != 0;
    message.messageId = GetNumber(command, isResponse ? DCM_MessageIDBeingRespondedTo : DCM_MessageID);
    message.sopClassUid = GetUid(command, DCM_AffectedSOPClassUID, DCM_RequestedSOPClassUID);
    message.sopInstanceUid = GetUid(command, DCM_AffectedSOPInstanceUID, DCM_RequestedSOPInstanceUID);
    message.hasDataset = GetNumber(command, DCM_CommandDataSetType) != DIMSE_DATASET_NULL;
    message.status = GetNumber(command, DCM_Status);
    message.completedSuboperations = GetNumber(command, DCM_NumberOfCompletedSuboperations);
    message.failedSuboperations = GetNumber(command, DCM_NumberOfFailedSuboperations);
    message.warningSuboperations = GetNumber(command, DCM_NumberOfWarningSuboperations);
    return EC_Normal;
}

OFCondition ReceiveDataset(DMDicomAssociation& association, std::chrono::milliseconds limit,
                           std::unique_ptr<DcmDataset>& dataset) {
    static thread_local Bytes data; // kept from image to image: fresh memory costs more than filling it
    T_ASC_PresentationContextID contextId = 0;
    OFCondition condition = ReceiveData(association, limit, DUL_DATASETPDV, maximalDatasetLength, data, contextId);
    if (condition.good()) {
        auto received = std::make_unique<DcmDataset>();
        condition = ReadDicomDataset(data, GetTransferSyntax(association, contextId), *received);
        if (condition.good())
            dataset = std::move(received);
    }
    if (data.capacity() > keptBufferLength)
        data = Bytes();
    return condition;
}

OFCondition SkipDataset(DMDicomAssociation& association, std::chrono::milliseconds limit) {
    T_ASC_PresentationContextID contextId = 0;
    return ReceiveFragments(association, limit, DUL_DATASETPDV, contextId, [](const auto&) { return true; });
}
