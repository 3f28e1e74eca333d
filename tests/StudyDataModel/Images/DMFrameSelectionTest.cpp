#include "StudyDataModel/Images/DMFrameSelection.h"

#include <gtest/gtest.h>

namespace {

class DMFrameSelectionTest : public testing::Test {
protected:
    DMFrameSelectionTest() {
        for (int number = 1; number <= 10; ++number) {
            images.push_back(std::make_unique<DMImage>());
            viewport.AddFrame(std::make_unique<DMFrame>(images.back().get(), 1));
        }
        otherViewport.AddFrame(std::make_unique<DMFrame>(&otherImage, 1));
        otherViewport.AddFrame(std::make_unique<DMFrame>(&otherImage, 2));
    }

    const DMFrame& Frame(int number) const { return *viewport.GetFrame(static_cast<std::size_t>(number - 1)); }
    void Click(int number) { selection.SelectFrame(Frame(number)); }
    void ControlClick(int number) { selection.ToggleFrame(Frame(number)); }
    void ShiftClick(int number) { selection.ExtendSelection(Frame(number), viewport); }

    // Numbers of the frames in the first viewport; 0 for those of the other one.
    std::vector<int> Selected() const {
        std::vector<int> numbers;
        for (const auto* image : selection.GetSelectedImages()) {
            const auto found = std::ranges::find(images, image, &std::unique_ptr<DMImage>::get);
            numbers.push_back(found == images.end() ? 0 : static_cast<int>(found - images.begin()) + 1);
        }
        return numbers;
    }

    std::vector<std::unique_ptr<DMImage>> images;
    DMImage otherImage;
    DMFrameList viewport, otherViewport;
    DMFrameSelection selection;
};

using Numbers = std::vector<int>;

} // namespace

TEST_F(DMFrameSelectionTest, ShiftSelectsFromTheLastMarkOn) {
    ShiftClick(5);
    EXPECT_EQ(Selected(), Numbers()) << "there is nothing to begin with";
    Click(5);
    ShiftClick(5);
    EXPECT_EQ(Selected(), Numbers{5});
    ShiftClick(2);
    EXPECT_EQ(Selected(), (Numbers{2, 3, 4, 5}));
    ShiftClick(8);
    EXPECT_EQ(Selected(), (Numbers{5, 6, 7, 8}));
    selection.ExtendSelection(*otherViewport.GetFirstFrame(), otherViewport);
    EXPECT_EQ(Selected(), (Numbers{5, 6, 7, 8})) << "the last mark lies in another viewport";
}

TEST_F(DMFrameSelectionTest, AClickSelectsOneFrameAloneWhateverOtherViewportsHave) {
    selection.SelectFrames(SelectAction::Select, otherViewport);
    ControlClick(1);
    ControlClick(3);
    EXPECT_EQ(Selected(), (Numbers{0, 0, 1, 3}));
    ControlClick(1);
    ControlClick(1);
    EXPECT_EQ(Selected(), (Numbers{0, 0, 3, 1})) << "in the order of selection";
    Click(2);
    EXPECT_EQ(Selected(), Numbers{2});
    EXPECT_TRUE(selection.IsSelected(DMFrame(images[1].get(), 1))) << "an equal frame of any viewport";
    EXPECT_FALSE(selection.IsSelected(DMFrame(images[1].get(), 2)));
    selection.Clear();
    EXPECT_EQ(selection.GetCount(), 0);
}

TEST_F(DMFrameSelectionTest, AllFramesOfAViewPortAreSelectedOnce) {
    ControlClick(3);
    EXPECT_FALSE(selection.AreAllSelected(viewport));
    selection.SelectFrames(SelectAction::Select, viewport);
    selection.SelectFrames(SelectAction::Select, viewport);
    EXPECT_TRUE(selection.AreAllSelected(viewport));
    EXPECT_EQ(Selected(), (Numbers{3, 1, 2, 4, 5, 6, 7, 8, 9, 10}));
    EXPECT_TRUE(selection.AreAllSelected(DMFrameList()));
    selection.SelectFrames(SelectAction::Deselect, viewport);
    EXPECT_EQ(selection.GetCount(), 0);
}
