#include "ImageViewer/VideoOutputs/DMDirectDrawVideoOutput.h"

#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Drawing/Drawing.h"
#include "Platform/Windows/Monitors.h"

#include <QPainter>
#include <QWidget>

#include <mutex>

using namespace platform;

namespace {

RECT GetWhole(SIZE size) {
    return {0, 0, size.cx, size.cy};
}

SIZE GetSize(const DMGdiplusBitmap& bitmap) {
    return {bitmap.GetWidth(), bitmap.GetHeight()};
}

// False for a failure, which goes to the log.
bool Succeeded(DirectDrawResult result, std::source_location where = std::source_location::current()) {
    if (result != DD_OK)
        LogTrace(LogLevel::Error, GetDirectDrawErrorText(result), where);
    return result == DD_OK;
}

// Once: every view asks for it.
void LogAbsence() {
    static std::once_flag isLogged;
    std::call_once(isLogged, [] { LogTrace(LogLevel::Info, "No DirectDraw DLL found."); });
}

} // namespace

DMDirectDrawVideoOutput::DMDirectDrawVideoOutput(QWidget& window, bool onPrimaryMonitor)
    : window(window), onPrimaryMonitor(onPrimaryMonitor) {
    Initialise();
}

void DMDirectDrawVideoOutput::Initialise() {
    const Monitor monitor = MonitorFromWindow(&window, MonitorDefault::None).value_or(Monitor());
    monitorRect = monitor.rect;
    directDraw = LoadDirectDraw(monitor.name);
    if (!directDraw)
        LogAbsence();
    else if (!directDraw->HasHardware())
        LogTrace(LogLevel::Error, "No hardware acceleration support.");
    else
        Succeeded(directDraw->CreatePrimarySurface(window, primarySurface));
}

DMDirectDrawVideoOutput::Surface DMDirectDrawVideoOutput::CreateOffscreenSurface(SIZE size, SurfaceMemory memory) {
    if (!directDraw)
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Invalid DirectDraw object.\n");
    Surface surface;
    Succeeded(directDraw->CreateSurface(size, memory, surface));
    return surface;
}

void DMDirectDrawVideoOutput::CreateBackBuffer(const RECT& rectangle) {
    const SIZE size{rectangle.Width(), rectangle.Height()};
    backSurface.reset(); // makes room
    backSurface = CreateOffscreenSurface(size, SurfaceMemory::Video);
    if (!backSurface) {
        LogTrace(LogLevel::Error, "Trying to create a DirectDraw surface in system memory.\n");
        backSurface = CreateOffscreenSurface(size, SurfaceMemory::System);
    }
    if (!backSurface)
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Unable to create a DirectDraw surface.\n");
    Clear();
}

bool DMDirectDrawVideoOutput::HasSize(const RECT& rectangle) const {
    return backSurface && backSurface->GetSize() == SIZE{rectangle.Width(), rectangle.Height()};
}

void DMDirectDrawVideoOutput::Clear() {
    if (!backSurface || Succeeded(backSurface->Fill(0)))
        return;
    LogTrace(LogLevel::Error, "Failed to paint to back buffer black.\n");
    backSurface->Access([](QImage& pixels) { pixels.fill(Qt::black); });
}

void DMDirectDrawVideoOutput::DrawBitmap(const DMGdiplusBitmap& bitmap, const RECT& imageRect) {
    if (!bitmap.IsValid())
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Invalid bitmap.\n");
    if (!backSurface)
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Invalid surface.\n");
    const SIZE size = NeedsScaling() ? SIZE{imageRect.Width(), imageRect.Height()} : GetSize(bitmap);
    if (size.cx <= 0 || size.cy <= 0)
        return;

    // Cards may leave out pixels where a picture becomes smaller.
    const bool isEnlarged = bitmap.GetWidth() <= size.cx && bitmap.GetHeight() <= size.cy;
    const bool isStretchedByCard = isEnlarged && !options.resample && UpdateImageSurface(bitmap);
    if (!isStretchedByCard && !UpdateImageSurface(GetScaledBitmap(bitmap, size)))
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Invalid surface.\n");
    BltSurface(*imageSurface, GetWhole(imageSurface->GetSize()), *backSurface,
               {imageRect.left, imageRect.top, imageRect.left + size.cx, imageRect.top + size.cy});
}

const DMGdiplusBitmap& DMDirectDrawVideoOutput::GetScaledBitmap(const DMGdiplusBitmap& bitmap, SIZE size) {
    if (GetSize(scaledBitmap) != size) {
        scaledBitmap.Create(size.cy, size.cx, bitmap.GetSamplesPerPixel());
        QImage target = scaledBitmap.GetGdiplusBitmap();
        ScaleBitmap(bitmap, target, GetWhole(size),
                    options.resample ? Scaling::Smooth : ChooseFastScaling(GetSize(bitmap), size));
    }
    return scaledBitmap;
}

bool DMDirectDrawVideoOutput::UpdateImageSurface(const DMGdiplusBitmap& bitmap) {
    const SIZE size = GetSize(bitmap);
    if (!imageSurface || imageSurface->GetSize() != size) {
        imageSurface.reset(); // makes room
        imageSurface = CreateOffscreenSurface(size, SurfaceMemory::Video);
    }
    return imageSurface && Succeeded(imageSurface->Access([&](QImage& pixels) {
               ScaleBitmap(bitmap, pixels, GetWhole(size), Scaling::None, options.gray);
           }));
}

void DMDirectDrawVideoOutput::Present(QPainter&, const RECT& rectangle) {
    if (!backSurface || !primarySurface)
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Invalid surface.\n");
    BltSurface(*backSurface, rectangle, *primarySurface, ClientToSurface(rectangle));
}

void DMDirectDrawVideoOutput::BltSurface(DirectDrawSurface& source, const RECT& part, DirectDrawSurface& destination,
                                         const RECT& place) {
    DirectDrawResult result = destination.Blt(place, source, part, false);
    if (result != DD_OK)
        result = destination.Blt(place, source, part, true);
    if (result == DDERR_SURFACELOST) {
        // Another program had the whole screen. The next drawing brings the picture back.
        directDraw->RestoreAllSurfaces();
        destination.Blt(place, source, part, true);
    } else if (!Succeeded(result)) {
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "Failed to blt to the destination surface.\n");
    }
}

// The surface of a further monitor begins at the corner of that monitor.
RECT DMDirectDrawVideoOutput::ClientToSurface(const RECT& rectangle) const {
    const QPoint corner = window.mapToGlobal(QPoint(0, 0));
    const POINT surface = onPrimaryMonitor ? POINT{} : POINT{monitorRect.left, monitorRect.top};
    const int dx = corner.x() - surface.x, dy = corner.y() - surface.y;
    return {rectangle.left + dx, rectangle.top + dy, rectangle.right + dx, rectangle.bottom + dy};
}

void DMDirectDrawVideoOutput::PaintBackBuffer(const std::function<void(QPainter& device, const RECT& window)>& paint) {
    if (!backSurface)
        return;
    const auto use = [&](QImage& pixels) {
        QPainter device(&pixels);
        paint(device, ToRect(pixels.rect()));
    };
    if (!Succeeded(backSurface->Access(use)))
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED,
                          "Failed to retrieve the device context handle of the surface.\n");
}
