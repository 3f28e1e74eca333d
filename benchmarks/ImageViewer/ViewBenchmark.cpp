#include "ImageViewer/Views/PictureWindow.h"
#include "PixelPipeline/LoadedFrame.h"
#include "PixelPipeline/Painters/AnnotationSheet.h"
#include "Support/Desktop.h"
#include "samples/SampleStudies.h"

#include <QApplication>

#include <benchmark/benchmark.h>

// What the user waits for, from a change to the picture in the window: of a mammogram of 3328 x 4096 pixels and of a CT
// slice of 512 x 512, in a view of 2048 x 2560. It should take 10 ms at most.

namespace {

constexpr SIZE viewSize{2048, 2560};

const DMFrame& GetMammogram() {
    static const LoadedFrame mammogram(samples::Mammography({}).at(0)());
    return mammogram.GetFrame();
}

const DMFrame& GetSlice(int number) {
    static const samples::Images thorax = samples::CtThorax({.images = 2});
    static const LoadedFrame slices[] = {LoadedFrame(thorax.at(0)()), LoadedFrame(thorax.at(1)())};
    return slices[number % 2].GetFrame();
}

using GetFrame = const DMFrame& (*)();

const DMFrame& GetFirstSlice() {
    return GetSlice(0);
}

class View : public PictureWindow {
public:
    View(GetFrame getFrame, VideoOutputType type) : PictureWindow(viewSize, getFrame()) {
        pixels.SetVideoOutputType(type);
        show();
        QApplication::processEvents(); // only then it can be painted
    }

    void Paint() {
        pixels.Redraw();
        repaint();
    }
};

void Drag(benchmark::State& state, View& view, ReductionContext context, const std::function<void(int step)>& move) {
    view.pixels.UpdateReductionLevel(context);
    int step = 0;
    for ([[maybe_unused]] auto iteration : state) {
        move(step++);
        view.Paint();
    }
}

void WindowIsDragged(benchmark::State& state, GetFrame getFrame, VideoOutputType type, ReductionContext context) {
    View view(getFrame, type);
    const DMWindowLevel window = view.state.GetWindowLevel();
    Drag(state, view, context,
         [&](int step) { view.state.SetWindowLevel(window.GetCenter() + step % 100, window.GetWidth()); });
}

void ImageIsPanned(benchmark::State& state, GetFrame getFrame, VideoOutputType type, ReductionContext context) {
    View view(getFrame, type);
    view.state.ZoomAbout(1.5F, {0, 0});
    Drag(state, view, context, [&](int step) { view.state.PanBy(step % 100 < 50 ? -3.0F : 3.0F, 0); });
}

void ImageIsZoomed(benchmark::State& state, GetFrame getFrame, VideoOutputType type, ReductionContext context) {
    View view(getFrame, type);
    Drag(state, view, context, [&](int step) {
        view.state.ZoomAbout(step % 100 < 50 ? 1.01F : 1 / 1.01F, {1000, 1000});
    });
}

void NextSliceIsShown(benchmark::State& state) {
    View view(GetFirstSlice, VideoOutputType::Gdiplus);
    Drag(state, view, ReductionContext::Navigation, [&](int step) { view.state.SetFrame(GetSlice(step)); });
}

void AnnotationIsDragged(benchmark::State& state) {
    View view(GetMammogram, VideoOutputType::Gdiplus);
    AnnotationSheet sheet(600);
    view.state.SetOverlay(OverlayType::Annotations, sheet.ShareOverlay());
    Drag(state, view, ReductionContext::None, [](int) {});
}

void WindowIsUncovered(benchmark::State& state) {
    View view(GetMammogram, VideoOutputType::Gdiplus);
    for ([[maybe_unused]] auto iteration : state)
        view.repaint();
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

void SetUp(benchmark::internal::Benchmark* benchmark) {
    benchmark->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();
}

#define MEASURE_DRAG(drag)                                                                                             \
    BENCHMARK_CAPTURE(drag, Mammogram, GetMammogram, VideoOutputType::Gdiplus, ReductionContext::Panning)              \
        ->Apply(SetUp);                                                                                                \
    BENCHMARK_CAPTURE(drag, MammogramWithAllPixels, GetMammogram, VideoOutputType::Gdiplus, ReductionContext::None)    \
        ->Apply(SetUp);                                                                                                \
    BENCHMARK_CAPTURE(drag, MammogramByFastOutput, GetMammogram, VideoOutputType::Fast, ReductionContext::None)        \
        ->Apply(SetUp);                                                                                                \
    BENCHMARK_CAPTURE(drag, Slice, GetFirstSlice, VideoOutputType::Gdiplus, ReductionContext::Panning)->Apply(SetUp)

MEASURE_DRAG(WindowIsDragged);
MEASURE_DRAG(ImageIsPanned);
MEASURE_DRAG(ImageIsZoomed);
BENCHMARK(NextSliceIsShown)->Apply(SetUp);
BENCHMARK(AnnotationIsDragged)->Apply(SetUp);
BENCHMARK(WindowIsUncovered)->Apply(SetUp);
BENCHMARK(PixelsAreCopied)->Apply(SetUp);

} // namespace

int main(int argc, char** argv) {
    test::UseTestDesktop();
    const QApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
