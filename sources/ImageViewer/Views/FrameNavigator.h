#pragma once

#include <cstddef>

class DMNavigatableFrameList;

// Steps through the frames of a viewport. A view does so for itself. The tiles of a tiled viewport show one frame each:
// they ask the view around them.
class FrameNavigator {
public:
    virtual ~FrameNavigator() = default;

    virtual DMNavigatableFrameList& GetFrameList() = 0; // all frames of the viewport, as they follow each other
    virtual void ActivateFrame(std::size_t frameIndex) = 0;
    virtual void StepBy(int frames) = 0;    // backwards when negative
    virtual void ScrollBy(int notches) = 0; // of the wheel; away from the user is negative, and backwards
    virtual bool HasOtherSeries() const = 0;
    virtual void StepBySeries(int count) = 0; // to older studies, and back when negative
};
