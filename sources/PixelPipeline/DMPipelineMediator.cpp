#include "PixelPipeline/DMPipelineMediator.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "PixelPipeline/DMGdiplusBitmap.h"
#include "StudyDataModel/Looks/DMViewPortPresentationState.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

// How many gray values of some columns lie beyond the threshold
std::int64_t CountPixels(const DMGdiplusBitmap& bitmap, int firstColumn, int endColumn, int threshold,
                         bool countAbove) {
    std::int64_t count = 0;
    for (int row = 0; row < bitmap.GetHeight(); ++row) {
        const std::uint8_t* const pixels = bitmap.GetBits() + std::size_t{1} * row * bitmap.GetStride();
        count += std::count_if(pixels + firstColumn, pixels + endColumn,
                               [=](int shade) { return countAbove ? shade > threshold : shade < threshold; });
    }
    return count;
}

} // namespace

DMPipelineMediator::DMPipelineMediator(const DMFrame& frame) : frame(frame) {
    if (frame.IsValid())
        pipeline = std::make_unique<DMPixelPipeline>(frame);
}

DMPipelineMediator::~DMPipelineMediator() = default;

bool DMPipelineMediator::Render(const DMPresentationState& state, DMGdiplusBitmap& bitmap, int reduction) {
    if (!IsValid())
        return false;
    pipeline->Process(GetView(state, reduction), bitmap);
    return bitmap.IsValid();
}

double DMPipelineMediator::GetPixelValue(POINT point) const {
    return IsValid() ? pipeline->GetModalityValue(point.y, point.x) : 0;
}

std::optional<DMPipelineMediator::RoiStatistics> DMPipelineMediator::ComputeRoiStatistics(const RECT& region,
                                                                                          bool elliptical) const {
    if (!IsValid() || region.right == region.left || region.bottom == region.top)
        return std::nullopt;
    const SIZE size = frame.GetImageSize();
    const double halfWidth = region.Width() / 2, halfHeight = region.Height() / 2;
    const double centreX = region.left + halfWidth, centreY = region.top + halfHeight;
    const auto isOutside = [&](int x, int y) {
        const double dx = (x - centreX) / halfWidth, dy = (y - centreY) / halfHeight;
        return elliptical && dx * dx + dy * dy > 1; // of a region without breadth the middle line is not
    };

    constexpr std::numeric_limits<double> limits;
    RoiStatistics statistics{limits.max(), limits.lowest(), 0};
    double sum = 0;
    int count = 0;
    for (int y = std::max(region.top, 0); y <= std::min(region.bottom, size.cy - 1); ++y)
        for (int x = std::max(region.left, 0); x <= std::min(region.right, size.cx - 1); ++x) {
            if (isOutside(x, y))
                continue;
            const double value = pipeline->GetModalityValue(y, x);
            statistics.minimum = std::min(statistics.minimum, value);
            statistics.maximum = std::max(statistics.maximum, value);
            sum += value;
            ++count;
        }
    if (count == 0)
        return std::nullopt;
    statistics.mean = CountDecimals() == 0 ? std::trunc(sum / count) : sum / count;
    return statistics;
}

std::optional<DMWindowLevel> DMPipelineMediator::ComputeDefaultWindow(const DMFrame& other) const {
    if (!IsValid())
        return std::nullopt;
    return other == frame ? pipeline->ComputeDefaultWindow() : DMPixelPipeline(other).ComputeDefaultWindow();
}

BreastSide DMPipelineMediator::FindBreastSide() {
    if (!frame.IsValid())
        return BreastSide::Unknown;
    if (!pipeline)
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "Invalid data set.\n");
    if (frame.IsColor())
        return BreastSide::Unknown;
    const DMPresentationState* state = frame.GetImagePresentationState();
    if (!state)
        throw DMException(DMBasicErrorCode::POINTER_INVALID,
                          "Frame's parent image's presentation state not present.\n");
    // Of a mammogram, each fourth row and column says it, too, and in a few milliseconds.
    constexpr int largeSide = 1000;
    const SIZE size = frame.GetImageSize();
    DMGdiplusBitmap bitmap;
    if (!Render(*state, bitmap, std::min(size.cx, size.cy) < largeSide ? 0 : 2))
        return BreastSide::Unknown;

    const bool isBackgroundBright = frame.IsInverse();
    const int threshold = isBackgroundBright ? 229 : 25;
    const int middle = bitmap.GetWidth() / 2;
    const auto left = CountPixels(bitmap, 0, middle, threshold, isBackgroundBright);
    const auto right = CountPixels(bitmap, middle, bitmap.GetWidth(), threshold, isBackgroundBright);
    if (left == right)
        return BreastSide::Unknown;
    return left < right ? BreastSide::Left : BreastSide::Right;
}

DMPixelPipeline::View GetView(const DMPresentationState& state, int reduction) {
    const int quarterTurns = static_cast<int>(state.GetTransformation().GetAngle()) / 90 % 4;
    return {.window = state.GetWindowLevel(),
            .invert = state.IsInverted(),
            .orientation = {quarterTurns, state.IsMirrored()},
            .displayedArea = state.GetDisplayedImageArea(),
            .reduction = reduction,
            .showOverlays = state.IsOverlayShown(OverlayType::Modality),
            .showShutters = state.IsOverlayShown(OverlayType::Shutters)};
}

RECT ComputeDisplayedImageRect(const DMViewPortPresentationState& state, SIZE imageSize) {
    const RectF image{0, 0, static_cast<float>(imageSize.cx), static_cast<float>(imageSize.cy)};
    const auto [x, y, width, height] = state.GetTransformation().ImageToDisplayRect(image);
    const auto round = [](float edge) { return static_cast<LONG>(std::clamp(edge + 0.5f, -1e9f, 1e9f)); };
    const SIZE view = state.GetViewPortSize();
    const RECT shown = ClipRect({0, 0, view.cx, view.cy}, {round(x), round(y), round(x + width), round(y + height)});
    return shown.IsEmpty() ? RECT{} : shown;
}

RECT ClipRect(const RECT& limit, const RECT& target) {
    return {std::max(limit.left, target.left), std::max(limit.top, target.top), std::min(limit.right, target.right),
            std::min(limit.bottom, target.bottom)};
}
