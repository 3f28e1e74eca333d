#include "DicomDataModel/Network/DMDicomAssociation.h"

#include "DicomDataModel/DataSets/UidRoot.h"
#include "DicomDataModel/Network/DMDicomAssociationImplementation.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "DicomDataModel/Network/DMDicomNetwork.h"
#include "DicomDataModel/Network/DicomErrors.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"

#include <dcmtk/dcmnet/dimse.h>

#include <poll.h>

namespace {

struct ServiceClass {
    DicomService service;
    std::string abstractSyntax;
};

// Services without a line cannot be requested from a peer.
const ServiceClass serviceClasses[] = {
    {DicomService::PrivateQuery, UidRoot + std::string(".10001.2000.5")},
    {DicomService::Query, UID_FINDStudyRootQueryRetrieveInformationModel},
    {DicomService::GetImage, UidRoot + std::string(".10001.2000.16")},
    {DicomService::Action, UidRoot + std::string(".10001.2000.11")},
    {DicomService::StoreKeyObject, UID_KeyObjectSelectionDocumentStorage},
    {DicomService::Move, UID_MOVEPatientRootQueryRetrieveInformationModel},
    {DicomService::WorklistQuery, UID_FINDModalityWorklistInformationModel},
    {DicomService::SetImageAttributes, UidRoot + std::string(".10001.2000.7")},
    {DicomService::Store, ""}, // the class of the data set
    {DicomService::Modify, UidRoot + std::string(".10001.2000.8")},
    {DicomService::ActionWithParameters, UidRoot + std::string(".10001.2000.13")},
    {DicomService::Echo, UID_VerificationSOPClass},
};

const std::string incomingClass = UidRoot + std::string(".10001.2000.1");

// Nobody offers this one. Some archives accept whatever is proposed, so that they can keep objects of any maker, and
// never answer what they don't know. Who accepts this class has none of the private services either.
const std::string unknownClass = "2.25.246122475081374063797251323053188192020";

std::vector<std::string> GetClassesToPropose(const std::string& abstractSyntax) {
    if (abstractSyntax.starts_with(UidRoot))
        return {abstractSyntax, unknownClass};
    return {abstractSyntax};
}

constexpr int maximalLosses = 5; // so many in a row are no accident

// A load may last for minutes. When the archive is busy, other workstations get their turn in between.
constexpr std::chrono::seconds longestTurn(5);

// An archive refuses for the moment when it has as many associations as it can serve.
bool IsTransient(const AssociationPointer& rejected) {
    T_ASC_RejectParameters reason{};
    return rejected != nullptr && ASC_getRejectParameters(rejected->params, &reason).good() &&
           reason.result == ASC_RESULT_REJECTEDTRANSIENT;
}

void RejectAssociation(T_ASC_Association& association, T_ASC_RejectParametersReason reason) {
    const T_ASC_RejectParameters parameters{ASC_RESULT_REJECTEDPERMANENT, ASC_SOURCE_SERVICEUSER, reason};
    ASC_rejectAssociation(&association, &parameters);
}

void AcceptClasses(T_ASC_Association& association, std::vector<const char*> classes, const char* failure) {
    const char* transferSyntaxes[] = {UID_LittleEndianImplicitTransferSyntax};
    ThrowDicomConditionError(ASC_acceptContextsWithPreferredTransferSyntaxes(association.params, classes.data(),
                                                                             static_cast<int>(classes.size()),
                                                                             transferSyntaxes, 1),
                             failure);
}

// What nobody knows but its maker, such as a scanner's private data. It comes only when it was asked for.
std::vector<std::string> FindClassesOfMakers(T_ASC_Association& association) {
    std::vector<std::string> classes;
    for (int index = 0; index < ASC_countPresentationContexts(association.params); ++index) {
        T_ASC_PresentationContext proposed;
        if (ASC_getPresentationContext(association.params, index, &proposed).bad())
            continue;
        const std::string name = proposed.abstractSyntax;
        if (!dcmFindNameOfUID(name.c_str()) && !name.starts_with(UidRoot))
            classes.push_back(name);
    }
    return classes;
}

// Once, not for each image that comes.
void WarnOfForeignTitle(const std::string& title) {
    static std::mutex lock;
    static std::string lastTitle;
    const std::lock_guard guard(lock);
    if (std::exchange(lastTitle, title) != title)
        LogTrace(LogLevel::Warn, "A peer calls the workstation by the AE title " + title);
}

// Archives write our title as they like, and nothing depends on it: only images that were asked for are taken.
void AnswerToCalledTitle(T_ASC_Association& association) {
    char calledTitle[DUL_LEN_TITLE + 1] = "";
    ASC_getAPTitles(association.params, nullptr, 0, calledTitle, sizeof calledTitle, nullptr, 0);
    if (GetLocalAeTitle().substr(0, 16) != calledTitle)
        WarnOfForeignTitle(calledTitle);
    ASC_setAPTitles(association.params, nullptr, nullptr, calledTitle);
}

void CheckApplicationContext(T_ASC_Association& association) {
    char name[DICOM_UI_LENGTH + 1] = "";
    if (ASC_getApplicationContextName(association.params, name, sizeof name).good() &&
        std::string_view(name) == UID_StandardApplicationContext)
        return;
    RejectAssociation(association, ASC_REASON_SU_APPCONTEXTNAMENOTSUPPORTED);
    throw DMException(DMDicomErrorCode::COMMAND_FAILED,
                      std::string("Association Rejected: bad appliciation context name: ") + name);
}

} // namespace

