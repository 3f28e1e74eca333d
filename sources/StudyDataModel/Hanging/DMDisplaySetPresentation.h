#pragma once

#include "StudyDataModel/Images/DMNavigatableFrameList.h"
#include "StudyDataModel/Looks/DMViewPortPresentationState.h"

// What a view remembers of a display set that it has shown, to show it again in the same way.
class DMDisplaySetPresentation {
public:
    DMDisplaySetPresentation() = default;
    DMDisplaySetPresentation(const DMViewPortPresentationState& state, const DMNavigatableFrameList& frames)
        : state(state), frames(frames) {}

    const DMViewPortPresentationState& GetPresentationState() const { return state; }
    DMViewPortPresentationState& GetPresentationState() { return state; }
    const DMNavigatableFrameList& GetFrameList() const { return frames; }
    DMNavigatableFrameList& GetFrameList() { return frames; }

private:
    DMViewPortPresentationState state;
    DMNavigatableFrameList frames;
};
