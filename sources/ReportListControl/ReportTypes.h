#pragma once

#include "Platform/Drawing/ColorsAndFonts.h"
#include "Platform/System/Types.h"

#include <QRect>

#include <cstdint>
#include <optional>
#include <string>

// What the report list control and its owners tell each other. An item keeps its index while it is sorted; its row is
// its place on the screen. Item -1 is the fixed row above the others, -2 stands for none.

inline constexpr int noItem = -2;
inline constexpr int fixedItem = -1;

enum ReportStyle : DWORD {
    ReportSingleSelection = 0x0001,     // a new selection always replaces the old one
    ReportShowSelectionAlways = 0x0002, // also without the focus
    ReportKeepTextColour = 0x0004,      // selected cells keep a colour of their own
    ReportShadeOddRows = 0x0008,
    ReportHorizontalGrid = 0x0010,
    ReportVerticalGrid = 0x0020,
    ReportNoHeader = 0x0040,
    ReportNoHeaderSort = 0x0080,   // a click on a heading does not sort
    ReportDragOutColumns = 0x0100, // a heading dropped off the header is removed
    ReportFixedRow = 0x0200,
    ReportGridToBottom = 0x0400, // grid lines go on below the last row
    ReportCellFocus = 0x1000,    // the focus moves between cells, which can be edited in place
    ReportCellTips = 0x2000      // the whole text of a cell that is cut off, under the mouse
};

// Bits of a row's state. Others are the owner's and are kept.
enum ReportState : unsigned {
    ReportFocused = 0x0001, // set by the control, as is the next one
    ReportSelected = 0x0002,
    ReportBold = 0x0004,
    ReportReadOnly = 0x0008,
    ReportCustomDraw = 0x0010,     // cells are offered to the owner for drawing
    ReportReservedStates = 0x0060, // kept by the control
    ReportBlendQuarter = 0x0080,   // images are drawn blended with the blend colour
    ReportBlendHalf = 0x0100,
    ReportItalic = 0x0200
};

enum ReportHit : unsigned {
    ReportHitNowhere = 0x0001, // within the rows, but on no part of a cell
    ReportHitImage = 0x0002,
    ReportHitCheck = 0x0004,
    ReportHitText = 0x0008,
    ReportHitPreview = 0x0010,
    ReportHitFixedRow = 0x0040,
    ReportHitAbove = 0x0100, // also on the header
    ReportHitBelow = 0x0200,
    ReportHitRight = 0x0400,
    ReportHitLeft = 0x0800
};

// The check mark of a cell, unless the control has pictures for it.
enum ReportCheck {
    EmptyBox,
    TickedBox,
    EmptyBoxCrossed,
    TickedBoxCrossed,
    EmptyRadio,
    SelectedRadio,
    EmptyRadioCrossed,
    SelectedRadioCrossed
};

// A row and one of its cells. Reading leaves out what the cell or row does not have; writing changes only what is
// given. Images, check marks and colours are indices; -1 removes them.
struct structITEMINFO {
    int item = 0;
    int subitem = -1; // column definition; -1: only the row is written

    std::optional<std::string> text;
    std::optional<std::string> sortText; // what the cell sorts by in place of its text
    std::optional<int> textColour;
    std::optional<int> image;
    std::optional<int> overlayImage; // drawn over the image
    std::optional<int> check;

    std::optional<int> backgroundColour;
    std::optional<int> previewHeight; // of an area below the row that the owner draws
    std::optional<int> indent;        // of the first column, in row heights
    std::optional<unsigned> state;
    std::optional<std::intptr_t> itemData; // the owner's
    std::optional<std::string> key; // tells what the row stands for, such as a UID: by it a list that is filled anew
                                    // knows its rows again. Without a key, the texts do
};

struct structHITINFO {
    unsigned flags = 0;
    int item = noItem;
    int subitem = -1; // column definition
    int row = noItem;
    int position = -1; // of the column
    QRect part;        // the cell, or the preview area
};

struct ReportOptions {
    enum class CheckLook { Flat, Monochrome, ThreeDimensional };
    // Which images are tinted: those of rows whose state asks for it, of selected rows, of the row with the focus.
    enum class ImageMode { ByState, Selected, Focused, SelectedAndFocused };

    int cellMargin = 6;
    std::optional<QSize> checkSize; // none: follows the row height
    std::string emptyText;          // shown when there are no rows
    Qt::PenStyle gridPen = Qt::SolidLine;
    std::string sortTip; // of a heading; %s is its caption
    DWORD notificationMask = 0xffffffff;
    char separator = '|'; // ends each cell in the text of a row
    bool previews = false;
    bool horizontalScrollBar = true;
    CheckLook checkLook = CheckLook::Flat;
    ImageMode imageMode = ImageMode::ByState;
    COLORREF blendColour = RGB(255, 255, 255);
};
