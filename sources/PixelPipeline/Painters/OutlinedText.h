#pragma once

#include "Platform/Types.h"

#include <QFont>

#include <optional>
#include <string>

class QPainter;

struct TextLooks {
    QFont font;
    COLORREF color;
    std::optional<COLORREF> outlineColor; // none without an outline
};

// Draws one line of text in a place of its size.
void DrawOutlinedText(QPainter& device, const std::string& text, const TextLooks& looks, const RECT& place);
