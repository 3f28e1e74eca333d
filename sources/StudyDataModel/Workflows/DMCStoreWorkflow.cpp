#include "StudyDataModel/Workflows/DMCStoreWorkflow.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/Workflows/ImageIdentifiers.h"

#include <dcmtk/dcmdata/dcdatset.h>

DMCStoreWorkflow::DMCStoreWorkflow(DMQueryProfile profile, const DMDicomTreeElement& element)
    : DMPACSWorkflow(std::move(profile)), source(ToImage(element, "CStoreWorkflow").ShareDataset()) {}

// The user-interface thread goes on working with the image.
std::unique_ptr<DMDataset> DMCStoreWorkflow::CopyDataset() const {
    if (!source)
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Data set is invalid.\n");
    std::unique_ptr<DMDataset> copy;
    DoInTree([&] {
        copy = std::make_unique<DMDataset>(std::make_unique<DcmDataset>(*source->GetDcmDataset()));
        return true;
    });
    return copy;
}

void DMCStoreWorkflow::DoWork(DMDicomMessenger& messenger) {
    const auto dataset = CopyDataset();
    std::string sopClassUid;
    dataset->FindString(tag::SOPClassUID, sopClassUid);
    Connect(DicomCommandKind::Store, sopClassUid);
    facade.CStore(*dataset, dynamic_cast<DMMessengerCStore&>(messenger).releaseAfterwards);
    if (facade.GetResponseCount() == 0)
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "Failed To Copy File");
}
