#pragma once

#include "Platform/Drawing/ColorsAndFonts.h"
#include "Platform/Drawing/DirectDrawErrors.h"
#include "Platform/Drawing/Geometry.h"

#include <functional>
#include <memory>

class QImage;
class QWidget;

// Pictures in the memory of a graphics card, which copies, stretches and fills them by itself. This system has no
// driver for it, so the program finds it missing.

namespace platform {

class DirectDrawSurface {
public:
    virtual ~DirectDrawSurface() = default;

    virtual SIZE GetSize() const = 0;
    // Stretches a part of the source to the place. Without waiting it fails while the card is busy.
    virtual DirectDrawResult Blt(const RECT& place, DirectDrawSurface& source, const RECT& part, bool wait) = 0;
    virtual DirectDrawResult Fill(COLORREF color) = 0;
    virtual DirectDrawResult Access(const std::function<void(QImage& pixels)>& use) = 0; // 32 bits a pixel
};

enum class SurfaceMemory { Video, System };

// The device that drives one monitor.
class DirectDraw {
public:
    virtual ~DirectDraw() = default;

    virtual bool HasHardware() const = 0;
    // What the monitor shows. Only the window's part of it can be drawn on.
    virtual DirectDrawResult CreatePrimarySurface(QWidget& window, std::unique_ptr<DirectDrawSurface>& surface) = 0;
    virtual DirectDrawResult CreateSurface(SIZE size, SurfaceMemory memory,
                                           std::unique_ptr<DirectDrawSurface>& surface) = 0;
    virtual void RestoreAllSurfaces() = 0; // that were lost; their pictures are gone
};

// Null when there is no driver.
std::unique_ptr<DirectDraw> LoadDirectDraw(const std::string& monitor);

// Stands in for a driver. Null takes it away again. Returns the one that was in place.
using DirectDrawDriver = std::function<std::unique_ptr<DirectDraw>(const std::string& monitor)>;
DirectDrawDriver SetDirectDrawDriver(DirectDrawDriver driver);

} // namespace platform
