#include "LumedraDataModel/Operations/SaveCalibration.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/AttributeWriter.h"
#include "LumedraDataModel/Operations/OtherCalibrations.h"
#include "LumedraDataModel/Operations/SaveAnnotations.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Annotations/Measurements/DMCalibrationInfo.h"
#include "StudyDataModel/Images/DMImage.h"

namespace {

void SaveCalibration(DMImage& image, const std::string& former, DMLumedraDoc& document) {
    const auto followArchive = [&document,
                                pointer = platform::WeakPointer<DMDicomTreeElement>(&image)](const auto* failure) {
        auto* const image = dynamic_cast<DMImage*>(pointer.Get());
        if (!failure || !image)
            return;
        image->CalibrateMeasurements();
        ShowAnnotationsAnew(*image, document);
        SaveAnnotations(*image, document); // templates of another size are stored with another corner
    };
    document.GetOperations().GetAttributeWriter().Store(
        image, tag::PixPm, image.GetAttributeValue(tag::PixPm).value_or(""),
        *document.GetPACSProfileManager().GetSelectedProfile(), followArchive, former);
}

} // namespace

bool Calibrate(DMImage& image, double pixelSize, DMLumedraDoc& document) {
    if (!HaveLatestAnnotations(image, document))
        return false;
    const std::string former = image.GetAttributeValue(tag::PixPm).value_or("");
    image.SetCalibration({pixelSize, pixelSize});
    image.CalibrateMeasurements();
    SaveCalibration(image, former, document);
    return true;
}
