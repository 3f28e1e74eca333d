#include "PixelPipeline/Painters/Outline.h"

#include "Platform/Drawing/Drawing.h"

#include <QPainter>

void DrawWithOutline(QPainter& device, COLORREF color, const Outline& outline, const std::function<void()>& draw,
                     int penWidth) {
    if (outline.color) {
        device.setPen(platform::MakePen(*outline.color, penWidth));
        const POINT shifts[] = {{outline.width, 0}, {-outline.width, 0}, {0, outline.width}, {0, -outline.width}};
        for (const POINT shift : shifts) {
            device.translate(shift.x, shift.y);
            draw();
            device.translate(-shift.x, -shift.y);
        }
    }
    device.setPen(platform::MakePen(color, penWidth));
    draw();
}
