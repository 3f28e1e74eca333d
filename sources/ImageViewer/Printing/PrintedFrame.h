#pragma once

#include "LumedraGUI/Printing/DMPrintSelection.h"
#include "Platform/Drawing/Geometry.h"
#include "StudyDataModel/Looks/DMPresentationState.h"

#include <QImage>

class DMDicomOverlayConfiguration;

// How all frames of a print are drawn
struct PrintedLook {
    ShownOverlays shownOverlays;
    const DMDicomOverlayConfiguration* texts; // where a viewport has none of its own; may be null
    bool areBothSidesOpen;
    bool colour;
    SIZE page; // no picture is larger
};

// The part of the frame that its view shows is wider than high there.
bool IsShownWide(const DMPrintSelection::Item& item);

// The part of the frame that its view shows, as it shows it, large enough for paper. Throws when it cannot be drawn.
QImage DrawPrintedFrame(const DMPrintSelection::Item& item, const PrintedLook& look);
