#pragma once

#include "DicomDataModel/Network/DicomSocket.h"
#include "DicomDataModel/Storage/DicomListener.h"

#include <dcmtk/dcmnet/assoc.h>

#include <memory>
#include <string>

struct AssociationDeleter {
    void operator()(T_ASC_Association* association) const { ASC_destroyAssociation(&association); }
};
// Closes the socket when it goes, without a word to the peer.
using AssociationPointer = std::unique_ptr<T_ASC_Association, AssociationDeleter>;

struct AssociationRequest {
    std::string address; // host:port
    std::string calledAeTitle;
    std::string callingAeTitle;
    std::vector<std::string> abstractSyntaxes;
    std::string transferSyntax;
};

// Opens an association. When the control is interrupted, gives up at once with a bad condition.
OFCondition RequestAssociation(const AssociationRequest& request, const std::shared_ptr<DicomSocketControl>& control,
                               AssociationPointer& association);

// For a peer that has asked for an association. Takes its socket over in any case.
OFCondition ReceiveAssociation(DicomCaller caller, const std::shared_ptr<DicomSocketControl>& control,
                               AssociationPointer& association);
