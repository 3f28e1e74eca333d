#pragma once

#include "DicomDataModel/Requests/DMDicomCommand.h"

#include <optional>
#include <stop_token>

// A connection from the pool and a command on it, for one step of a workflow. The connection goes back to the pool with
// the facade. Whatever goes wrong after a cancel is told as USER_CANCELLED.
class DMDicomCommandFacade {
public:
    DMDicomCommandFacade();
    virtual ~DMDicomCommandFacade();
    DMDicomCommandFacade(const DMDicomCommandFacade&) = delete;
    DMDicomCommandFacade& operator=(const DMDicomCommandFacade&) = delete;

    void SetStopToken(std::stop_token token) { stop = std::move(token); } // before it connects: a stop is a cancel

    // Opens the connection and creates the command; the SOP class is only needed to store and to get images.
    DMDicomCommand& Connect(const std::string& address, DicomConnectionType type, DicomCommandKind kind,
                            const std::string& aeTitle, int imageQuality, const std::string& sopClassUid = {});
    void OpenConnection(const std::string& address, DicomConnectionType type, DicomCommandKind kind,
                        const std::string& aeTitle, int imageQuality, const std::string& sopClassUid = {});
    DMDicomCommand& CreateCommand(DicomCommandKind kind);

    // As the command's.
    void LimitSilence(std::chrono::milliseconds limit) { GetCommand().LimitSilence(limit); }
    DMDicomCommand::Datasets Query(DMDataset& request);
    void CMove(DMDataset& identifiers, const std::string& destinationAeTitle);
    void CStore(DMDataset& dataset, bool releaseAfterwards);
    int GetResponseCount() const;
    std::unique_ptr<DMDataset> NAction(const std::string& sopInstanceUid, DMDataset* request = nullptr);
    std::uint16_t Modify(std::uint16_t actionType, DMDataset* request, std::string& transactionUid,
                         std::unique_ptr<DMDataset>& response);
    std::uint16_t ModifyProgress(std::uint16_t actionType, const std::string& transactionUid,
                                 std::unique_ptr<DMDataset>& response);

private:
    void GiveBack(); // the connection, to the pool
    template <class Operation>
    auto Run(Operation operation);
    DMDicomCommand& GetCommand() const;

    struct Canceller {
        void operator()() const { connection->Cancel(); }
        const std::shared_ptr<DMDicomConnection> connection;
    };

    std::stop_token stop;
    std::shared_ptr<DMDicomConnection> connection;
    std::optional<std::stop_callback<Canceller>> canceller; // of the connection
    std::unique_ptr<DMDicomCommand> command;
};
