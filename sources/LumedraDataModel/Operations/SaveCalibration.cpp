#include "LumedraDataModel/Operations/SaveCalibration.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/AttributeWriter.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Images/DMImage.h"

void SaveCalibration(DMImage& image, const std::string& former, DMLumedraDoc& document) {
    const auto followArchive = [&document,
                                pointer = platform::WeakPointer<DMDicomTreeElement>(&image)](const auto* failure) {
        auto* const image = dynamic_cast<DMImage*>(pointer.Get());
        if (!failure || !image)
            return;
        image->CalibrateMeasurements();
        DMOverlayHint hint(*image->GetAnnotationsOverlay());
        document.UpdateAllViews(nullptr, hint::AnnotationsChanged, &hint);
    };
    document.GetOperations().GetAttributeWriter().Store(
        image, tag::PixPm, image.GetAttributeValue(tag::PixPm).value_or(""),
        *document.GetPACSProfileManager().GetSelectedProfile(), followArchive, former);
}
