#pragma once

#include "DicomDataModel/Network/DMDicomConnection.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

class DMDataset;

// What a command does. Not every type of connection offers all.
enum class DicomCommandKind : int {
    Query = 0,
    GetImage = 1,
    Move = 2,
    SetAttributes = 3,
    SetImageAttributes = 4, // annotations, transformations, calibration
    Delete = 5,
    Store = 6,
    Modify = 9,
    ActionWithParameters = 10,
    QualityControl = 11,
    Echo = 12,
};

// An operation on one connection. Each subclass carries out some of these; the others throw ILLEGAL_CALL.
class DMDicomCommand {
public:
    DMDicomCommand(DMDicomConnection& connection, DicomCommandKind kind) : connection(connection), kind(kind) {}
    virtual ~DMDicomCommand() = default;
    DMDicomCommand(const DMDicomCommand&) = delete;
    DMDicomCommand& operator=(const DMDicomCommand&) = delete;

    // For what nobody would cancel: an archive that is silent for longer counts as one that has no time.
    virtual void LimitSilence(std::chrono::milliseconds) {}

    using Datasets = std::vector<std::unique_ptr<DMDataset>>;

    virtual Datasets Query(DMDataset& request);
    virtual void CMove(DMDataset& identifiers, const std::string& destinationAeTitle);
    virtual void CStore(DMDataset& dataset, bool releaseAfterwards);
    virtual int GetResponseCount() const;
    // The answer's data set, or null when it has none. The request may be null.
    virtual std::unique_ptr<DMDataset> NAction(const std::string& sopInstanceUid, DMDataset* request);
    // Answer the archive's status. The response must be null before.
    virtual std::uint16_t Modify(std::uint16_t actionType, DMDataset* request, std::string& transactionUid,
                                 std::unique_ptr<DMDataset>& response);
    virtual std::uint16_t ModifyProgress(std::uint16_t actionType, const std::string& transactionUid,
                                         std::unique_ptr<DMDataset>& response);

protected:
    DMDicomConnection& connection;
    const DicomCommandKind kind;
};
