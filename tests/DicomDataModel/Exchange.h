#pragma once

#include "DicomDataModel/Network/DicomMessage.h"

#include <dcmtk/dcmdata/dctk.h>
#include <dcmtk/dcmnet/dimse.h>

#include <gtest/gtest.h>

// The simplest exchanges on an association, made as commands make them.
namespace test {

inline void Send(DMDicomAssociation& association, T_DIMSE_Message& request, DcmDataset* dataset = nullptr) {
    association.CheckCondition(DIMSE_sendMessageUsingMemoryData(&association.GetAssociation(),
                                                                association.GetPresentationContextId(), &request,
                                                                nullptr, dataset, nullptr, nullptr));
}

// Answers the status.
inline int ReceiveResponse(DMDicomAssociation& association, T_DIMSE_Command command, int messageId) {
    DicomMessage response;
    association.CheckCondition(ReceiveMessage(association, std::chrono::seconds(20), response));
    EXPECT_EQ(response.command, command);
    EXPECT_EQ(response.messageId, messageId);
    association.NoteSuccess();
    return response.status;
}

inline int Echo(DMDicomAssociation& association) {
    T_DIMSE_Message request{};
    request.CommandField = DIMSE_C_ECHO_RQ;
    request.msg.CEchoRQ.MessageID = association.NextMessageId();
    request.msg.CEchoRQ.DataSetType = DIMSE_DATASET_NULL;
    OFStandard::strlcpy(request.msg.CEchoRQ.AffectedSOPClassUID, UID_VerificationSOPClass, DIC_UI_LEN);
    Send(association, request);
    return ReceiveResponse(association, DIMSE_C_ECHO_RSP, request.msg.CEchoRQ.MessageID);
}

// A query that finds nothing.
inline int Find(DMDicomAssociation& association) {
    T_DIMSE_Message request{};
    request.CommandField = DIMSE_C_FIND_RQ;
    request.msg.CFindRQ.MessageID = association.NextMessageId();
    request.msg.CFindRQ.DataSetType = DIMSE_DATASET_PRESENT;
    OFStandard::strlcpy(request.msg.CFindRQ.AffectedSOPClassUID, association.GetAbstractSyntax().c_str(), DIC_UI_LEN);
    DcmDataset identifiers;
    identifiers.putAndInsertString(DCM_QueryRetrieveLevel, "STUDY");
    Send(association, request, &identifiers);
    return ReceiveResponse(association, DIMSE_C_FIND_RSP, request.msg.CFindRQ.MessageID);
}

} // namespace test