DMDicomAssociation::DMDicomAssociation(std::string address, DicomService service, std::string aeTitle,
                                       DicomConnectionType type, int imageQuality)
    : DMDicomConnection(std::move(address), service, std::move(aeTitle), type, imageQuality),
      control(std::make_shared<DicomSocketControl>()) {}

DMDicomAssociation::~DMDicomAssociation() {
    Close();
}

DMDicomAssociation::Proposal DMDicomAssociation::GetProposal(DicomService service, int imageQuality,
                                                             const std::string& sopClassUid) {
    const auto* found = std::ranges::find(serviceClasses, service, &ServiceClass::service);
    if (found == std::end(serviceClasses))
        throw DMException(DMDicomErrorCode::ILLEGAL_CALL, "Wrong Operation");
    const bool compressed =
        service == DicomService::GetImage && imageQuality != 0 && sopClassUid != UID_BasicTextSRStorage;
    return {service == DicomService::Store ? sopClassUid : found->abstractSyntax,
            compressed ? UID_JPEG2000LosslessOnlyTransferSyntax : UID_LittleEndianImplicitTransferSyntax};
}

void DMDicomAssociation::Connect(const std::string& sopClassUid) {
    if (proposal.abstractSyntax.empty() || !sopClassUid.empty()) // else it is opened anew for the same class
        proposal = GetProposal(GetServiceCode(), GetImageQuality(), sopClassUid);
    Close();
    control->interrupted = false;
    if (!BeginUse())
        throw DMException(DMDicomErrorCode::USER_CANCELLED, "");
    bool isOpen = false;
    try {
        isOpen = Open();
    } catch (...) {
        implementation.reset();
        ChangeState(State::InUse, State::Closed);
        if (IsCancelled())
            throw DMException(DMDicomErrorCode::USER_CANCELLED, "");
        throw;
    }
    if (!isOpen)
        throw DMException(DMDicomErrorCode::ARCHIVE_TIMEOUT, GetPeer() + " is busy. Try again later.");
}

std::string DMDicomAssociation::GetPeer() const {
    return "AET[" + GetAeTitle() + "] at (" + GetAddress() + ")";
}

