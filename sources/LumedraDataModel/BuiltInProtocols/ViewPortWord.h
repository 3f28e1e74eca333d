#pragma once

#include "StudyDataModel/Hanging/DMCriterium.h"
#include "StudyDataModel/Looks/DMViewPortPresentationState.h"

#include <optional>

// How a viewport shows its images. Names are given by their numbers in the string table.
struct ViewPortStyle {
    std::optional<unsigned> overlayConfiguration; // without one, the document's first
    ImageAlignment alignment = ImageAlignment::Centered;
    bool isScout = false;                // scout lines in place of annotations
    std::vector<unsigned> windowPresets; // the first one that exists; without one, the image's own window
};

// A word in the drawings of the built-in protocols. Of several styles in a viewport the last one counts.
struct ViewPortWord {
    std::string_view modality; // for which it has this meaning; empty: all
    std::string_view text;
    std::vector<DMCriterium> criteria = {};
    std::optional<ViewPortStyle> style = {};
};

const ViewPortWord& GetViewPortWord(std::string_view modality, std::string_view text);
