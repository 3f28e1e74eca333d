#include "StudyDataModel/Looks/DMViewPortPresentationState.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Annotations/DMPositionOverlay.h"
#include "StudyDataModel/Annotations/Shapes/DMTextAnnotation.h"
#include "StudyDataModel/Images/DMFrame.h"
#include "StudyDataModel/LoadedImage.h"
#include "StudyDataModel/LoggedText.h"
#include "StudyDataModel/Looks/DMDicomOverlayConfiguration.h"

#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::ThrowsMessage;

TEST(DMViewPortPresentationState, ZoomStaysInItsRange) {
    DMViewPortPresentationState state;
    for (const float zoom : {0.01F, 32.0F}) {
        state.SetZoomFactor(zoom);
        EXPECT_EQ(state.GetZoomFactor(), zoom);
    }
    for (const float zoom : {32.5F, 0.005F}) {
        const std::string log = LoggedBy([&] { state.SetZoomFactor(zoom); });
        EXPECT_THAT(log, HasSubstr("Invalid zoomfactor: " + std::string(zoom > 1 ? "32.5000" : "0.0050") + ".\n"));
        EXPECT_EQ(state.GetZoomFactor(), 32);
    }
}

TEST(DMViewPortPresentationState, FindsCorruptValues) {
    const auto alignment = ImageAlignment(5);
    DMViewPortPresentationState state;
    state.SetImageAlignment(alignment);
    state.GetTransformation().SetZoomFactor(0);
    EXPECT_FALSE(state.IsZoomFactorValid());
    EXPECT_FALSE(state.IsImageAlignmentValid());
    EXPECT_EQ(state.GetImageAlignment(), ImageAlignment::Centered);
    EXPECT_EQ(DMViewPortPresentationState::GetImageAlignmentName(ImageAlignment::Bottom), "Bottom");
    EXPECT_EQ(DMViewPortPresentationState::GetImageAlignmentName(alignment), "");
}

TEST(DMViewPortPresentationState, OverlaysStayUntilTheyAreDeleted) {
    DMViewPortPresentationState state;
    state.SetOverlay(OverlayType::Dicom, std::make_shared<DMOverlay>(OverlayType::Dicom));
    state.ShowOverlay(OverlayType::Dicom, false);
    EXPECT_NE(state.GetOverlay(OverlayType::Dicom), nullptr);
    state.DeleteOverlay(OverlayType::Dicom);
    state.DeleteOverlay(OverlayType::Shutters);
    EXPECT_EQ(state.GetOverlay(OverlayType::Dicom), nullptr);
}

TEST(DMViewPortPresentationState, CopiesForOtherImagesLeaveTheLettersOfTheView) {
    const auto frontal = LoadedImage({{tag::PatientOrientation, "L\\F"}});
    const auto lateral = LoadedImage({{tag::PatientOrientation, "A\\F"}});
    const RECT area{0, 0, 100, 50};
    const auto getRight = [](const DMOverlay* letters) {
        const auto& label = **std::next(letters->GetAnnotationList().begin());
        return dynamic_cast<const DMTextAnnotation&>(label).GetText();
    };
    DMViewPortPresentationState view;
    const auto* letters = view.UpdatePositionOverlay({frontal.get(), 1}, area);
    DMViewPortPresentationState tile(view);
    EXPECT_EQ(getRight(tile.UpdatePositionOverlay({lateral.get(), 1}, area)), "A");
    EXPECT_EQ(getRight(letters), "L");
}

TEST(DMViewPortPresentationState, PositionOverlayIsMadeOnceAndUpdated) {
    const auto image = LoadedImage();
    DMViewPortPresentationState state;
    EXPECT_THAT([&] { state.UpdatePositionOverlay(DMFrame(), {}); },
                ThrowsMessage<DMException>(HasSubstr("does not have a parent image")));
    auto* overlay = state.UpdatePositionOverlay({image.get(), 1}, {0, 0, 100, 50});
    EXPECT_EQ(state.GetOverlay(OverlayType::Position), overlay);
    EXPECT_EQ(state.UpdatePositionOverlay({image.get(), 1}, {0, 0, 50, 50}), overlay);
    state.SetOverlay(OverlayType::Position, std::make_shared<DMOverlay>(OverlayType::Position));
    EXPECT_THROW(state.UpdatePositionOverlay({image.get(), 1}, {}), DMException);
}
