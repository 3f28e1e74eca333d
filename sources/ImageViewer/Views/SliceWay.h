#pragma once

#include "StudyDataModel/Images/DMVector3d.h"

#include <cstddef>
#include <optional>

class DMFrame;
class DMNavigatableFrameList;

DMVector3d GetSliceNormal(const DMFrame& slice); // 0 when the image does not tell

// Linked viewports go through the patient together, however far apart the slices of each lie. Where a stack has no
// slice at the place, the nearest one stands for it; its view remembers how far the place lies from there. So a stack
// that has ended waits until the others are back.
struct SliceWay {
    DMVector3d normal; // of the slices
    double distance;   // along it, in millimetres
};
struct SlicePlace {
    std::size_t index;
    DMVector3d fromSlice;
};

// From the place for which the one slice stands to the other slice. None when they do not tell where they lie or are
// not parallel, and in a movie of one place.
std::optional<SliceWay> FindSliceWay(const DMFrame& from, const DMVector3d& fromSlice, const DMFrame& to);

// Where it leads from the current slice of another stack. None when that does not lie parallel.
std::optional<SlicePlace> FollowSliceWay(const SliceWay& way, const DMNavigatableFrameList& slices,
                                         const DMVector3d& fromSlice, std::size_t last);
