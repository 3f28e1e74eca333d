#include "StudyDataModel/Images/DMNavigatableFrameList.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Hanging/DMDisplaySetPresentation.h"
#include "StudyDataModel/LoadedImage.h"
#include "StudyDataModel/Sorting/DMImageSortingData.h"

#include <gtest/gtest.h>

namespace {

class DMNavigatableFrameListTest : public testing::Test {
protected:
    void AddFrames(std::initializer_list<int> numbers) {
        for (const int number : numbers)
            frames.AddFrame(std::make_unique<DMFrame>(image.get(), number));
    }
    static int NumberOf(const DMFrame* frame) { return frame ? frame->GetFrameNumber() : 0; }
    int Current() const { return NumberOf(frames.GetCurrentFrame()); }

    std::unique_ptr<DMImage> image = LoadedImage();
    DMNavigatableFrameList frames;
};

} // namespace

TEST_F(DMNavigatableFrameListTest, StepsFromFrameToFrame) {
    EXPECT_FALSE(frames.GoToFirst());
    EXPECT_FALSE(frames.GoToLast());
    EXPECT_FALSE(frames.IsAtFirst() || frames.IsAtLast());
    AddFrames({1, 2, 3});
    EXPECT_EQ(Current(), 0) << "until one is chosen";
    EXPECT_FALSE(frames.GoToNext() || frames.GoToPrevious());

    EXPECT_TRUE(frames.GoToFirst() && frames.IsAtFirst() && !frames.IsAtLast());
    EXPECT_FALSE(frames.GoToPrevious());
    EXPECT_TRUE(frames.GoToNext() && frames.GoToNext() && frames.IsAtLast());
    EXPECT_EQ(Current(), 3);
    EXPECT_FALSE(frames.GoToNext());
    EXPECT_TRUE(frames.GoToPrevious());
    EXPECT_EQ(Current(), 2);
    EXPECT_FALSE(frames.GoToIndex(1)) << "it is there";
    EXPECT_FALSE(frames.GoToIndex(3));
    EXPECT_TRUE(frames.GoToIndex(0) && frames.IsAtFirst());
    frames.SetCurrentFrame(DMFrame(image.get(), 3));
    EXPECT_TRUE(frames.IsAtLast()) << "the list's own frame is the current one, not an equal one";
    EXPECT_THROW(frames.SetCurrentFrame(DMFrame(image.get(), 4)), DMException);
}

TEST_F(DMNavigatableFrameListTest, NeverKeepsACurrentFrameThatIsGone) {
    AddFrames({1, 2, 3});
    frames.RemoveFrame(DMFrame(image.get(), 1));
    EXPECT_EQ(Current(), 0);
    frames.GoToLast();
    frames.RemoveFrame(DMFrame(image.get(), 2));
    EXPECT_EQ(Current(), 3);
    AddFrames({4});
    frames.RemoveFrame(*frames.GetCurrentFrame());
    EXPECT_EQ(Current(), 4);
    frames.Clear();
    EXPECT_EQ(frames.GetCurrentFrame(), nullptr);
}

TEST_F(DMNavigatableFrameListTest, CopiesStandAtTheSameFrame) {
    AddFrames({1, 2, 3});
    EXPECT_EQ(NumberOf(DMNavigatableFrameList(frames).GetCurrentFrame()), 1);
    frames.GoToLast();
    const DMDisplaySetPresentation remembered(DMViewPortPresentationState(), frames);
    DMDisplaySetPresentation presentation;
    EXPECT_TRUE(presentation.GetFrameList().IsEmpty());
    presentation = remembered;
    const auto& copy = presentation.GetFrameList();
    EXPECT_TRUE(copy.IsAtLast());
    EXPECT_NE(copy.GetCurrentFrame(), frames.GetCurrentFrame());
    frames = copy;
    EXPECT_EQ(Current(), 3);
}

TEST_F(DMNavigatableFrameListTest, SortsWhatComesAfterTheSortMethod) {
    const std::vector<std::string> locations = {"30", "10", "20", "5"};
    std::vector<std::unique_ptr<DMImage>> images;
    for (const auto& location : locations)
        images.push_back(LoadedImage({{tag::SliceLocation, location}}));
    const auto getLocations = [](const DMFrameList& list) {
        std::string text;
        for (const auto& frame : list)
            text += frame->GetAttributeValue(tag::SliceLocation).value_or("") + " ";
        return text;
    };
    frames.SetSortMethod(DMImageSortingData(1, tag::SliceLocation).CreateSortMethod());
    EXPECT_THROW(frames.SetSortMethod(nullptr), DMException);
    for (const auto& slice : images)
        EXPECT_TRUE(frames.AddFrame(std::make_unique<DMFrame>(slice.get(), 1)));
    EXPECT_FALSE(frames.AddFrame(std::make_unique<DMFrame>(images[2].get(), 1)));
    EXPECT_EQ(getLocations(frames), "5 10 20 30 ");
    frames.AddFrameCopy(*frames.GetFrame(1));
    EXPECT_EQ(getLocations(frames), "5 10 10 20 30 ");

    frames.SetSortMethod(DMImageSortingData(0, tag::SliceLocation).CreateSortMethod());
    EXPECT_EQ(getLocations(frames), "5 10 10 20 30 ") << "frames that are there stay where they are";
    DMNavigatableFrameList copy;
    copy = frames;
    EXPECT_EQ(getLocations(copy), "5 10 10 20 30 ");
    copy.Clear();
    copy.AddFrames(frames);
    EXPECT_EQ(getLocations(copy), "30 20 10 10 5 ") << "the copy sorts in the same way";
}
