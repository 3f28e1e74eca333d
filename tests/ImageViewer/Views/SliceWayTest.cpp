#include "ImageViewer/ViewingStation.h"
#include "ImageViewer/Views/LinkedViews.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Support/Waiting.h"

#include <gtest/gtest.h>

namespace {

enum class Stack { Usual, Reversed, Tilted, InAnotherPlane, WithAnotherPlane, WithoutPositions, DamagedAtItsEnd };

samples::Images MakeStack(int count, Stack kind) {
    samples::Images slices = CtSlices(count, 2);
    for (auto& make : slices)
        make = [make, kind, count] {
            auto dataset = make();
            long number = 0;
            dataset->findAndGetLongInt(DCM_InstanceNumber, number);
            if (kind == Stack::Reversed)
                dataset->putAndInsertString(DCM_InstanceNumber, std::to_string(count + 1 - number).c_str());
            if (kind == Stack::Tilted)
                dataset->putAndInsertString(DCM_ImageOrientationPatient, "1\\0\\0\\0\\0.9659\\0.2588");
            if (kind == Stack::InAnotherPlane || (kind == Stack::WithAnotherPlane && number > count / 2))
                dataset->putAndInsertString(DCM_ImageOrientationPatient, "1\\0\\0\\0\\0\\-1");
            if (kind == Stack::WithoutPositions)
                dataset->findAndDeleteElement(DCM_ImagePositionPatient);
            if (kind == Stack::DamagedAtItsEnd && number == count)
                dataset->putAndInsertString(DCM_ImagePositionPatient, "nan\\nan\\nan");
            return dataset;
        };
    return slices;
}

enum class Order { Repeats, Places }; // what is stored one after the other

// Each place several times
samples::Images MakeRepeatedStack(int examination, int repeats, Order order) {
    constexpr int places = 5;
    const samples::Images slices = CtSlices(places, examination);
    samples::Images images;
    for (int number = 0; number < places * repeats; ++number) {
        const int place = order == Order::Repeats ? number % places : number / repeats;
        images.push_back([number, make = slices[static_cast<std::size_t>(place)]] {
            auto dataset = make();
            OFString instance;
            dataset->findAndGetOFString(DCM_SOPInstanceUID, instance);
            dataset->putAndInsertString(DCM_SOPInstanceUID, (instance + "." + std::to_string(number + 1)).c_str());
            dataset->putAndInsertString(DCM_InstanceNumber, std::to_string(number + 1).c_str());
            dataset->putAndInsertString(DCM_Modality, "MR");
            return dataset;
        });
    }
    return images;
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
        {"a tilted gantry", 20, 10, Stack::Tilted, {4, 2}, {{0, 2, {6, 3}}, {0, 12, {18, 9}}, {1, -8, {2, 1}}}},
        {"another plane", 20, 10, Stack::InAnotherPlane, {4, 2}, {{0, 2, {6, 4}}}},
        {"a survey", 20, 10, Stack::WithAnotherPlane, {4, 2}, {{0, 10, {14, 4}}, {0, -10, {4, 2}}}},
        {"into another plane",
         20,
         10,
         Stack::WithAnotherPlane,
         {10, 6},
         {{0, -1, {9, 5}}, {0, -1, {8, 5}}, {0, 2, {10, 7}}, {1, -3, {10, 4}}}},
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

TEST(SliceWayTest, ParallelStacksStayTogetherWhoeverLeadsThem) {
    ViewingStation station;
    station.Show(Join(CtSlices(20), Join(MakeStack(20, Stack::InAnotherPlane), CtSlices(10, 3))), 1, 3);
    DMFrameView &thin = station.GetView(0), &across = station.GetView(1), &thick = station.GetView(2);
    const auto getPlaces = [&] {
        return std::vector{thin.GetFrameList().GetCurrentIndex(), across.GetFrameList().GetCurrentIndex(),
                           thick.GetFrameList().GetCurrentIndex()};
    };
    const auto click = [&](DMFrameView& view, std::size_t image) {
        station.window->SetActiveView(&view);
        DMDisplaySetHint hint(view.GetDisplaySet(), image, &view);
        station.document.UpdateAllViews(nullptr, hint::ThumbnailClicked, &hint);
    };
    thin.OnCmdMsg(command::LinkViewports, 0, {});
    const struct {
        const char* action;
        std::function<void()> act;
        std::vector<std::size_t> places;
    } steps[] = {
        {"across", [&] { across.StepBy(6); }, {6, 6, 3}},
        {"to its end", [&] { across.OnCmdMsg(command::LastImage, 0, {}); }, {19, 19, 9}},
        {"back", [&] { across.StepBy(-9); }, {10, 10, 5}},
        {"a click in the pictorial index", [&] { click(thin, 4); }, {4, 10, 2}},
        {"which says nothing of other planes", [&] { click(across, 12); }, {4, 12, 2}},
        {"unlinked", [&] { LinkViewports(false), thin.ActivateFrame(16), LinkViewports(true); }, {16, 12, 2}},
        {"until one has ended", [&] { thick.StepBy(4); }, {19, 16, 6}},
        {"which waits", [&] { across.StepBy(-2); }, {19, 14, 5}},
    };
    for (const auto& [action, act, places] : steps) {
        act();
        EXPECT_EQ(getPlaces(), places) << action;
    }
    LinkViewports(false);
}

TEST(SliceWayTest, AMovieTakesParallelStacksAlong) {
    ViewingStation station;
    station.Show(Join(CtSlices(20), Join(MakeStack(20, Stack::InAnotherPlane), CtSlices(10, 3))), 1, 3);
    LinkViewports(true);
    const auto getPlace = [&](int view) { return station.GetView(view).GetFrameList().GetCurrentIndex(); };
    station.GetView().OnCmdMsg(command::StartMovie, 0, {});
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return getPlace(2) > 1; }));
    EXPECT_EQ(getPlace(2), (getPlace(0) + 1) / 2);
    EXPECT_EQ(getPlace(1), 0);
    LinkViewports(false);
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

