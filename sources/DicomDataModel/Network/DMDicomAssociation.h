#pragma once

#include "DicomDataModel/Network/DMDicomConnection.h"

#include <dcmtk/dcmnet/assoc.h>

#include <cstdint>
#include <memory>
#include <source_location>

struct DicomCaller;
struct DicomSocketControl;
struct DMDicomAssociationImplementation;

// A connection over the network, for exactly one service. The workstation opens most of them; archives open those on
// which they send the images of a C-MOVE.
class DMDicomAssociation : public DMDicomConnection {
public:
    DMDicomAssociation(std::string address, DicomService service, std::string aeTitle, DicomConnectionType type,
                       int imageQuality);
    ~DMDicomAssociation() override; // closes it

    // Throws INVALID_PRESENTATION_CONTEXT when the peer does not offer the service, ASSOCIATION_REJECTED when it wants
    // nothing to do with us, ARCHIVE_NOT_FOUND when there is none, ARCHIVE_TIMEOUT when it is busy: then this may be
    // called again, and can be cancelled in between.
    void Connect(const std::string& sopClassUid = {}) override;
    void Cancel() override; // whoever waits for the peer stops waiting at once
    void Close() override;  // politely, but without waiting for the peer's answer
    void Fail() override;   // aborts

    // For a peer that opens the association. Takes over its socket. Nobody ever waits for such a peer.
    void Accept(DicomCaller caller);
    void EndIncoming(bool releaseRequested);
    int GetSocket() const;
    // When there are too many such peers, the one with the least merit has to go.
    void NoteExpectedImage();
    std::pair<bool, Clock::time_point> GetMerit() const { return {bringsImages, GetLastUse()}; }

    // Other SOP classes do when they lead to the same presentation context.
    bool TryReuse(const std::string& address, DicomService service, const std::string& aeTitle,
                  DicomConnectionType type, int imageQuality, const std::string& sopClassUid) override;
    bool IsExpired(Clock::time_point now = Clock::now()) const override; // also when the peer has ended it

    // Every command calls this after each exchange with the toolkit's result. Throws USER_CANCELLED when the connection
    // is cancelled, whatever the result; ARCHIVE_NOT_FOUND when it is worth to reconnect and try again; else
    // COMMAND_FAILED.
    void CheckCondition(const OFCondition& condition, std::source_location where = std::source_location::current());

    // For the commands. All of these need an open association and throw OBJECT_INVALID when there is none.
    T_ASC_Association& GetAssociation() const;
    T_ASC_PresentationContextID GetPresentationContextId() const;
    const std::string& GetAbstractSyntax() const;
    std::uint16_t NextMessageId(); // for the next request; a cancel names the last one

    // To some peers the creators of private attributes are conditions, which nothing there meets. Queries find it out.
    bool TakesPrivateAttributes() const { return takesPrivateAttributes; }
    void SetTakesPrivateAttributes(bool takes) { takesPrivateAttributes = takes; }

    void NoteSuccess() { lossCount = 0; } // of an exchange from its beginning to its end
    // False, at once, when the connection is cancelled. A peer that has called us must have said something whole.
    bool WaitForData(std::chrono::milliseconds limit) const;

private:
    struct Proposal {
        std::string abstractSyntax;
        std::string transferSyntax;
        bool operator==(const Proposal&) const = default;
    };
    static Proposal GetProposal(DicomService service, int imageQuality, const std::string& sopClassUid);

    std::string GetPeer() const; // for messages
    bool Open();
    void TellPeerOfCancel();
    DMDicomAssociationImplementation& GetImplementation() const;

    const std::shared_ptr<DicomSocketControl> control;
    std::unique_ptr<DMDicomAssociationImplementation> implementation; // null while there is no association
    Proposal proposal;
    Clock::time_point opened;
    int lossCount = 0; // since the last success
    std::atomic<bool> bringsImages = false;
    bool takesPrivateAttributes = true;
};
