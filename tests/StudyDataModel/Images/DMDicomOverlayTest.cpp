#include "StudyDataModel/Images/DMDicomOverlay.h"

#include "StudyDataModel/Annotations/DMFixedTextAnnotation.h"
#include "StudyDataModel/LoadedImage.h"
#include "StudyDataModel/Looks/DMDicomOverlayConfiguration.h"

#include <gtest/gtest.h>

TEST(DMDicomOverlay, ShowsEachTextWithTheLooksOfItsItem) {
    DMDicomOverlayConfiguration configuration("CT");
    for (const auto tag : {tag::PatientID, tag::EchoTime, tag::WindowCenter}) {
        DMDicomOverlayData item(tag);
        item.prefix = "P";
        item.alignment = TextAlignment::Right;
        item.x = 1;
        item.y = 0.25;
        item.color = RGB(1, 2, 3);
        item.fontOutline = false;
        configuration.AddDicomOverlayData(item);
    }
    const auto image = LoadedImage({{tag::PatientID, "4711"}});
    const DMDicomOverlay overlay(&configuration, image.get());
    EXPECT_EQ(overlay.GetType(), OverlayType::Dicom);
    ASSERT_EQ(overlay.GetAnnotationCount(), 2u) << "the image has no echo time";
    const auto& text = dynamic_cast<const DMFixedTextAnnotation&>(*overlay.GetAnnotationList().front());
    EXPECT_EQ(text.GetText(), "P: 4711 ");
    EXPECT_EQ(text.GetTag(), tag::PatientID);
    EXPECT_EQ(text.GetAlignment(), TextAlignment::Right);
    EXPECT_EQ(text.GetRelativePosition(), (PointF{1, 0.25}));
    EXPECT_EQ(text.GetColor(), RGB(1, 2, 3));
    EXPECT_FALSE(text.IsOutlined());

    EXPECT_EQ(DMDicomOverlay(nullptr, image.get()).GetAnnotationCount(), 0u);
    EXPECT_EQ(DMDicomOverlay(&configuration, nullptr).GetAnnotationCount(), 0u);
}
