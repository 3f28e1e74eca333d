#include "PixelPipeline/Painters/Outline.h"

#include "Platform/Drawing.h"

#include <QPainter>

void DrawWithOutline(QPainter& device, COLORREF color, std::optional<COLORREF> outlineColor,
                     const std::function<void()>& draw, int penWidth) {
    if (outlineColor) {
        device.setPen(platform::MakePen(*outlineColor, penWidth));
        constexpr POINT shifts[] = {{1, 0}, {-1, 0}, {0, 1}, {0, -1}};
        for (const POINT shift : shifts) {
            device.translate(shift.x, shift.y);
            draw();
            device.translate(-shift.x, -shift.y);
        }
    }
    device.setPen(platform::MakePen(color, penWidth));
    draw();
}
