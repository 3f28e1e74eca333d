#include "ImageViewer/ViewingStation.h"
#include "LumedraDataModel/Hanging/HangingOrder.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "Support/ScriptedMessageBoxes.h"

#include <QApplication>
#include <QTest>
#include <QWheelEvent>

#include <gtest/gtest.h>
#include <random>
#include <ranges>

namespace {

struct View {
    std::string side, position, bodyPart = "BREAST";
    bool isMagnified = false;

    bool operator==(const View&) const = default;
};
using Views = std::vector<View>;

const std::string today = "20240311";

samples::ImageMaker MakeImage(const View& view, const std::string& date, std::size_t number, bool isInOneSeries) {
    static const auto makeMammogram = samples::Mammography({.matrix = 16}).front(),
                      makeRadiograph = samples::DxThorax({.matrix = 16}).front();
    return [=] {
        auto image = view.bodyPart == "BREAST" ? makeMammogram() : makeRadiograph();
        const std::string instance = std::to_string(number), seriesNumber = isInOneSeries ? "1" : instance;
        const std::string series = "1." + date + "." + seriesNumber;
        for (const auto& [tag, value] :
             {std::pair(DCM_StudyInstanceUID, "1." + date), std::pair(DCM_StudyDate, date),
              std::pair(DCM_SeriesInstanceUID, series), std::pair(DCM_SeriesNumber, seriesNumber),
              std::pair(DCM_SOPInstanceUID, series + "." + instance), std::pair(DCM_InstanceNumber, instance),
              std::pair(DCM_BodyPartExamined, view.bodyPart), std::pair(DCM_ImageLaterality, view.side),
              std::pair(DCM_ViewPosition, view.position),
              std::pair(DCM_EstimatedRadiographicMagnificationFactor, std::string(view.isMagnified ? "1.8" : "1"))})
            image->putAndInsertString(tag, value.c_str());
        return image;
    };
}

// Studies of one to three days on one or two monitors. The same number always gives the same.
class RandomOpening : public ViewingStation {
public:
    explicit RandomOpening(unsigned number) : random(number) {}

    std::size_t Roll(std::size_t sides) { return random() % sides; }

    Views ChooseMammograms() {
        Views views{{"R", "CC"}, {"L", "CC"}, {"R", "MLO"}, {"L", "MLO"}};
        if (Roll(3) == 0)
            std::erase_if(views, [side = Roll(2) ? "R" : "L"](const View& view) { return view.side == side; });
        if (Roll(3) == 0)
            views.erase(views.begin() + static_cast<std::ptrdiff_t>(Roll(views.size())));
        for (const View& additional : Views{{"R", "ML"}, {"L", "XCCL"}, {"L", "CC", "BREAST", true}, {"L", "CC"}})
            if (Roll(6) == 0)
                views.push_back(additional);
        return views;
    }
    Views ChooseKnees() {
        Views views{{"R", "AP", "KNEE"}, {"R", "LAT", "KNEE"}, {"L", "AP", "KNEE"}, {"L", "LAT", "KNEE"}};
        for (std::size_t count = Roll(4); count > 0; --count)
            views.erase(views.begin() + static_cast<std::ptrdiff_t>(Roll(views.size())));
        return views;
    }

    void Open(Views (RandomOpening::*chooseViews)()) {
        for (std::size_t day = 0, days = 1 + Roll(3); day < days; ++day) {
            const Views views = (this->*chooseViews)();
            const std::string date = std::to_string(std::stoul(today) - 10000 * day);
            const bool isInOneSeries = Roll(3) == 0;
            samples::Images images;
            for (const View& view : views)
                images.push_back(MakeImage(view, date, images.size() + 1, isInOneSeries));
            for (DMImage* const image : AddImages(images)) {
                const View& view = views[opened.size() - countBefore];
                opened[image] = {date, view};
                hasRepeatedViews |= std::ranges::count(views, view) > 1;
                coming.push_back(image);
            }
            countBefore = opened.size();
        }
        for (std::size_t index = coming.size(); index > 1; --index) // std::shuffle differs between libraries
            std::swap(coming[index - 1], coming[Roll(index)]);
    }