TEST(SliceWayTest, AnotherSeriesOpensWhereLinkedViewportsAre) {
    ViewingStation station;
    const auto series =
        Join(InSeries("1.2.7", CtSlices(20)), Join(InSeries("1.2.8", CtSlices(10)), InSeries("1.2.9", CtSlices(20))));
    station.Show(Join(series, CtSlices(10, 2, "20230105")), 1, 2);
    DMFrameView &view = station.GetView(0), &linked = station.GetView(1);
    view.OnCmdMsg(command::LinkViewports, 0, {});
    view.StepBy(12);
    const auto open = [](DMFrameView& changed, unsigned series) {
        changed.OnCmdMsg(series, 0, {});
        return std::pair(changed.GetFrameList().GetCurrentIndex(), changed.GetFrameList().GetFrameCount());
    };
    EXPECT_EQ(open(linked, command::PreviousSeries), std::pair(12UL, 20UL));
    EXPECT_EQ(open(linked, command::PreviousSeries), std::pair(6UL, 10UL));
    EXPECT_EQ(open(view, command::NextSeries), std::pair(12UL, 20UL));
    EXPECT_EQ(open(view, command::NextSeries), std::pair(0UL, 10UL)) << "an earlier study has positions of its own";
    view.OnCmdMsg(command::LinkViewports, 0, {});
}

