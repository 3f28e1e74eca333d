#pragma once

#include "ImageViewer/Views/SliceWay.h"

#include <vector>

// Positions in two examinations cannot be compared, but linked viewports keep the distance at which the user has linked
// them. Here a viewport remembers it while it shows something else, such as a localizer.
class PlacesWhenLeft {
public:
    void Leave(const SeenPlace& own, const std::vector<SeenPlace>& beside);
    // Where the viewport would be now in the examinations that it has left.
    std::vector<SeenPlace> FindPresent(const std::vector<SeenPlace>& beside) const;
    void Clear() { pairs.clear(); }

private:
    struct Pair {
        SeenPlace own;
        SeenPlace beside;
    };
    std::vector<Pair> pairs; // one for two examinations
};
