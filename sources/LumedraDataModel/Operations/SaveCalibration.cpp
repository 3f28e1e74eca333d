#include "LumedraDataModel/Operations/SaveCalibration.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/SaveAnnotations.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "StudyDataModel/Annotations/Measurements/DMCalibrationInfo.h"
#include "StudyDataModel/Images/DMImage.h"

void Calibrate(DMImage& image, double pixelSize, DMLumedraDoc& document) {
    const std::string known = image.GetAttributeValue(tag::PixPm).value_or("");
    image.SetCalibration({pixelSize, pixelSize});
    image.CalibrateMeasurements();
    const auto onEnd = [&document, pointer = platform::WeakPointer<DMDicomTreeElement>(&image)](const auto* failure) {
        auto* const calibrated = dynamic_cast<DMImage*>(pointer.Get());
        if (!failure || !calibrated)
            return;
        calibrated->CalibrateMeasurements();
        ShowAnnotationsAnew(*calibrated, document);
        SaveAnnotations(*calibrated, document); // templates of another size are stored with another corner
    };
    document.GetOperations().GetAttributeWriter().Store(
        image, tag::PixPm, image.GetAttributeValue(tag::PixPm).value_or(""),
        *document.GetPACSProfileManager().GetSelectedProfile(), onEnd, known);
}
