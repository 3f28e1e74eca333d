#include "ImageViewer/ViewingStation.h"
#include "ImageViewer/Views/LinkedViews.h"
#include "samples/Header.h"

#include <QApplication>
#include <QWheelEvent>

#include <benchmark/benchmark.h>
#include <random>

// A series of 1,000 slices of 512 x 512 pixels in the real window: from the turn of the wheel to the painted viewport.
// The hand feels more than 10 ms.

namespace {

constexpr int sliceCount = 1000, matrix = 512;

samples::ImageMaker MakeSlice(int number) {
    return [number] {
        static const samples::Series series{1, "CT", "Thorax", UID_CTImageStorage, "CT1"};
        auto dataset = samples::MakeDataset({}, series, number);
        std::vector<std::uint16_t> pixels(matrix * matrix);
        for (std::size_t i = 0; i < pixels.size(); ++i)
            pixels[i] = static_cast<std::uint16_t>((i * i / matrix + 16U * static_cast<unsigned>(number)) % 4096);
        samples::PutPixels(*dataset, {matrix, matrix}, pixels);
        samples::Put(*dataset, {{DCM_WindowCenter, "2048"},
                                {DCM_WindowWidth, "4096"},
                                {DCM_ImagePositionPatient, samples::Decimals({0, 0, number / 2.0})},
                                {DCM_ImageOrientationPatient, "1\\0\\0\\0\\1\\0"}});
        return dataset;
    };
}

samples::Images MakeSlices() {
    samples::Images slices;
    for (int number = 1; number <= sliceCount; ++number)
        slices.push_back(MakeSlice(number));
    return slices;
}

// As many viewports as asked for, all with the same slices
ViewingStation& ShowSlices(int columns, int tiles = 1) {
    static ViewingStation& station = *new ViewingStation; // it must not outlive the application object
    static const auto slices = station.AddImages(MakeSlices());
    std::vector<DMHangingProtocolMonitorViewPort> viewPorts(static_cast<std::size_t>(columns));
    for (int index = 0; index < columns; ++index) // in windows of their own
        viewPorts[static_cast<std::size_t>(index)].mViewPortPresentationState.SetWindowLevel(2000 + index, 4000);
    viewPorts.front().tileMatrix = {tiles, tiles};
    station.Hang({{{true, 1, columns, true, viewPorts}}, "Slices"});
    station.window->resize(1600, 1200);
    station.ReceiveAll();
    QApplication::processEvents();
    return station;
}

void TurnWheel(QWidget& view, int notches) {
    const QPointF middle = QRectF(view.rect()).center();
    QWheelEvent event(middle, view.mapToGlobal(middle), {}, {0, -120 * notches}, {}, {}, Qt::NoScrollPhase, false);
    QApplication::sendEvent(&view, &event);
}

// Forth and back
class Hand {
public:
    explicit Hand(int notches = sliceCount / 2) : notches(notches) {}
    int GetNotch() { return count++ / notches % 2 == 0 ? 1 : -1; }

private:
    const int notches; // in one direction
    int count = 0;
};

void WheelStep(benchmark::State& state) {
    DMFrameView& view = ShowSlices(1).GetView();
    Hand hand;
    for ([[maybe_unused]] auto iteration : state) {
        TurnWheel(view, hand.GetNotch());
        view.repaint();
    }
}

void TenWheelStepsBetweenTwoPaints(benchmark::State& state) {
    DMFrameView& view = ShowSlices(1).GetView();
    Hand hand;
    for ([[maybe_unused]] auto iteration : state) {
        for (int step = 0; step < 10; ++step)
            TurnWheel(view, hand.GetNotch());
        view.repaint();
    }
}

void WheelStepInFourLinkedViewports(benchmark::State& state) {
    ViewingStation& station = ShowSlices(4);
    LinkViewports(true);
    Hand hand;
    for ([[maybe_unused]] auto iteration : state) {
        TurnWheel(station.GetView(), hand.GetNotch());
        for (int index = 0; index < 4; ++index)
            station.GetView(index).repaint();
    }
    LinkViewports(false);
}

// As many rows and columns of tiles as asked for
void WheelStepInTiles(benchmark::State& state) {
    ViewingStation& station = ShowSlices(1, static_cast<int>(state.range(0)));
    QWidget& viewport = *station.window->centralWidget();
    Hand hand(20);
    for ([[maybe_unused]] auto iteration : state) {
        TurnWheel(station.GetView(), hand.GetNotch());
        viewport.repaint();
        QApplication::processEvents();
    }
}

// In any order, each painted before the next one comes if there is something new to see
void ImagesArrive(benchmark::State& state) {
    auto slices = MakeSlices();
    std::ranges::shuffle(slices, std::mt19937(1));
    for ([[maybe_unused]] auto iteration : state) {
        state.PauseTiming();
        auto station = std::make_unique<ViewingStation>();
        const auto images = station->AddImages(slices);
        station->Hang(2, 2);
        state.ResumeTiming();
        for (DMImage* const image : images) {
            station->Receive(*image);
            QApplication::processEvents();
        }
        state.PauseTiming();
        station.reset();
        state.ResumeTiming();
    }
}

#define MEASURE(...) BENCHMARK(__VA_ARGS__)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime()

MEASURE(WheelStep);
MEASURE(TenWheelStepsBetweenTwoPaints);
MEASURE(WheelStepInFourLinkedViewports);
MEASURE(WheelStepInTiles)->Arg(2)->Arg(4)->Arg(8)->Arg(16);
MEASURE(ImagesArrive);

} // namespace
