#pragma once

#include "Platform/Drawing/ColorsAndFonts.h"

#include <functional>
#include <optional>

class QPainter;

struct Outline {
    std::optional<COLORREF> color; // none without an outline
    int width = 1;
};

// Has a shape or text drawn in its colour. One that has an outline is drawn four times around its place before, so that
// it is seen on any ground.
void DrawWithOutline(QPainter& device, COLORREF color, const Outline& outline, const std::function<void()>& draw,
                     int penWidth = 1);
