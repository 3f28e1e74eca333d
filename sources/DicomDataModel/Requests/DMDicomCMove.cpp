#include "DicomDataModel/Requests/DMDicomCMove.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "LumedraInfrastructure/Errors/DMException.h"

void DMDicomCMove::CMove(DMDataset& identifiers, const std::string& destinationAeTitle) {
    Perform(Effect::None, [&] {
        const DicomMessage answer = AskUntilItHasResources([&] { return Move(identifiers, destinationAeTitle); });
        CheckDicomStatus(answer.status);
        if (answer.failedSuboperations > 0 || (answer.status != 0 && answer.warningSuboperations == 0))
            throw DMException(DMDicomErrorCode::COMMAND_FAILED,
                              "Not all images could be sent to " + destinationAeTitle);
    });
}

DicomMessage DMDicomCMove::Move(DMDataset& identifiers, const std::string& destinationAeTitle) {
    T_DIMSE_Message request{DIMSE_C_MOVE_RQ};
    T_DIMSE_C_MoveRQ& move = request.msg.CMoveRQ;
    Fill(move.AffectedSOPClassUID, association.GetAbstractSyntax());
    Fill(move.MoveDestination, destinationAeTitle);
    move.Priority = DIMSE_PRIORITY_LOW;
    move.DataSetType = DIMSE_DATASET_PRESENT;
    Send(request, &identifiers);

    DicomMessage answer;
    responseCount = 0;
    do {
        answer = Receive();
        ReceiveDataset(answer); // the images that could not be sent
        // Some archives leave the numbers out of the last answer.
        responseCount = std::max(responseCount, answer.completedSuboperations + answer.warningSuboperations);
    } while (DICOM_PENDING_STATUS(answer.status));
    return answer;
}
