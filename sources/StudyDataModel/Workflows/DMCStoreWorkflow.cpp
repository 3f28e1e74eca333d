#include "StudyDataModel/Workflows/DMCStoreWorkflow.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/Workflows/ImageIdentifiers.h"

#include <dcmtk/dcmdata/dcdatset.h>

void DMCStoreWorkflow::ReadElement(const DMDicomTreeElement& element) {
    const DMDataset* source = ToImage(element, "CMoveWorkflow").GetDataset();
    if (!source)
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Data set is invalid.\n");
    dataset = std::make_unique<DMDataset>(std::make_unique<DcmDataset>(*source->GetDcmDataset()));
}

void DMCStoreWorkflow::DoWork(DMDicomMessenger& messenger) {
    std::string sopClassUid;
    dataset->FindString(tag::SOPClassUID, sopClassUid);
    Connect(DicomCommandKind::Store, sopClassUid);
    facade.CStore(*dataset, dynamic_cast<DMMessengerCStore&>(messenger).releaseAfterwards);
    if (facade.GetResponseCount() == 0)
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "Failed To Copy File");
}