// False when the peer has no room for another association at the moment.
bool DMDicomAssociation::Open() {
    const std::string refusal = GetPeer() + " does not accept this operation.";
    AssociationPointer association;
    const OFCondition condition =
        RequestAssociation({GetAddress(), GetAeTitle(), GetLocalAeTitle(), GetClassesToPropose(proposal.abstractSyntax),
                            proposal.transferSyntax},
                           control, association);
    if (condition == DUL_ASSOCIATIONREJECTED && IsTransient(association))
        return false;
    if (condition == DUL_ASSOCIATIONREJECTED)
        throw DMException(DMDicomErrorCode::ASSOCIATION_REJECTED,
                          refusal + "\nEnter this workstation there as \"" + GetLocalAeTitle() +
                              "\", and check here whether the title of the archive is right.");
    if (condition.bad())
        throw DMException(DMDicomErrorCode::ARCHIVE_NOT_FOUND,
                          "Unable to find " + GetPeer() + "\nCheck whether it runs there, at this address and port.");

    const bool acceptsAnything = ASC_findAcceptedPresentationContextID(association.get(), unknownClass.c_str()) != 0;
    const auto id = ASC_findAcceptedPresentationContextID(association.get(), proposal.abstractSyntax.c_str());
    implementation = std::make_unique<DMDicomAssociationImplementation>(
        DMDicomAssociationImplementation{std::move(association), proposal.abstractSyntax, id});
    if (id == 0 || acceptsAnything) {
        Close();
        throw DMException(DMDicomErrorCode::INVALID_PRESENTATION_CONTEXT, refusal);
    }
    Touch();
    opened = Clock::now();
    return true;
}

void DMDicomAssociation::Cancel() {
    if (ChangeState(State::InUse, State::Cancelled) || ChangeState(State::Created, State::Cancelled))
        control->interrupted = true;
}

void DMDicomAssociation::Close() {
    if (implementation == nullptr)
        return;
    control->interrupted = true;
    if (!implementation->acceptingSide)
        ASC_releaseAssociation(implementation->association.get());
    implementation.reset();
}

void DMDicomAssociation::Fail() {
    if (implementation != nullptr) {
        control->interrupted = true;
        ASC_abortAssociation(implementation->association.get());
        implementation.reset();
    }
    ChangeState(State::InUse, State::Closed);
}

void DMDicomAssociation::Accept(DicomCaller caller) {
    control->interrupted = true; // for good: what the toolkit reads has come before
    AssociationPointer association;
    ThrowDicomConditionError(ReceiveAssociation(std::move(caller), control, association),
                             "CSTORE Server: receive association fails");
    AcceptClasses(*association,
                  {UID_VerificationSOPClass, incomingClass.c_str(), UID_KeyObjectSelectionDocumentStorage},
                  "CSTORE Server fails: abstract syntax not supported");
    AcceptClasses(*association,
                  {dcmAllStorageSOPClassUIDs, dcmAllStorageSOPClassUIDs + numberOfDcmAllStorageSOPClassUIDs},
                  "CSTORE Server: accept STORE xfer syntax fails");
    const auto classesOfMakers = FindClassesOfMakers(*association);
    std::vector<const char*> names(classesOfMakers.size());
    std::ranges::transform(classesOfMakers, names.begin(), &std::string::c_str);
    AcceptClasses(*association, names, "CSTORE Server: accept STORE xfer syntax fails");
    AnswerToCalledTitle(*association);
    CheckApplicationContext(*association);
    ThrowDicomConditionError(ASC_acknowledgeAssociation(association.get()), "error acknowledging association");
    LogTrace(LogLevel::Debug,
             "Association Acknowledged (Max Send PDV: " + std::to_string(association->sendPDVLength) + ")");
    if (ASC_countAcceptedPresentationContexts(association->params) == 0)
        LogFaultOfCaller("Association Acknowledged but no valid presentation contexts");

    implementation = std::make_unique<DMDicomAssociationImplementation>(
        DMDicomAssociationImplementation{std::move(association), incomingClass, 0, 0, true});
    state = State::InUse;
}

