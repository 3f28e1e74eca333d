#include "archive/Services/ObjectSender.h"

#include "archive/Transcoding/Transcoding.h"

#include <dcmtk/dcmnet/diutil.h>

#include <set>

namespace archive {

namespace {

constexpr int answerTimeout = 30; // seconds

bool IsPlain(E_TransferSyntax transferSyntax) {
    return !DcmXfer(transferSyntax).isEncapsulated() && transferSyntax != EXS_DeflatedLittleEndianExplicit;
}

// Each storage class is proposed plain, which every peer takes, and as the archive holds its objects.
void ProposeContexts(T_ASC_Parameters* proposal, const std::vector<ObjectPointer>& objects) {
    std::set<std::pair<std::string, E_TransferSyntax>> forms;
    for (const auto& object : objects) {
        const auto sopClass = object->attributes.Value(DCM_SOPClassUID);
        forms.insert({sopClass, EXS_LittleEndianExplicit});
        if (!IsPlain(object->transferSyntax))
            forms.insert({sopClass, object->transferSyntax});
    }
    int context = 1;
    constexpr int lastContext = 255;
    for (const auto& [sopClass, transferSyntax] : forms) {
        const char* plain[] = {UID_LittleEndianExplicitTransferSyntax, UID_LittleEndianImplicitTransferSyntax};
        const char* stored[] = {DcmXfer(transferSyntax).getXferID()};
        if (IsPlain(transferSyntax))
            ASC_addPresentationContext(proposal, static_cast<Uint8>(context), sopClass.c_str(), plain, 2);
        else
            ASC_addPresentationContext(proposal, static_cast<Uint8>(context), sopClass.c_str(), stored, 1);
        context += 2;
        if (context > lastContext)
            break;
    }
}

} // namespace

ObjectSender::ObjectSender(Archive& sending, std::string peerTitle, const std::vector<ObjectPointer>& objects)
    : archive(sending), title(std::move(peerTitle)) {
    T_ASC_Parameters* proposal = nullptr;
    ASC_createAssociationParameters(&proposal, ASC_MAXIMUMPDUSIZE);
    ASC_setAPTitles(proposal, archive.title.c_str(), title.c_str(), nullptr);
    ASC_setPresentationAddresses(proposal, "localhost", archive.peers.AddressOf(title).c_str());
    ProposeContexts(proposal, objects);
    if (ASC_requestAssociation(archive.network, proposal, &association).bad())
        ASC_destroyAssociation(&association);
}

ObjectSender::~ObjectSender() {
    if (!association)
        return;
    ASC_releaseAssociation(association);
    ASC_destroyAssociation(&association);
}

// The context in which the object can be sent as it is stored, or else a plain one.
T_ASC_PresentationContextID ObjectSender::FindContext(const std::string& sopClass, E_TransferSyntax stored) const {
    const auto asStored =
        ASC_findAcceptedPresentationContextID(association, sopClass.c_str(), DcmXfer(stored).getXferID());
    return asStored != 0 ? asStored : ASC_findAcceptedPresentationContextID(association, sopClass.c_str());
}

Uint16 ObjectSender::Send(const StoredObject& object, const MoveOriginator& originator) {
    const auto sopClass = object.attributes.Value(DCM_SOPClassUID);
    const auto report = [&](int status) {
        archive.journal.Add("sent", {{"title", title}, {"instance", object.Uid()}, {"status", FormatStatus(status)}});
        return static_cast<Uint16>(status);
    };
    const auto file = association ? archive.objects.Load(object) : nullptr;
    if (!file)
        return report(STATUS_STORE_Refused_OutOfResources);
    auto* data = file->getDataset();
    const auto context = FindContext(sopClass, object.transferSyntax);
    T_ASC_PresentationContext accepted;
    if (context == 0 || ASC_findAcceptedPresentationContext(association->params, context, &accepted).bad() ||
        !Transcode(*data, DcmXfer(accepted.acceptedTransferSyntax).getXfer()))
        return report(STATUS_STORE_Refused_SOPClassNotSupported);

    T_DIMSE_C_StoreRQ request{};
    request.MessageID = association->nextMsgID++;
    request.DataSetType = DIMSE_DATASET_PRESENT;
    OFStandard::strlcpy(request.AffectedSOPClassUID, sopClass.c_str(), sizeof request.AffectedSOPClassUID);
    OFStandard::strlcpy(request.AffectedSOPInstanceUID, object.Uid().c_str(), sizeof request.AffectedSOPInstanceUID);
    if (!originator.title.empty()) {
        request.opts = O_STORE_MOVEORIGINATORAETITLE | O_STORE_MOVEORIGINATORID;
        request.MoveOriginatorID = originator.messageId;
        OFStandard::strlcpy(request.MoveOriginatorApplicationEntityTitle, originator.title.c_str(),
                            sizeof request.MoveOriginatorApplicationEntityTitle);
    }
    T_DIMSE_C_StoreRSP answer{};
    DcmDataset* detail = nullptr;
    const auto sent = DIMSE_storeUser(association, context, &request, nullptr, data, nullptr, nullptr,
                                      DIMSE_NONBLOCKING, answerTimeout, &answer, &detail);
    delete detail;
    return report(sent.good() ? answer.DimseStatus : STATUS_STORE_Refused_OutOfResources);
}

} // namespace archive
