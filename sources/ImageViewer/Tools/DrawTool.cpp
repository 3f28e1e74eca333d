#include "ImageViewer/Tools/DrawTool.h"

#include "ImageViewer/Commands/AnnotationCommands.h"

#include <cstdlib>

void DrawTool::Release(POINT point) {
    constexpr int clickTolerance = 4;
    const bool isDrag = std::abs(point.x - start.x) >= clickTolerance || std::abs(point.y - start.y) >= clickTolerance;
    commands.AddClick(start, staysArmed);
    if (isDrag && takesDrags)
        commands.AddClick(point, staysArmed);
}
