#include "StudyDataModel/DMPresentationState.h"

#include "LumedraInfrastructure/DMException.h"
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
    DMPresentationState broken;
    broken.SetDisplayedImageArea(area);
    broken.GetTransformation().SetAngle(30);
    const Case cases[] = {
        {[](auto& state) { state.SetAngle(45); }, "DMPresentationState::SetAngle(..):\n", 0, area},
        {[](auto& state) { state.SetAngle(400); }, "Invalid angle: 400.00\n", 90, area},
        {[](auto& state) {
             state.SetDisplayedImageArea({10, 0, 5, 9});
         },
         "SetDisplayedImageArea(..):\n",
         90,
         {}},
        {[&](auto& state) { state = broken; }, "DMPresentationState::operator=(..):\n", 0, area},
        {[](auto& state) {
             state.SetDisplayedImageArea({5, 5, 5, 5});
         },
         "",
         90,
         {5, 5, 5, 5}},
    };
    for (const auto& [change, logged, angle, expectedArea] : cases) {
        DMPresentationState state(false, false, 90, area, {40, 400}, {});
        const std::string log = LoggedBy([&] { change(state); });
        EXPECT_THAT(log, *logged ? testing::Matcher<std::string>(HasSubstr(logged)) : IsEmpty());
        EXPECT_EQ(state.GetTransformation().GetRotationAngle(), angle) << logged;
        EXPECT_EQ(state.GetDisplayedImageArea(), expectedArea) << logged;
    }
    EXPECT_EQ(DMPresentationState(false, false, 0, {5, 5, 0, 0}, {40, 400}, {}).GetDisplayedImageArea(), RECT{});
    EXPECT_EQ(DMPresentationState(broken).GetTransformation().GetAngle(), 0);
}

TEST(DMPresentationState, FourQuarterTurnsLeadBack) {
    for (const bool mirrored : {false, true}) {
        DMPresentationState state(false, mirrored, 0, {}, {40, 400}, {});
        state.GetTransformation().SetTranslation({3, 4});
        const DMTransformation start = state.GetTransformation();
        state.RotateClockwise();
        EXPECT_EQ(state.GetTransformation().GetRotationAngle(), mirrored ? 270 : 90);
        for (int turn = 1; turn < 4; ++turn)
            state.RotateClockwise();
        EXPECT_EQ(state.GetTransformation(), start);
        state.RotateCounterClockwise();
        state.RotateClockwise();
        EXPECT_EQ(state.GetTransformation(), start);
    }
}

TEST(DMPresentationState, VerticalMirrorIsAMirrorAndAHalfTurn) {
    DMPresentationState state(false, false, 90, {}, {40, 400}, {});
    state.MirrorVertically();
    EXPECT_EQ(state.GetTransformation().GetRotationAngle(), 270);
    EXPECT_TRUE(state.IsMirrored());
    EXPECT_FALSE(state.MirrorHorizontally());
}

TEST(DMPresentationState, CopiesShareOverlaysAndAreEqual) {
    auto lines = std::make_shared<DMOverlay>(OverlayType::ScoutLines);
    const std::weak_ptr<DMOverlay> watched = lines;
    DMPresentationState state;
    state.SetOverlay(OverlayType::ScoutLines, std::move(lines));
    DMPresentationState copy(state);
    copy.SetName("copy");
    copy.GetWindowLevel().SetName("preset");
    EXPECT_TRUE(state.IsEqual(copy));

    state.DetachOverlays();
    EXPECT_EQ(state.GetOverlay(OverlayType::ScoutLines), nullptr);
    EXPECT_EQ(copy.GetOverlay(OverlayType::ScoutLines), watched.lock().get());
    EXPECT_FALSE(state.IsEqual(copy));
    copy.SetOverlay(OverlayType::ScoutLines, nullptr);
    EXPECT_TRUE(watched.expired());
    EXPECT_TRUE(state.IsEqual(copy));
}

TEST(DMPresentationState, KnowsTheOverlaysOfImagesOnly) {
    DMPresentationState state;
    for (const auto type : {OverlayType::Modality, OverlayType::Shutters, OverlayType::Annotations,
                            OverlayType::ScoutLines, OverlayType::Position}) {
        EXPECT_EQ(state.IsOverlayShown(type), type != OverlayType::ScoutLines);
        state.ShowOverlay(type, false);
        EXPECT_FALSE(state.IsOverlayShown(type));
    }
    state.ShowOverlay(OverlayType::Dicom, true);
    EXPECT_FALSE(state.IsOverlayShown(OverlayType::Dicom));
    for (const auto type : {OverlayType::Modality, OverlayType::Shutters, OverlayType::Dicom}) {
        EXPECT_EQ(state.GetOverlay(type), nullptr);
        EXPECT_THAT([&] { state.SetOverlay(type, nullptr); },
                    testing::ThrowsMessage<DMException>(HasSubstr("Unknown overlay type: ")));
    }
}
