#include "ImageViewer/ViewingStation.h"
#include "Platform/Commands/ImageViewerCommandIds.h"

#include <gtest/gtest.h>

namespace {

enum class Stack { Usual, Reversed, InAnotherPlane, WithoutPositions, DamagedAtItsEnd };

samples::Images MakeStack(int count, Stack kind) {
    samples::Images slices = CtSlices(count, 2);
    for (auto& make : slices)
        make = [make, kind, count] {
            auto dataset = make();
            long number = 0;
            dataset->findAndGetLongInt(DCM_InstanceNumber, number);
            if (kind == Stack::Reversed)
                dataset->putAndInsertString(DCM_InstanceNumber, std::to_string(count + 1 - number).c_str());
            if (kind == Stack::InAnotherPlane)
                dataset->putAndInsertString(DCM_ImageOrientationPatient, "1\\0\\0\\0\\0\\-1");
            if (kind == Stack::WithoutPositions)
                dataset->findAndDeleteElement(DCM_ImagePositionPatient);
            if (kind == Stack::DamagedAtItsEnd && number == count)
                dataset->putAndInsertString(DCM_ImagePositionPatient, "nan\\nan\\nan");
            return dataset;
        };
    return slices;
}

} // namespace

// Slices of today's examination often lie closer together than those of the earlier one.
TEST(SliceWayTest, LinkedStacksStayAtTheSamePlaceOfThePatient) {
    struct Step {
        std::size_t viewport;
        int count;
        std::vector<std::size_t> places;
    };
    const struct {
        const char* what;
        int count, otherCount;
        Stack other;
        std::vector<std::size_t> start;
        std::vector<Step> steps;
    } cases[] = {
        {"waits at its end", 10, 10, Stack::Usual, {2, 8}, {{0, 3, {5, 9}}, {0, -1, {4, 9}}, {0, -2, {2, 8}}}},
        {"leads from its end", 10, 10, Stack::Usual, {2, 8}, {{0, 5, {7, 9}}, {1, 1, {7, 9}}, {1, -1, {2, 8}}}},
        {"half as many", 20, 10, Stack::Usual, {4, 2}, {{0, 2, {6, 3}}, {0, 2, {8, 4}}, {1, -3, {2, 1}}}},
        {"in turns", 20, 10, Stack::Usual, {4, 2}, {{0, 1, {5, 3}}, {1, 1, {8, 4}}, {0, 1, {9, 5}}, {1, -3, {4, 2}}}},
        {"to both ends", 20, 10, Stack::Usual, {8, 4}, {{0, 99, {19, 9}}, {0, -99, {0, 0}}, {0, 8, {8, 4}}}},
        {"on at the end", 10, 20, Stack::Usual, {8, 4}, {{0, 5, {9, 6}}, {0, 5, {9, 6}}, {0, -1, {8, 4}}}},
        {"the other way round", 20, 10, Stack::Reversed, {4, 7}, {{0, 4, {8, 5}}, {1, 1, {6, 6}}}},
        {"another plane", 20, 10, Stack::InAnotherPlane, {4, 2}, {{0, 2, {6, 4}}}},
        {"a damaged position", 20, 10, Stack::DamagedAtItsEnd, {16, 8}, {{0, 2, {18, 8}}}},
        {"no positions", 20, 10, Stack::WithoutPositions, {2, 8}, {{0, 3, {5, 9}}, {0, -3, {2, 6}}}},
    };
    for (const auto& [what, count, otherCount, other, start, steps] : cases) {
        ViewingStation station;
        station.Show(Join(CtSlices(count), MakeStack(otherCount, other)), 1, 2);
        DMFrameView* const views[] = {&station.GetView(0), &station.GetView(1)};
        for (const std::size_t index : {0, 1})
            views[index]->ActivateFrame(start[index]);
        views[0]->OnCmdMsg(command::LinkViewports, 0, {});
        for (const auto& [viewport, stepCount, places] : steps) {
            views[viewport]->StepBy(stepCount);
            EXPECT_EQ(places, (std::vector{views[0]->GetFrameList().GetCurrentIndex(),
                                           views[1]->GetFrameList().GetCurrentIndex()}))
                << what << ", " << stepCount;
        }
        views[0]->OnCmdMsg(command::LinkViewports, 0, {});
    }
}

TEST(SliceWayTest, SlicesThatComeLateAreShownAtTheirPlace) {
    ViewingStation station;
    const auto images = station.AddImages(Join(CtSlices(20), CtSlices(10, 2, "20230105")));
    station.Hang(1, 2);
    constexpr std::size_t received = 23; // three of the earlier study
    for (std::size_t index = 0; index < received; ++index)
        station.Receive(*images[index]);
    DMFrameView &view = station.GetView(0), &linked = station.GetView(1);
    view.OnCmdMsg(command::LinkViewports, 0, {});
    view.StepBy(12);
    EXPECT_EQ(linked.GetFrameList().GetCurrentIndex(), 2);
    station.ReceiveAll();
    EXPECT_EQ(linked.GetFrameList().GetCurrentIndex(), 6);
    view.StepBy(-4);
    EXPECT_EQ(linked.GetFrameList().GetCurrentIndex(), 4);
    view.OnCmdMsg(command::LinkViewports, 0, {});
}
