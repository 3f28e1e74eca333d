#include "DicomDataModel/DMDataset.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/DMLumedraWorkflow.h"

// Archive operations that need what the user has configured.

void DMLumedraDoc::StoreDatasetToArchive(DMDataset& dataset, const DMArchiveLocation* location) {
    if (!location)
        location = profileManager.GetSelectedProfile()->GetArchiveLocation();
    if (!location)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Invalid pointer to the archive location.\n");
    std::string sopClassUid;
    dataset.GetValueString(tag::SOPClassUID, sopClassUid);
    DMLumedraWorkflow::StoreDataset(dataset, *location, sopClassUid, false);
}

void DMLumedraDoc::MarkDiagnosed(DMDicomTreeElement& element) {
    DMPACSProfile profile = *profileManager.GetDefaultProfile();
    if (!profile.GetArchiveLocation())
        profile.SetArchiveLocation(archiveLocations.GetWorkingArchiveLocation());
    GetAttributeWriter().Store(element, tag::Diagnosed, "Y", profile);
}
