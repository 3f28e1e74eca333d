#include "PixelPipeline/DMGdiplusBitmap.h"
#include "PixelPipeline/DMPipelineMediator.h"
#include "PixelPipeline/LoadedFrame.h"
#include "PixelPipeline/Scaling/DMQorStretch.h"
#include "StudyDataModel/Looks/DMViewPortPresentationState.h"
#include "samples/SampleStudies.h"

#include <benchmark/benchmark.h>

// What a view does at each move of the mouse, beside the simplest loops over the same pixels.

namespace {

constexpr SIZE viewport{2048, 2560};

// A frame in a view that shows all of it
class View {
public:
    explicit View(std::unique_ptr<DcmDataset> dataset)
        : frame(std::move(dataset)), mediator(frame.GetFrame()), state(*frame.GetImage().GetPresentationState()) {}

    const LoadedFrame& GetFrame() const { return frame; }

    void SetWindow(double centre) { state.SetWindowLevel(centre, 2000); }
    void SetDisplayedArea(const RECT& area) { state.SetDisplayedImageArea(area); }

    void Show() {
        DMGdiplusBitmap rendered;
        mediator.Render(state, rendered);
        const int width = rendered.GetWidth(), height = rendered.GetHeight();
        const double zoom = std::min(double(viewport.cx) / width, double(viewport.cy) / height);
        const SIZE size{static_cast<int>(width * zoom), static_cast<int>(height * zoom)};
        StretchBitmap(rendered, size, [&](int row, const std::uint8_t* samples) {
            std::copy_n(samples, size.cx, &screen[std::size_t{1} * row * viewport.cx]);
        });
    }

private:
    LoadedFrame frame;
    DMPipelineMediator mediator;
    DMViewPortPresentationState state;
    std::vector<std::uint8_t> screen = std::vector<std::uint8_t>(viewport.cx * viewport.cy);
};

View& Mammogram() {
    static View view(samples::Mammography({}).front()()); // 3328 x 4096 pixels
    return view;
}

void Window(benchmark::State& state, View& view) {
    double centre = 1500;
    for ([[maybe_unused]] auto iteration : state) {
        view.SetWindow(++centre);
        view.Show();
    }
}

void MammogramIsWindowed(benchmark::State& state) {
    Window(state, Mammogram());
}

void SliceIsWindowed(benchmark::State& state) {
    View view(samples::CtThorax({.images = 1}).back()()); // 512 x 512 pixels
    Window(state, view);
}

void MammogramIsPanned(benchmark::State& state) {
    View& view = Mammogram();
    int step = 0;
    for ([[maybe_unused]] auto iteration : state) {
        step = (step + 1) % 64;
        view.SetDisplayedArea({step, 0, 3264 + step, 4096});
        view.Show();
    }
}

void SideOfTheBreastIsFound(benchmark::State& state) {
    const DMFrame& frame = Mammogram().GetFrame().GetFrame();
    for ([[maybe_unused]] auto iteration : state)
        benchmark::DoNotOptimize(DMPipelineMediator(frame).FindBreastSide());
}

void PlainLookUp(benchmark::State& state) {
    const auto samples = Mammogram().GetFrame().GetFrame().GetImage()->GetPixelData();
    const std::vector<std::uint8_t> table(65536, 100);
    std::vector<std::uint8_t> shades(samples.size());
    for ([[maybe_unused]] auto iteration : state) {
        const std::uint8_t* const entries = table.data();
        std::ranges::transform(samples, shades.data(), [=](std::uint16_t sample) { return entries[sample]; });
        benchmark::ClobberMemory();
    }
}

void PlainScaledCopy(benchmark::State& state) {
    constexpr int width = 3328, height = 4096, newWidth = 2048, newHeight = 2520;
    std::vector<std::uint8_t> picture(width * height), scaled(newWidth * newHeight);
    std::vector<int> columns;
    for (int column = 0; column < newWidth; ++column)
        columns.push_back(column * width / newWidth);
    for ([[maybe_unused]] auto iteration : state) {
        for (int row = 0; row < newHeight; ++row) {
            const std::uint8_t* const source = &picture[row * height / newHeight * width];
            std::ranges::transform(columns, &scaled[row * newWidth], [=](int column) { return source[column]; });
        }
        benchmark::ClobberMemory();
    }
}

// With everything that a frame needs which was not shown before
void SliceIsShown(benchmark::State& state) {
    const auto dataset = samples::CtThorax({.images = 1}).back()(); // 512 x 512 pixels
    for ([[maybe_unused]] auto iteration : state) {
        state.PauseTiming();
        auto copy = std::make_unique<DcmDataset>(*dataset);
        state.ResumeTiming();
        View(std::move(copy)).Show();
    }
}

void SetUp(benchmark::internal::Benchmark* benchmark) {
    benchmark->Unit(benchmark::kMillisecond)->UseRealTime();
}

BENCHMARK(MammogramIsWindowed)->Apply(SetUp);
BENCHMARK(SliceIsWindowed)->Apply(SetUp);
BENCHMARK(SideOfTheBreastIsFound)->Apply(SetUp);
BENCHMARK(PlainLookUp)->Apply(SetUp);
BENCHMARK(MammogramIsPanned)->Apply(SetUp);
BENCHMARK(PlainScaledCopy)->Apply(SetUp);
BENCHMARK(SliceIsShown)->Apply(SetUp);

} // namespace
