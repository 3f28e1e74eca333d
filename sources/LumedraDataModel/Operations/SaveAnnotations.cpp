#include "LumedraDataModel/Operations/SaveAnnotations.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/AttributeWriter.h"
#include "LumedraDataModel/Operations/OtherCalibrations.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "StudyDataModel/Annotations/AnnotationsMerge.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Images/DMImage.h"

void SaveAnnotations(DMImage& image, DMLumedraDoc& document) {
    const auto overlay = image.GetAnnotationsOverlay();
    std::string stored;
    image.GetInstanceProperty(tag::GraphAttribute, stored, "");
    image.SetAttributeValue(tag::GraphAttribute, stored); // which may be known from the image's own header alone
    std::string text = "N";
    overlay->WriteAnnotations(text);
    DMAnnotationsOverlay::CarryOverForeignRecords(stored, text);
    AttributeWriter& writer = document.GetOperations().GetAttributeWriter();
    if (AnnotationsMerge::HaveSameAnnotations(text, stored) &&
        !writer.IsStoring(image, tag::GraphAttribute)) // else the archive is to get something else
        return;
    text = overlay->WriteChange(stored);
    const auto followArchive = [&document, &writer, former = GetCalibration(image),
                                pointer = platform::WeakPointer<DMDicomTreeElement>(&image)](const auto* failure) {
        auto* const image = dynamic_cast<DMImage*>(pointer.Get());
        if (failure || !image || writer.IsStoring(*image, tag::GraphAttribute))
            return;
        const bool isCalibratedAnew = IsCalibratedAnew(*image); // as what others have drawn since is already
        const bool isChanged = image->ReadNewAnnotations() || isCalibratedAnew;
        if (isCalibratedAnew)
            FollowCalibration(*image, document);
        if (isChanged)
            ShowAnnotationsAnew(*image, document);
        if (isCalibratedAnew || GetCalibration(*image) != former)
            SaveAnnotations(*image, document); // templates of another size are stored with another corner
    };
    writer.Store(image, tag::GraphAttribute, text, *document.GetPACSProfileManager().GetSelectedProfile(),
                 followArchive, overlay->GetKnownRecords());
}
