#pragma once

#include "Platform/Drawing/Geometry.h"

#include <cstddef>
#include <functional>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <vector>

class DMAnnotation;
class DMFrame;

// How the user draws one kind of annotation or measurement.
struct DrawingTool {
    // The points are in the coordinates of annotations, as many as the tool takes. Null when they make no such shape.
    using Maker = std::function<std::unique_ptr<DMAnnotation>(std::span<const POINT> points, const DMFrame& drawnOn)>;

    unsigned command;
    std::size_t clicks;
    Maker make;
    std::string refusal; // of points that make no such shape
    // Where it has to be told what to click on: the numbers of the texts, by the clicks before. After the last click
    // it may tell what to do with the annotation.
    std::map<std::size_t, unsigned> prompts = {};
};

const std::vector<DrawingTool>& GetDrawingTools();
const DrawingTool* FindDrawingTool(unsigned command); // null when it draws nothing
