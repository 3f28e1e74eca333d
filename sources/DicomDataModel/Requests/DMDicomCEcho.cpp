#include "DicomDataModel/Requests/DMDicomCEcho.h"

void DMDicomCEcho::Echo() {
    LimitSilence(std::chrono::seconds(30));
    Perform(Effect::None, [this] {
        T_DIMSE_Message request{DIMSE_C_ECHO_RQ};
        Fill(request.msg.CEchoRQ.AffectedSOPClassUID, association.GetAbstractSyntax());
        request.msg.CEchoRQ.DataSetType = DIMSE_DATASET_NULL;
        Send(request, nullptr);
        CheckDicomStatus(Receive().status);
    });
    ++responseCount;
}
