#pragma once

#include "StudyDataModel/Images/Slice.h"

#include <cstddef>
#include <optional>
#include <string>

class DMFrame;
class DMNavigatableFrameList;

// Linked viewports go through the patient together, however far apart the slices of each lie. Where a stack has no
// slice at the place, the nearest one stands for it; its view remembers how far the place lies from there. So a stack
// that has ended waits until the others are back. Among several images of one place, such as echoes, it goes as many
// on.
struct SliceWay {
    DMVector3d normal; // of the slices
    DMVector3d step;   // through the patient, in millimetres: with a tilted gantry not along the normal
    int further = 0;   // among the images of one place
};
struct SlicePlace {
    std::size_t index;
    DMVector3d fromSlice;
};

// From the place for which the current slice stands to another slice. None when they do not tell where they lie or are
// not parallel, and in a movie of one place.
std::optional<SliceWay> FindSliceWay(const DMNavigatableFrameList& slices, const DMVector3d& fromSlice,
                                     std::size_t destination);

// What a viewport shows of the patient: the middle of a slice or of the place for which it stands.
struct SeenPlace {
    Slice slice;
    std::string frameOfReference;
    DMVector3d middle;
};
std::optional<SeenPlace> FindSeenPlace(const DMFrame& slice, const DMVector3d& fromSlice); // none without a position
// None when the positions cannot be compared, or the slice lies across.
std::optional<SliceWay> FindWayTo(const SeenPlace& place, const DMFrame& slice);
// The one from which that way is the shortest: a stack may have several parts, each tilted to the next.
std::optional<std::size_t> FindNearestSlice(const SeenPlace& place, const DMNavigatableFrameList& slices);

// Where it leads from the current slice of another stack, which may be tilted a little. None when it lies across.
std::optional<SlicePlace> FollowSliceWay(const SliceWay& way, const DMNavigatableFrameList& slices,
                                         const DMVector3d& fromSlice, std::size_t last);