    void HangInGrid() {
        const std::size_t rows = 1 + Roll(2), columns = rows + (rows == 1 ? Roll(2) : 0);
        const DMHangingProtocolMonitor monitor(true, static_cast<int>(rows), static_cast<int>(columns), true);
        HangOnMonitors({std::vector(1 + Roll(2), monitor), "Grid"});
    }
    void HangAsUsual() {
        document.GetHanging().FindMatchingHangingProtocols(true);
        document.GetHanging().SelectMatchingHangingProtocol();
        HangOnMonitors(DMHangingProtocol(*document.GetHangingProtocolManager().GetSelectedHangingProtocol()));
    }

    // Those that come at all
    template <class Action>
    void ReceiveOneByOne(const Action& afterEach) {
        for (DMImage* const image : coming)
            if (Roll(10) != 0) {
                Receive(*image);
                afterEach();
            }
        document.UpdateAllViews(nullptr, hint::ImagesPlaced);
        afterEach();
    }

    // Else the user has chosen what he sees there.
    void ExpectNoImageTwice(const std::set<const DMFrameView*>& chosen = {}) const {
        std::set<const DMImage*> shown;
        for (const DMFrameView* const view : places)
            EXPECT_TRUE(chosen.contains(view) || !view->GetCurrentImage() ||
                        shown.insert(view->GetCurrentImage()).second)
                << "twice, also at " << std::ranges::find(places, view) - places.begin();
    }

    bool WereBothSidesExamined(const std::string& date) const {
        std::set<std::string> sides;
        for (const auto& [dateOfImage, view] : opened | std::views::values)
            if (dateOfImage == date)
                sides.insert(view.side);
        return sides.size() > 1;
    }

    std::map<DMImage*, std::pair<std::string, View>> opened; // with their dates
    bool hasRepeatedViews = false;                           // of which it is known last which one counts
    std::vector<DMFrameView*> places;                        // on all monitors

private:
    void HangOnMonitors(const DMHangingProtocol& protocol) {
        Hang(protocol);
        for (auto* const view : window->findChildren<DMFrameView*>())
            places.push_back(view);
        if (protocol.GetNumberOfMonitors() == 1)
            return;
        second.emplace();
        second->SetMonitorIndex(1);
        second->SetVirtualMonitor(1);
        second->LoadFrame(document);
        second->InitialUpdate(true);
        for (auto* const view : second->findChildren<DMFrameView*>())
            places.push_back(view);
    }

    std::mt19937 random;
    std::vector<DMImage*> coming;
    std::size_t countBefore = 0;
    std::optional<DMImageViewerFrameWnd> second;
};

} // namespace

TEST(ArrivingImages, MammogramsHangWhereTheyBelongFromTheBeginning) {
    for (unsigned number = 0; number < 80; ++number) {
        SCOPED_TRACE(number);
        RandomOpening opening(number);
        opening.Open(&RandomOpening::ChooseMammograms);
        opening.HangInGrid();
        const std::size_t count = opening.places.size();
        std::map<const DMImage*, std::size_t> placesSeen;
        opening.ReceiveOneByOne([&] {
            std::set<const DMImage*> shown;
            bool isEarlierShown = false;
            for (std::size_t place = 0; place < count; ++place) {
                DMImage* const image = opening.places[place]->GetCurrentImage();
                if (!image)
                    continue;
                const auto& [date, view] = opening.opened.at(image);
                EXPECT_TRUE(shown.insert(image).second) << "twice, also at " << place;
                EXPECT_TRUE(date == today ? !isEarlierShown : place >= count / 2) << "another day at " << place;
                isEarlierShown |= date != today;
                const bool isOneCompared = count < 8 && !opening.WereBothSidesExamined(today);
                if (count > 1 && !isOneCompared && opening.WereBothSidesExamined(date)) {
                    EXPECT_EQ(view.side, place % 2 == 0 ? "R" : "L") << "at " << place;
                }
                const std::size_t before = placesSeen.try_emplace(image, place).first->second;
                EXPECT_TRUE(before == place || opening.hasRepeatedViews) << "from " << before << " to " << place;
            }
        });
    }
}

