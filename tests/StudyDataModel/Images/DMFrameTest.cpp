#include "StudyDataModel/Images/DMFrame.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Images/DMFrameList.h"
#include "StudyDataModel/LoadedImage.h"
#include "StudyDataModel/Looks/DMViewPortPresentationState.h"

#include <gtest/gtest.h>

TEST(DMFrame, FlagsTellWhatTheImageHas) {
    struct Case {
        const char* modality; // in the answer of the archive; the data set holds a report
        std::uint32_t tag;
        const char* value;
        bool isStack, hasModalityOverlay, hasShutters;
    };
    const Case cases[] = {
        {"CT", 0x60100102, "0", true, true, false},
        {"ct", 0x60200102, "0", true, false, false}, // beyond the 16 planes
        {"NM", tag::ShutterShape, "CIRCULAR", true, false, true},
        {"PT", 0x60100102, "0", true, true, false},
        {"CR", 0x601E0102, "0", false, true, false},
    };
    for (const auto& [modality, tag, value, isStack, hasModalityOverlay, hasShutters] : cases) {
        const auto image = LoadedImage({{tag, value}});
        image->SetAttributeValue(tag::Modality, modality);
        const DMFrame frame(image.get(), 1);
        EXPECT_EQ(frame.IsStackModality(), isStack) << modality;
        EXPECT_EQ(frame.HasModalityOverlay(), hasModalityOverlay) << modality;
        EXPECT_EQ(frame.HasShutters(), hasShutters) << modality;
    }
}

TEST(DMFrame, WithoutAnImageThereIsNothing) {
    DMFrame frame;
    EXPECT_FALSE(frame.IsValid());
    EXPECT_EQ(frame.GetImageSize(), SIZE{});
    EXPECT_EQ(frame.GetDataset(), nullptr);
    EXPECT_EQ(frame.GetAnnotationsOverlay(), nullptr);
    EXPECT_EQ(frame.GetAttributeValue(tag::Modality), std::nullopt);
    std::string text = "old";
    frame.GetInstanceProperty(tag::Modality, text, "new");
    EXPECT_EQ(text, "old");
    EXPECT_THROW(frame.GetPixelAspectRatio(), DMException);
}

TEST(DMFrame, CopiesHaveTheirOwnPresentationState) {
    const auto image = LoadedImage({{tag::Rows, "50"}, {tag::Columns, "100"}});
    DMFrame frame(image.get(), 1);
    EXPECT_EQ(frame.GetImageSize(), (SIZE{100, 50}));

    DMViewPortPresentationState inverted;
    inverted.SetInverted(true);
    frame.SetPresentationState(inverted);
    DMFrame copy(frame);
    EXPECT_EQ(copy, frame);
    frame.GetOwnPresentationState()->SetInverted(false);
    EXPECT_TRUE(copy.GetOwnPresentationState()->IsInverted());
    copy = DMFrame(image.get(), 2);
    EXPECT_EQ(copy.GetOwnPresentationState(), nullptr);
    EXPECT_NE(copy, frame);
}

TEST(DMFrameList, HoldsEachFrameOnceUnlessCopiesAreWanted) {
    DMImage image, otherImage;
    DMFrameList list;
    EXPECT_EQ(list.GetFirstFrame(), nullptr);
    EXPECT_EQ(list.GetLastFrame(), nullptr);
    EXPECT_EQ(list.IndexOf(DMFrame(&image, 1)), -1);
    EXPECT_TRUE(list.AddFrame(std::make_unique<DMFrame>(&image, 1)));
    EXPECT_TRUE(list.AddFrame(std::make_unique<DMFrame>(&image, 2)));
    EXPECT_FALSE(list.AddFrame(std::make_unique<DMFrame>(&image, 1)));
    EXPECT_THROW(list.AddFrame(nullptr), DMException);
    EXPECT_EQ(list.GetFrameCount(), 2u);
    EXPECT_EQ(list.FindFrame(DMFrame(&image, 2)), list.GetLastFrame());
    EXPECT_EQ(list.GetFrame(2), nullptr);
    EXPECT_EQ(list.GetFrame(static_cast<std::size_t>(-1)), nullptr);
    EXPECT_TRUE(list.ContainsImage(image));
    EXPECT_FALSE(list.ContainsImage(otherImage));

    DMFrameList reversed;
    reversed.AddFrameCopy(DMFrame(&image, 2));
    EXPECT_FALSE(list == reversed);
    reversed.AddFrameCopy(DMFrame(&image, 1));
    EXPECT_TRUE(list == reversed);
    list.AddFrames(reversed);
    EXPECT_EQ(list.GetFrameCount(), 4u);

    const auto* first = list.GetFirstFrame();
    EXPECT_EQ(list.RemoveFrame(DMFrame(&image, 1)).get(), first);
    EXPECT_EQ(list.RemoveFrame(DMFrame(&otherImage, 1)), nullptr);
    EXPECT_EQ(list.GetFrameCount(), 3u);
    list = reversed;
    EXPECT_EQ(list.GetFrameCount(), 2u);
}
