#pragma once

#include "Platform/Drawing/DirectDraw.h"
#include "Platform/Drawing/Drawing.h"

#include <QImage>
#include <QPainter>

// A graphics card in ordinary memory, with a screen that tests can look at and faults on demand.
class MemoryDirectDraw {
public:
    MemoryDirectDraw() : previous(platform::SetDirectDrawDriver([this](const std::string&) { return Load(); })) {}
    ~MemoryDirectDraw() { platform::SetDirectDrawDriver(previous); }

    bool hasHardware = true;
    int videoMemory = 10'000'000; // pixels that a surface may have
    int systemMemory = 10'000'000;
    int busyCount = 0; // so many copies fail unless they wait
    bool isLost = false;
    bool isBroken = false; // nothing can be copied
    bool canFill = true;
    int surfaceCount = 0; // made so far
    QImage screen{1600, 1200, QImage::Format_RGB32};

private:
    class Surface : public platform::DirectDrawSurface {
    public:
        Surface(MemoryDirectDraw& card, QImage& pixels) : card(card), pixels(pixels) {}
        Surface(MemoryDirectDraw& card, SIZE size)
            : card(card), own(size.cx, size.cy, QImage::Format_RGB32), pixels(own) {}

        SIZE GetSize() const override { return {pixels.width(), pixels.height()}; }

        platform::DirectDrawResult Blt(const RECT& place, DirectDrawSurface& source, const RECT& part,
                                       bool wait) override {
            if (card.isBroken)
                return 0x80004005;
            if (card.isLost)
                return platform::DDERR_SURFACELOST;
            if (!wait && card.busyCount > 0) {
                --card.busyCount;
                return 0x8876021C;
            }
            QPainter painter(&pixels);
            painter.drawImage(platform::ToQRect(place), dynamic_cast<Surface&>(source).pixels, platform::ToQRect(part));
            return platform::DD_OK;
        }

        platform::DirectDrawResult Fill(COLORREF color) override {
            if (!card.canFill)
                return 0x8876023F;
            pixels.fill(platform::ToQColor(color));
            return platform::DD_OK;
        }

        platform::DirectDrawResult Access(const std::function<void(QImage&)>& use) override {
            if (card.isBroken)
                return 0x88760249;
            use(pixels);
            return platform::DD_OK;
        }

    private:
        MemoryDirectDraw& card;
        QImage own;
        QImage& pixels;
    };

    class Device : public platform::DirectDraw {
    public:
        explicit Device(MemoryDirectDraw& card) : card(card) {}

        bool HasHardware() const override { return card.hasHardware; }
        void RestoreAllSurfaces() override { card.isLost = false; }

        platform::DirectDrawResult
        CreatePrimarySurface(QWidget&, std::unique_ptr<platform::DirectDrawSurface>& surface) override {
            surface = std::make_unique<Surface>(card, card.screen);
            return platform::DD_OK;
        }

        platform::DirectDrawResult CreateSurface(SIZE size, platform::SurfaceMemory memory,
                                                 std::unique_ptr<platform::DirectDrawSurface>& surface) override {
            if (size.cx * size.cy > (memory == platform::SurfaceMemory::Video ? card.videoMemory : card.systemMemory))
                return platform::DDERR_OUTOFVIDEOMEMORY;
            ++card.surfaceCount;
            surface = std::make_unique<Surface>(card, size);
            return platform::DD_OK;
        }

    private:
        MemoryDirectDraw& card;
    };

    std::unique_ptr<platform::DirectDraw> Load() { return std::make_unique<Device>(*this); }

    platform::DirectDrawDriver previous;
};
