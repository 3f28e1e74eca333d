#include "StudyDataModel/Looks/DMPresentationState.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Annotations/DMOverlay.h"
#include "StudyDataModel/LoggedText.h"

#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::IsEmpty;

TEST(DMPresentationState, ChangesThatWouldBreakItAreLoggedAndMended) {
    struct Case {
        std::function<void(DMPresentationState&)> change;
        const char* logged;
        int angle;
        RECT area;
    };
    const RECT area{1, 2, 30, 40};
    Look broken{.displayedImageArea = area};
    broken.transformation.SetAngle(30);
    const Case cases[] = {
        {[](auto& state) { state.SetAngle(45); }, "DMPresentationState::SetAngle(..):\n", 0, area},
        {[](auto& state) { state.SetAngle(400); }, "Invalid angle: 400.00\n", 90, area},
        {[](auto& state) {
             state.SetDisplayedImageArea({10, 0, 5, 9});
         },
         "SetDisplayedImageArea(..):\n",
         90,
         {}},
        {[&](auto& state) { state.SetLook(broken); }, "DMPresentationState::SetLook(..):\n", 0, area},
        {[](auto& state) {
             state.SetDisplayedImageArea({5, 5, 5, 5});
         },
         "",
         90,
         {5, 5, 5, 5}},
    };
    for (const auto& [change, logged, angle, expectedArea] : cases) {
        DMPresentationState state({.displayedImageArea = area});
        state.SetAngle(90);
        const std::string log = LoggedBy([&] { change(state); });
        EXPECT_THAT(log, *logged ? testing::Matcher<std::string>(HasSubstr(logged)) : IsEmpty());
        EXPECT_EQ(state.GetTransformation().GetRotationAngle(), angle) << logged;
        EXPECT_EQ(state.GetDisplayedImageArea(), expectedArea) << logged;
    }
}

TEST(DMPresentationState, FourQuarterTurnsLeadBack) {
    for (const bool mirrored : {false, true}) {
        DMPresentationState state;
        state.GetTransformation().SetMirrorFlag(mirrored);
        state.GetTransformation().SetTranslation({3, 4});
        const DMTransformation start = state.GetTransformation();
        state.GetTransformation().Rotate(90);
        EXPECT_EQ(state.GetTransformation().GetRotationAngle(), mirrored ? 270 : 90);
        for (int turn = 1; turn < 4; ++turn)
            state.GetTransformation().Rotate(90);
        EXPECT_EQ(state.GetTransformation(), start);
        state.GetTransformation().Rotate(270);
        state.GetTransformation().Rotate(90);
        EXPECT_EQ(state.GetTransformation(), start);
    }
}

TEST(DMPresentationState, CopiesHaveTheLookAndTheAnnotationsOfTheImage) {
    const auto types = {OverlayType::Annotations, OverlayType::ScoutLines, OverlayType::Position, OverlayType::Dicom};
    DMPresentationState view, other;
    for (const auto type : types) {
        view.SetOverlay(type, std::make_shared<DMOverlay>(type));
        other.SetOverlay(type, std::make_shared<DMOverlay>(type));
    }
    view.SetInverted(true);
    const DMPresentationState copy(view);
    const DMOverlay* const itsPosition = other.GetOverlay(OverlayType::Position);
    other = view;
    for (const auto& state : {copy, other}) {
        EXPECT_TRUE(state.GetLook() == view.GetLook());
        EXPECT_EQ(state.GetOverlay(OverlayType::Annotations), view.GetOverlay(OverlayType::Annotations));
    }
    for (const auto type : {OverlayType::ScoutLines, OverlayType::Position, OverlayType::Dicom})
        EXPECT_EQ(copy.GetOverlay(type), nullptr);
    EXPECT_EQ(other.GetOverlay(OverlayType::Position), itsPosition) << "it stays with its view";

    other.ShareOverlays(view);
    for (const auto type : types)
        EXPECT_EQ(other.GetOverlay(type), view.GetOverlay(type));
    view.DetachOverlays();
    EXPECT_NE(other.GetOverlay(OverlayType::Position), nullptr);
}

TEST(DMPresentationState, ShowsOverlaysByTheirType) {
    DMPresentationState state;
    for (const auto type : {OverlayType::Modality, OverlayType::Shutters, OverlayType::Annotations,
                            OverlayType::ScoutLines, OverlayType::Position, OverlayType::Dicom}) {
        EXPECT_EQ(state.IsOverlayShown(type), type != OverlayType::ScoutLines);
        state.ShowOverlay(type, false);
        EXPECT_FALSE(state.IsOverlayShown(type));
    }
    for (const auto type : {OverlayType::Modality, OverlayType::Shutters}) {
        EXPECT_EQ(state.GetOverlay(type), nullptr);
        EXPECT_THAT([&] { state.SetOverlay(type, nullptr); },
                    testing::ThrowsMessage<DMException>(HasSubstr("Unknown overlay type: ")));
    }
}
