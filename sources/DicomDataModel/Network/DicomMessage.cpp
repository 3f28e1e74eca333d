#include "DicomDataModel/Network/DicomMessage.h"

#include "DicomDataModel/Network/DicomInput.h"

#include <dcmtk/dcmdata/dctk.h>
#include <dcmtk/dcmnet/dimse.h>

namespace {

constexpr std::size_t maximalCommandLength = 64 * 1024; // they have some hundred bytes
constexpr std::size_t maximalDatasetLength = std::size_t(4) << 30;
constexpr std::chrono::seconds longestGap(60); // for a peer that has stopped in the middle of a message

thread_local ReceivedData spareBuffer; // kept from image to image

OFCondition ReadFragments(DMDicomAssociation& association, DUL_PDV& first) {
    DUL_ASSOCIATIONKEY*& connection = association.GetAssociation().DULassociation;
    const OFCondition condition = DUL_ReadPDVs(&connection, nullptr, DUL_NOBLOCK, longestGap.count());
    if (condition == DUL_PDATAPDUARRIVED)
        return DUL_NextPDV(&connection, &first);
    return condition.bad() ? condition : DIMSE_RECEIVEFAILED; // something else has come, and is dealt with
}

OFCondition NextFragment(DMDicomAssociation& association, std::chrono::milliseconds limit, DUL_PDV& fragment) {
    if (DUL_NextPDV(&association.GetAssociation().DULassociation, &fragment).good())
        return EC_Normal;
    return association.WaitForData(limit) ? ReadFragments(association, fragment) : DIMSE_NODATAAVAILABLE;
}

OFCondition ReceivePart(DMDicomAssociation& association, std::chrono::milliseconds limit, DicomPart& part) {
    for (DUL_PDV fragment{}; !fragment.lastPDV;) {
        const bool isFirst = part.contextId == 0;
        OFCondition condition = NextFragment(association, isFirst ? limit : longestGap, fragment);
        if (condition.good())
            condition = part.Add(fragment);
        if (condition.bad())
            return isFirst || condition != DIMSE_NODATAAVAILABLE ? condition : DIMSE_RECEIVEFAILED;
    }
    return EC_Normal;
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

OFCondition DicomPart::Add(const DUL_PDV& fragment) {
    if (fragment.pdvType != kind)
        return DIMSE_UNEXPECTEDPDVTYPE;
    const std::size_t maximalLength = kind == DUL_COMMANDPDV ? maximalCommandLength : maximalDatasetLength;
    if ((contextId != 0 && fragment.presentationContextID != contextId) ||
        fragment.fragmentLength > maximalLength - data.GetLength())
        return DIMSE_RECEIVEFAILED;
    contextId = fragment.presentationContextID;
    try {
        if (hasRoom)
            data.Append({static_cast<const std::byte*>(fragment.data), fragment.fragmentLength});
    } catch (const std::bad_alloc&) {
        hasRoom = false;
        data.Clear();
    }
    return EC_Normal;
}

OFCondition ReceiveFragments(DMDicomAssociation& association, const std::function<void(const DUL_PDV&)>& take) {
    DUL_PDV fragment{};
    const OFCondition condition = ReadFragments(association, fragment);
    if (condition.bad())
        return condition;
    do
        take(fragment);
    while (DUL_NextPDV(&association.GetAssociation().DULassociation, &fragment).good());
    return EC_Normal;
}

OFCondition ReceiveMessage(DMDicomAssociation& association, std::chrono::milliseconds limit, DicomMessage& message) {
    DicomPart part;
    const OFCondition condition = ReceivePart(association, limit, part);
    return condition.good() ? ReadCommand(association, part, message) : condition;
}

OFCondition ReadCommand(DMDicomAssociation& association, DicomPart& part, DicomMessage& message) {
    DcmDataset command;
    const OFCondition condition = ReadDicomDataset(part.data, EXS_LittleEndianImplicit, command);
    if (condition.bad())
        return condition;
    message.presentationContextId = part.contextId;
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
    DicomPart part = BeginDataset();
    const OFCondition condition = ReceivePart(association, limit, part);
    return condition.good() ? ReadDataset(association, std::move(part), dataset) : condition;
}

DicomPart BeginDataset() {
    spareBuffer.Clear();
    return {DUL_DATASETPDV, 0, std::move(spareBuffer)};
}

OFCondition ReadDataset(DMDicomAssociation& association, DicomPart part, std::unique_ptr<DcmDataset>& dataset) {
    if (!part.hasRoom)
        return EC_MemoryExhausted;
    auto received = std::make_unique<DcmDataset>();
    const OFCondition condition =
        ReadDicomDataset(part.data, GetTransferSyntax(association, part.contextId), *received);
    if (condition.good())
        dataset = std::move(received);
    part.data.Clear();
    spareBuffer = std::move(part.data);
    return condition;
}
