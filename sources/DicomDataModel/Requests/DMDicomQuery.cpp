#include "DicomDataModel/Requests/DMDicomQuery.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "DicomDataModel/Network/DMDicomNetwork.h"
#include "DicomDataModel/Network/DicomErrors.h"
#include "DicomDataModel/Requests/LimitedAnswers.h"

#include <dcmtk/dcmdata/dcdatset.h>

namespace {

// Other than the creators of private attributes and the limit for the number of answers
bool IsPrivateKey(std::uint32_t tag) {
    return (tag >> 16) % 2 == 1 && (tag & 0xFFFF) >= 0x1000 && tag != tag::MaximumNumberOfMatches;
}

bool HasPrivateCondition(const DMDataset& request) {
    std::uint32_t tag = 0;
    for (std::size_t index = 0; request.GetTagAt(index, tag) == DMBasicErrorCode::SUCCESS; ++index)
        if (IsPrivateKey(tag) && request.FindValue(tag) != "")
            return true;
    return false;
}

// Some archives refuse to look for images when the question does not name the levels above them.
void AddKeysAboveImages(DMDataset& request) {
    if (request.FindValue(tag::QueryRetrieveLevel) != "IMAGE")
        return;
    for (const auto tag : {tag::StudyInstanceUID, tag::SeriesInstanceUID})
        if (!request.FindValue(tag))
            request.SetValue(tag, "");
}

} // namespace

DMDicomCommand::Datasets DMDicomQuery::Query(DMDataset& request) {
    AddKeysAboveImages(request);
    request.PutPrivateCreators();
    Datasets answers;
    try {
        const auto search = [&] { answers = Search(request); };
        Perform(Effect::None, search, "Unexpected Dicom Error. Retry!");
    } catch (const DMException& exception) {
        if (exception.GetErrorCode() != DMDicomErrorCode::COMMAND_FAILED || IsOutOfResources(lastStatus))
            throw;
        throw DMException(DMDicomErrorCode::COMMAND_FAILED,
                          "Archive aborted connection.\nRefresh or check your rights to query the archive!\n"
                          "It has to know this workstation as \"" +
                              GetLocalAeTitle() + "\".\n" + exception.GetDescription());
    }
    if (isLimited)
        throw LimitedAnswers(std::move(answers));
    return answers;
}

// To some archives the creators of private attributes are conditions, which nothing there meets. Only what is found
// without them and still not found with them proves it: a study may have arrived between two searches.
DMDicomCommand::Datasets DMDicomQuery::Search(DMDataset& request) {
    isLimited = false;
    DMDataset plainRequest(std::make_unique<DcmDataset>(*request.GetDcmDataset()));
    if (!plainRequest.RemovePrivateTags() || HasPrivateCondition(request))
        return Find(request);
    if (!association.TakesPrivateAttributes())
        return Find(plainRequest);
    request.PutAllPrivateCreators(); // images may have brought one of them into such an archive
    auto answers = Find(request);
    if (!answers.empty())
        return answers;
    auto plainAnswers = Find(plainRequest);
    if (plainAnswers.empty())
        return answers;
    answers = Find(request);
    if (!answers.empty())
        return answers;
    association.SetTakesPrivateAttributes(false);
    return plainAnswers;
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
            lastStatus = answer.status;
            if (lastStatus == STATUS_FIND_Cancel_MatchingTerminatedDueToCancelRequest && !association.IsCancelled())
                isLimited = true;
            else
                CheckDicomStatus(lastStatus);
            return answers;
        }
        if (dataset)
            answers.push_back(std::move(dataset));
    }
}