void DMDicomAssociation::EndIncoming(bool releaseRequested) {
    if (releaseRequested && implementation != nullptr) {
        ASC_acknowledgeRelease(implementation->association.get());
        implementation.reset();
    }
    Fail();
    state = State::Closed;
}

void DMDicomAssociation::NoteExpectedImage() {
    bringsImages = true;
    Touch();
}

int DMDicomAssociation::GetSocket() const {
    return control->socket;
}

bool DMDicomAssociation::TryReuse(const std::string& address, DicomService service, const std::string& aeTitle,
                                  DicomConnectionType type, int imageQuality, const std::string& sopClassUid) {
    if (GetState() != State::Idle || service != GetServiceCode() || address != GetAddress() ||
        aeTitle != GetAeTitle() || type != GetConnectionType() || imageQuality != GetImageQuality() ||
        GetProposal(service, imageQuality, sopClassUid) != proposal || IsExpired())
        return false;
    Touch();
    return ChangeState(State::Idle, State::InUse);
}

bool DMDicomAssociation::IsExpired(Clock::time_point now) const {
    if (DMDicomConnection::IsExpired(now))
        return true;
    const bool isTurnOver = GetServiceCode() == DicomService::Move && now - opened > longestTurn;
    return GetState() == State::Idle && (isTurnOver || control->HasUnreadData()); // which can only tell of the end
}

void DMDicomAssociation::CheckCondition(const OFCondition& condition, std::source_location where) {
    if (IsCancelled()) {
        TellPeerOfCancel();
        throw DMException(DMDicomErrorCode::USER_CANCELLED, "", where);
    }
    if (condition.good())
        return;
    const bool isLost = condition == DIMSE_SENDFAILED || condition == DUL_PEERABORTEDASSOCIATION;
    const bool worthAnotherTry = isLost && ++lossCount < maximalLosses;
    LogTrace(LogLevel::Warn, "DICOM condition " + std::to_string(condition.module()) + "," +
                                 std::to_string(condition.code()) + ": " + condition.text() + "\n");
    throw DMException(worthAnotherTry ? DMDicomErrorCode::ARCHIVE_NOT_FOUND : DMDicomErrorCode::COMMAND_FAILED,
                      isLost ? "The connection to " + GetPeer() + " was lost."
                             : "The exchange with " + GetPeer() + " has failed. Its log may tell why.",
                      where);
}

// An archive may go on searching for long. The association is aborted after this; but some look only for a cancel.
void DMDicomAssociation::TellPeerOfCancel() {
    const bool isQuery = GetServiceCode() == DicomService::PrivateQuery || GetServiceCode() == DicomService::Query;
    if (isQuery && implementation != nullptr && implementation->messageId != 0)
        DIMSE_sendCancelRequest(implementation->association.get(), implementation->presentationContextId,
                                implementation->messageId);
    Fail();
}

DMDicomAssociationImplementation& DMDicomAssociation::GetImplementation() const {
    if (implementation == nullptr)
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "The assoc. implementation is not correct");
    return *implementation;
}

T_ASC_Association& DMDicomAssociation::GetAssociation() const {
    return *GetImplementation().association;
}

T_ASC_PresentationContextID DMDicomAssociation::GetPresentationContextId() const {
    return GetImplementation().presentationContextId;
}

const std::string& DMDicomAssociation::GetAbstractSyntax() const {
    return GetImplementation().abstractSyntax;
}

std::uint16_t DMDicomAssociation::NextMessageId() {
    return GetImplementation().messageId = GetAssociation().nextMsgID++;
}

bool DMDicomAssociation::WaitForData(std::chrono::milliseconds limit) const {
    return GetServiceCode() == DicomService::Incoming ? control->WaitForPdu(limit) : control->WaitFor(POLLIN, limit);
}
