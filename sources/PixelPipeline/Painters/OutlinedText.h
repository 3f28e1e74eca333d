#pragma once

#include "PixelPipeline/Painters/Outline.h"
#include "Platform/Drawing/Geometry.h"

#include <QFont>

#include <string>

class QPainter;

struct TextLooks {
    QFont font;
    COLORREF color;
    Outline outline;
};

// Draws one line of text in a place of its size.
void DrawOutlinedText(QPainter& device, const std::string& text, const TextLooks& looks, const RECT& place);
