#include "DicomDataModel/DMDicomQuery.h"

#include "DicomDataModel/DMDataset.h"
#include "DicomDataModel/DMDicomErrorCode.h"
#include "DicomDataModel/DMDicomNetwork.h"
#include "LumedraInfrastructure/DMException.h"

DMDicomCommand::Datasets DMDicomQuery::Query(DMDataset& request) {
    request.PutPrivateCreators();
    Datasets answers;
    try {
        const auto find = [&] {
            if (!association.TakesPrivateAttributes())
                request.RemovePrivateTags();
            answers = Find(request);
            if (answers.empty() && request.RemovePrivateTags()) {
                answers = Find(request);
                association.SetTakesPrivateAttributes(answers.empty());
            }
        };
        Perform(Effect::None, find, "Unexpected Dicom Error. Retry!");
    } catch (const DMException& exception) {
        if (exception.GetErrorCode() != DMDicomErrorCode::COMMAND_FAILED)
            throw;
        throw DMException(DMDicomErrorCode::COMMAND_FAILED,
                          "Archive aborted connection.\nRefresh or check your rights to query the archive!\n"
                          "It has to know this workstation as \"" +
                              GetLocalAeTitle() + "\".\n" + exception.GetDescription());
    }
    return answers;
}

DMDicomCommand::Datasets DMDicomQuery::Find(DMDataset& request) {
    T_DIMSE_Message message{DIMSE_C_FIND_RQ};
    T_DIMSE_C_FindRQ& find = message.msg.CFindRQ;
    Fill(find.AffectedSOPClassUID, association.GetAbstractSyntax());
    find.Priority = DIMSE_PRIORITY_LOW;
    find.DataSetType = DIMSE_DATASET_PRESENT;
    Send(message, &request);

    Datasets answers;
    for (;;) {
        const DicomMessage answer = Receive();
        auto dataset = ReceiveDataset(answer);
        if (!DICOM_PENDING_STATUS(answer.status)) {
            CheckDicomStatus(answer.status);
            return answers;
        }
        if (dataset)
            answers.push_back(std::move(dataset));
    }
}
