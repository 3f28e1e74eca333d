#pragma once

#include "ImageViewer/Commands/LookCommand.h"
#include "StudyDataModel/DMViewPortPresentationState.h"

// Another window, from the mouse or from a list.
class WindowChange : public LookCommand {
public:
    WindowChange(DMFrameView& view, unsigned command, const DMWindowLevel& from, const DMWindowLevel& to)
        : LookCommand(view, command), from(from), to(to) {}

private:
    void Change(DMViewPortPresentationState& state, bool isDone) override { state.SetWindowLevel(isDone ? to : from); }

    const DMWindowLevel from;
    const DMWindowLevel to;
};
