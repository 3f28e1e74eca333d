#include "DicomDataModel/Requests/DMDicomCStore.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DMDicomConnectionPool.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "LumedraInfrastructure/Errors/DMException.h"

#include <dcmtk/dcmdata/dcdatset.h>

DMDicomCStore::DMDicomCStore(DMDicomConnection& connection, DicomCommandKind kind)
    : DMDicomAssociationCommand(connection, kind) {
    waitTimeout = std::chrono::seconds(60); // once it has the data set
}

void DMDicomCStore::CStore(DMDataset& dataset, bool releaseAfterwards) {
    Perform(Effect::ChangesArchive, [&] { Store(dataset); });
    ++responseCount;
    if (releaseAfterwards)
        DMDicomConnectionPool::Instance().ReleaseConnection(association);
}

void DMDicomCStore::Store(DMDataset& dataset) {
    if (!dataset.GetDcmDataset()->canWriteXfer(EXS_LittleEndianImplicit, EXS_Unknown))
        throw DMException(DMDicomErrorCode::COMMAND_FAILED, "Compressed images cannot be sent");
    std::string sopClassUid, sopInstanceUid;
    dataset.FindString(tag::SOPClassUID, sopClassUid);
    dataset.FindString(tag::SOPInstanceUID, sopInstanceUid);

    T_DIMSE_Message request{DIMSE_C_STORE_RQ};
    T_DIMSE_C_StoreRQ& store = request.msg.CStoreRQ;
    Fill(store.AffectedSOPClassUID, sopClassUid);
    Fill(store.AffectedSOPInstanceUID, sopInstanceUid);
    store.Priority = DIMSE_PRIORITY_MEDIUM;
    store.DataSetType = DIMSE_DATASET_PRESENT;
    Send(request, &dataset);
    const auto answer = TryToReceive(waitTimeout);
    if (!answer)
        throw DMException(DMDicomErrorCode::ARCHIVE_TIMEOUT, "The data set could not be stored.");
    CheckDicomStatus(answer->status);
}
