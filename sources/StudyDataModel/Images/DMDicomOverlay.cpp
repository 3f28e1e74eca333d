#include "StudyDataModel/Images/DMDicomOverlay.h"

#include "StudyDataModel/Annotations/DMFixedTextAnnotation.h"
#include "StudyDataModel/Looks/DMDicomOverlayConfiguration.h"

DMDicomOverlay::DMDicomOverlay(const DMDicomOverlayConfiguration* configuration, const DMDicomTreeElement* image,
                               int frameNumber)
    : DMOverlay(OverlayType::Dicom) {
    if (!configuration || !image)
        return;
    for (const auto& item : configuration->GetItems()) {
        const std::string text = item.GetText(*image, frameNumber);
        if (text.empty())
            continue;
        auto annotation =
            std::make_unique<DMFixedTextAnnotation>(text, item.alignment, PointF{item.x, item.y}, item.dicomTag, true);
        annotation->SetLogFont(item.font);
        annotation->SetColor(item.color);
        annotation->SetOutlined(item.fontOutline);
        AddAnnotation(std::move(annotation));
    }
}
