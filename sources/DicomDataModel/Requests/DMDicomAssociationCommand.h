#pragma once

#include "DicomDataModel/Network/DMDicomAssociation.h"
#include "DicomDataModel/Network/DicomMessage.h"
#include "DicomDataModel/Requests/DMDicomCommand.h"
#include "LumedraInfrastructure/Errors/DMErrorCode.h"
#include "LumedraInfrastructure/Errors/DMException.h"

#include <dcmtk/dcmnet/dimse.h>

#include <functional>
#include <optional>

// What the commands over the network have in common: a request, the answers to exactly this one, and a new association
// when the archive has gone away.
class DMDicomAssociationCommand : public DMDicomCommand {
public:
    // Throws OBJECT_INVALID when the connection is no association.
    DMDicomAssociationCommand(DMDicomConnection& connection, DicomCommandKind kind);

    void LimitSilence(std::chrono::milliseconds limit) override { longestSilence = limit; }

protected:
    enum class Effect {
        None,
        ChangesArchive // so it must not be repeated once it may have arrived there
    };

    // Runs an exchange, and again on a new association each time the archive was lost. That ends when it is lost too
    // often in a row, cannot be found again, or the connection is cancelled. Throws USER_CANCELLED then. When a change
    // may have been made without an answer, the description of the failure says so.
    void Perform(Effect effect, const std::function<void()>& exchange,
                 const char* unexpectedFailure = "Unexpected Error");

    void Send(T_DIMSE_Message& request, DMDataset* dataset); // with a message ID of its own
    void SendAction(std::uint16_t actionType, const std::string& sopInstanceUid, DMDataset* dataset);

    // The next answer to the last request. Any other message from the peer is a failure, and so is ARCHIVE_TIMEOUT.
    DicomMessage Receive();
    std::optional<DicomMessage> TryToReceive(std::chrono::milliseconds limit); // none when it does not come by then
    // Waits several times, each longer than the one before, and throws ARCHIVE_TIMEOUT after the last.
    DicomMessage ReceivePatiently();
    // Repeats a question while the archive is out of resources, and throws FUNCTION_FAILED when it still is after some
    // seconds.
    DicomMessage AskUntilItHasResources(const std::function<DicomMessage()>& ask);
    std::unique_ptr<DMDataset> ReceiveDataset(const DicomMessage& answer); // null when the answer has none

    template <std::size_t Size>
    static void Fill(char (&field)[Size], const std::string& text) {
        field[text.copy(field, Size - 1)] = '\0';
    }

    DMDicomAssociation& association;
    std::chrono::milliseconds waitTimeout = std::chrono::seconds(20); // for the next answer
    std::chrono::milliseconds waitGrowth = waitTimeout;               // after each wait without one

private:
    bool IsWorthRepeating(Effect effect, const DMErrorCode& failure) const;
    std::string DescribeOutcome(Effect effect) const;

    std::chrono::milliseconds longestSilence = WaitForEver;
    std::uint16_t awaitedCommand = 0;
    std::uint16_t awaitedMessageId = 0;
    bool mayHaveArrived = false; // the last request
    bool isAnswered = false;
};

// The archive was asked for a change, and has not answered.
bool MayHaveBeenDone(const DMException& failure);

// Throws COMMAND_FAILED with its meaning unless it tells of success. A warning does: the archive has done what was
// asked.
void CheckDicomStatus(std::uint16_t status, std::source_location where = std::source_location::current());