TEST(ArrivingImages, HangOnceEachAndStayWhereTheUserWorksOnThem) {
    const auto turnWheel = [](DMFrameView& view, Qt::KeyboardModifier modifier) {
        const QPointF place = view.rect().center();
        QWheelEvent event(place, view.mapToGlobal(place), {}, {0, 120}, {}, modifier, Qt::NoScrollPhase, false);
        QApplication::sendEvent(&view, &event);
    };
    test::ScriptedMessageBoxes toldOnce{platform::IDOK}; // that discs store no measurements
    for (unsigned number = 100; number < 160; ++number) {
        SCOPED_TRACE(number);
        RandomOpening opening(number);
        opening.Open(number % 2 == 0 ? &RandomOpening::ChooseMammograms : &RandomOpening::ChooseKnees);
        opening.Roll(2) == 0 ? opening.HangInGrid() : opening.HangAsUsual();
        opening.TakeImagesFromDisc();
        DMFrameView* drawnOn = nullptr; // the mouse button is down there
        std::map<const DMFrameView*, const DMImage*> used;
        std::set<const DMImage*> measured;
        const auto endDrawing = [&] {
            if (drawnOn)
                QTest::mouseRelease(drawnOn, Qt::LeftButton, {}, drawnOn->rect().center() + QPoint(50, 50));
            drawnOn = nullptr;
        };
        opening.ReceiveOneByOne([&] {
            for (const auto& [view, image] : used)
                EXPECT_EQ(view->GetCurrentImage(), image) << "left";
            opening.ExpectNoImageTwice();
            if (opening.Roll(2) == 0)
                return;
            endDrawing();
            DMFrameView& view = *opening.places[opening.Roll(opening.places.size())];
            if (!view.GetCurrentImage()) {
                turnWheel(view, Qt::NoModifier);
                return turnWheel(view, Qt::ControlModifier);
            }
            used[&view] = view.GetCurrentImage();
            switch (opening.Roll(4)) {
            case 0:
                return turnWheel(view, Qt::ControlModifier);
            case 1:
                return view.ChangeWindowLevel(1000, 500);
            case 2:
                view.OnCmdMsg(command::Invert, 0, {});
                return;
            case 3:
                view.OnCmdMsg(command::MeasureLength, 0, {});
                QTest::mousePress(&view, Qt::LeftButton, {}, view.rect().center());
                drawnOn = &view;
                measured.insert(view.GetCurrentImage());
            }
        });
        endDrawing();
        for (const auto& [image, about] : opening.opened)
            EXPECT_EQ(image->IsLoaded() && !image->GetAnnotationsOverlay()->GetAnnotationList().empty(),
                      measured.contains(image));

        std::set<const DMDicomTreeElement*> shown, dealt;
        for (const DMFrameView* const view : opening.places)
            if (const DMImage* const image = view->GetCurrentImage())
                shown.insert(image);
        for (const auto& monitor : DealDisplaySets(opening.document.GetDisplaySets(), ImagesToCome::None))
            for (const DealtImages& images : monitor)
                dealt.merge(FindShown(images, opening.places.front()->GetViewPort()));
        EXPECT_GE(shown.size(), dealt.size()) << "one has no place";
    }
}

TEST(ArrivingImages, WhoGoesToAnotherSeriesChangesNoOtherViewport) {
    for (unsigned number = 200; number < 260; ++number) {
        SCOPED_TRACE(number);
        RandomOpening opening(number);
        opening.Open(number % 2 == 0 ? &RandomOpening::ChooseMammograms : &RandomOpening::ChooseKnees);
        opening.Roll(2) == 0 ? opening.HangInGrid() : opening.HangAsUsual();
        const auto& displaySets = opening.document.GetDisplaySets();
        std::set<const DMFrameView*> chosen;
        opening.ReceiveOneByOne([&] {
            opening.ExpectNoImageTwice(chosen);
            const auto series = displaySets.GetDisplaySets(DMDisplaySetManager::Reports::Excluded);
            if (series.empty() || opening.Roll(3) != 0)
                return;
            DMFrameView& view = *opening.places[opening.Roll(opening.places.size())];
            DMDisplaySet* const wanted = series[opening.Roll(series.size())];
            const std::size_t frame = opening.Roll(wanted->GetFrameCount());
            if (wanted->GetImage(frame) == view.GetCurrentImage() || !chosen.insert(&view).second)
                return;
            view.GetParentFrame()->SetActiveView(&view);
            DMDisplaySetHint click(wanted, frame, &view);
            opening.document.UpdateAllViews(nullptr, hint::ThumbnailClicked, &click);
        });
        const Deal deal = DealDisplaySets(displaySets, ImagesToCome::None);
        for (DMFrameView* const view : opening.places)
            if (!chosen.contains(view)) {
                const auto [monitor, position] = *view->GetPlace();
                EXPECT_EQ(
                    FindShown({view->GetDisplaySet(), view->GetFrameList().GetCurrentFrame()}, view->GetViewPort()),
                    FindShown(deal[monitor][position], view->GetViewPort()))
                    << monitor << ", " << position;
            }
    }
}
