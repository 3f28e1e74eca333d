#include "ImageViewer/StandInView.h"
#include "ImageViewer/VideoOutputs/DMFastVideoOutput.h"
#include "ImageViewer/VideoOutputs/DMGdiplusVideoOutput.h"
#include "PixelPipeline/LoadedFrame.h"
#include "PixelPipeline/Painters/AnnotationSheet.h"
#include "Support/Desktop.h"
#include "samples/SampleStudies.h"

#include <QApplication>

#include <benchmark/benchmark.h>

// A mammogram of 3328 x 4096 pixels in a view of 2048 x 2560: what the user waits for while the mouse drags something,
// up to the picture in the window. A screen of 60 Hz leaves 16.7 ms.

namespace {

constexpr SIZE viewSize{2048, 2560};

const DMFrame& GetMammogram() {
    static LoadedFrame mammogram(samples::Mammography({}).at(0)());
    return mammogram.GetFrame();
}

template <class Output>
class View {
public:
    View() : view(GetMammogram(), std::make_unique<Output>(), viewSize) {
        view.state.SetOverlay(OverlayType::Annotations, sheet.ShareOverlay());
        view.Render();
        view.show();
        QApplication::processEvents(); // only then it can be painted
    }

    StandInView* operator->() { return &view; }

private:
    AnnotationSheet sheet{600};
    StandInView view;
};

template <class Output>
void WindowIsDragged(benchmark::State& state) {
    View<Output> view;
    double centre = 2000;
    for ([[maybe_unused]] auto iteration : state) {
        view->state.SetWindowLevel(centre++, 3200);
        view->Render();
        view->repaint();
    }
}

template <class Output>
void AnnotationIsDragged(benchmark::State& state) {
    View<Output> view;
    for ([[maybe_unused]] auto iteration : state) {
        view->DrawPicture();
        view->repaint();
    }
}

template <class Output>
void WindowIsUncovered(benchmark::State& state) {
    View<Output> view;
    for ([[maybe_unused]] auto iteration : state)
        view->repaint();
}

// For comparison: the frame's pixels and those of the window, each copied once by one core
void PixelsAreCopied(benchmark::State& state) {
    const auto pixels = GetMammogram().GetImage()->GetPixelData();
    std::vector<std::uint16_t> copy(pixels.size());
    const std::vector<std::uint32_t> window(std::size_t{1} * viewSize.cx * viewSize.cy);
    std::vector<std::uint32_t> screen(window.size());
    for ([[maybe_unused]] auto iteration : state) {
        std::ranges::copy(pixels, copy.begin());
        benchmark::DoNotOptimize(copy.data());
        std::ranges::copy(window, screen.begin());
        benchmark::DoNotOptimize(screen.data());
    }
}

#define MEASURE(...) BENCHMARK(__VA_ARGS__)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime()

MEASURE(WindowIsDragged<DMGdiplusVideoOutput>);
MEASURE(WindowIsDragged<DMFastVideoOutput>);
MEASURE(AnnotationIsDragged<DMGdiplusVideoOutput>);
MEASURE(AnnotationIsDragged<DMFastVideoOutput>);
MEASURE(WindowIsUncovered<DMGdiplusVideoOutput>);
MEASURE(WindowIsUncovered<DMFastVideoOutput>);
MEASURE(PixelsAreCopied);

} // namespace

int main(int argc, char** argv) {
    test::UseTestDesktop();
    const QApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