TEST(SliceWayTest, ATiltedSeriesOpensWhereLinkedViewportsAre) {
    auto tilted = InSeries("1.2.8", CtSlices(20));
    for (auto& make : tilted)
        make = [make] { // around the middle of the slice
            auto image = make();
            double spacing = 0, y = 0, z = 0;
            unsigned short rows = 0;
            image->findAndGetFloat64(DCM_PixelSpacing, spacing);
            image->findAndGetUint16(DCM_Rows, rows);
            image->findAndGetFloat64(DCM_ImagePositionPatient, y, 1);
            image->findAndGetFloat64(DCM_ImagePositionPatient, z, 2);
            const double half = rows * spacing / 2, cosine = 0.9659, sine = 0.2588;
            image->putAndInsertString(DCM_ImageOrientationPatient, "1\\0\\0\\0\\0.9659\\0.2588");
            image->putAndInsertString(
                DCM_ImagePositionPatient,
                ("0\\" + std::to_string(y + half * (1 - cosine)) + "\\" + std::to_string(z - half * sine)).c_str());
            return image;
        };
    ViewingStation station;
    station.Show(Join(CtSlices(20), tilted), 1, 2);
    DMFrameView& view = station.GetView(0);
    view.OnCmdMsg(command::LinkViewports, 0, {});
    view.StepBy(12);
    view.OnCmdMsg(command::NextSeries, 0, {});
    EXPECT_EQ(view.GetDisplaySet(), station.GetView(1).GetDisplaySet());
    EXPECT_EQ(view.GetFrameList().GetCurrentIndex(), 12);
    view.OnCmdMsg(command::LinkViewports, 0, {});
}

// As the slices through the discs of a spine
TEST(SliceWayTest, AnotherSeriesOfSeveralPartsOpensInTheSameOne) {
    ViewingStation station;
    const auto slices = MakeStack(20, Stack::WithAnotherPlane);
    station.Show(Join(slices, InSeries("1.2.9", slices)), 1, 2);
    DMFrameView& view = station.GetView(0);
    for (const std::size_t viewport : {0, 1})
        station.GetView(viewport).ActivateFrame(15);
    view.OnCmdMsg(command::LinkViewports, 0, {});
    view.OnCmdMsg(command::NextSeries, 0, {});
    EXPECT_EQ(view.GetDisplaySet(), station.GetView(1).GetDisplaySet());
    EXPECT_EQ(view.GetFrameList().GetCurrentIndex(), 10) << "whose slices all lie at one place";
    view.OnCmdMsg(command::LinkViewports, 0, {});
}

// As of diffusion or perfusion
TEST(SliceWayTest, AmongSeveralImagesAtOnePlaceLinkedStacksGoAsManyOn) {
    using enum Order;
    const struct {
        const char* what;
        samples::Images images, others;
        std::size_t start;                                           // of the other stack
        std::vector<std::pair<int, std::vector<std::size_t>>> steps; // and where both stacks are then
    } cases[] = {
        {"in the same order",
         MakeRepeatedStack(1, 2, Repeats),
         MakeRepeatedStack(2, 3, Repeats),
         0,
         {{2, {2, 2}}, {4, {6, 6}}, {1, {7, 7}}, {-5, {2, 2}}}},
        {"slice by slice",
         MakeRepeatedStack(1, 2, Places),
         MakeRepeatedStack(2, 2, Repeats),
         0,
         {{1, {1, 5}}, {1, {2, 1}}, {1, {3, 6}}, {-3, {0, 0}}}},
        {"one that has but one",
         MakeRepeatedStack(1, 2, Places),
         MakeRepeatedStack(2, 1, Repeats),
         0,
         {{1, {1, 0}}, {1, {2, 1}}, {2, {4, 2}}}},
        {"beside the second ones", MakeRepeatedStack(1, 1, Repeats), MakeRepeatedStack(2, 2, Places), 1, {{2, {2, 5}}}},
    };
    for (const auto& [what, images, others, start, steps] : cases) {
        ViewingStation station;
        station.Show(Join(images, others), 1, 2);
        DMFrameView &view = station.GetView(0), &linked = station.GetView(1);
        linked.ActivateFrame(start);
        view.OnCmdMsg(command::LinkViewports, 0, {});
        for (const auto& [count, places] : steps) {
            view.StepBy(count);
            EXPECT_EQ(places,
                      (std::vector{view.GetFrameList().GetCurrentIndex(), linked.GetFrameList().GetCurrentIndex()}))
                << what << ", " << count;
        }
        view.OnCmdMsg(command::LinkViewports, 0, {});
    }
}
