#include "StudyDataModel/DMViewPortPresentationState.h"

#include "LumedraInfrastructure/DMException.h"
#include "StudyDataModel/Annotations/DMPositionOverlay.h"
#include "StudyDataModel/DMDicomOverlayConfiguration.h"
#include "StudyDataModel/LoadedImage.h"
#include "StudyDataModel/LoggedText.h"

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

TEST(DMViewPortPresentationState, CorruptOptionsAreRefused) {
    const auto corrupt = ThrowsMessage<DMException>(HasSubstr("The ViewPort has a corrupt Presentation State."));
    const auto alignment = ImageAlignment(5);
    EXPECT_THAT([&] { DMViewPortPresentationState({}, {.imageAlignment = alignment}); }, corrupt);

    DMViewPortPresentationState state;
    state.SetImageAlignment(alignment);
    state.GetTransformation().SetZoomFactor(0);
    EXPECT_THAT([&] { state.ValidateViewPort(); }, corrupt);
    EXPECT_EQ(state.GetImageAlignment(), ImageAlignment::Centered);
    EXPECT_EQ(DMViewPortPresentationState::GetImageAlignmentName(ImageAlignment::Bottom), "Bottom");
    EXPECT_EQ(DMViewPortPresentationState::GetImageAlignmentName(alignment), "");
}

TEST(DMViewPortPresentationState, EachStateCountsOnceAsUserOfWhatItPointsTo) {
    DMDicomOverlayConfiguration configuration("texts");
    DMWindowLevel preset(40, 400);
    const auto expectUsers = [&](int users, const char* when) {
        EXPECT_EQ(configuration.GetUseCount(), users) << when;
        EXPECT_EQ(preset.GetUseCount(), users) << when;
    };
    {
        DMViewPortPresentationState state({}, {.dicomOverlayConfiguration = &configuration});
        state.SetWindowLevelPreset(&preset);
        state.SetWindowLevelPreset(&preset);
        expectUsers(1, "set");
        DMViewPortPresentationState copy(state), assigned;
        assigned = state;
        assigned = copy;
        expectUsers(3, "copied and assigned");
        const DMPresentationState& imageState = state;
        const DMViewPortPresentationState newViewPort(imageState);
        EXPECT_EQ(newViewPort.GetWindowLevelPreset(), nullptr);
        expectUsers(3, "made from the image's part of the state");
        copy.SetDicomOverlayConfiguration(nullptr);
        copy.SetWindowLevelPreset(nullptr);
        expectUsers(2, "given up");
    }
    expectUsers(0, "gone");
}

TEST(DMViewPortPresentationState, DeletingAnOverlayLeavesItToOtherStates) {
    DMViewPortPresentationState state;
    state.SetOverlay(OverlayType::Dicom, std::make_shared<DMOverlay>(OverlayType::Dicom));
    const DMViewPortPresentationState copy(state);
    state.HideAllOverlays();
    EXPECT_FALSE(state.IsOverlayShown(OverlayType::Dicom));
    EXPECT_NE(state.GetOverlay(OverlayType::Dicom), nullptr);
    state.DeleteOverlay(OverlayType::Dicom);
    state.DeleteOverlay(OverlayType::Shutters);
    EXPECT_EQ(state.GetOverlay(OverlayType::Dicom), nullptr);
    ASSERT_NE(copy.GetOverlay(OverlayType::Dicom), nullptr);
    EXPECT_EQ(copy.GetOverlay(OverlayType::Dicom)->GetType(), OverlayType::Dicom);
    EXPECT_TRUE(copy.IsOverlayShown(OverlayType::Dicom));
}

TEST(DMViewPortPresentationState, PositionOverlayIsMadeOnceAndUpdated) {
    const auto image = LoadedImage();
    DMViewPortPresentationState state;
    EXPECT_THAT([&] { state.UpdatePositionOverlay(nullptr, {}); },
                ThrowsMessage<DMException>(HasSubstr("Invalid image pointer\n")));
    auto* overlay = state.UpdatePositionOverlay(image.get(), {0, 0, 100, 50});
    EXPECT_EQ(state.GetOverlay(OverlayType::Position), overlay);
    EXPECT_EQ(state.UpdatePositionOverlay(image.get(), {0, 0, 50, 50}), overlay);
    state.SetOverlay(OverlayType::Position, std::make_shared<DMOverlay>(OverlayType::Position));
    EXPECT_THROW(state.UpdatePositionOverlay(image.get(), {}), DMException);
}
