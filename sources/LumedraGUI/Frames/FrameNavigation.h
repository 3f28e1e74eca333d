#pragma once

#include "Platform/Commands/CommandTarget.h"

class DMLumedraFrameWnd;

// Leads from a window to the next patient, and to its other views.
class FrameNavigation : public platform::CommandTarget {
public:
    explicit FrameNavigation(DMLumedraFrameWnd& frame) : frame(frame) {}

private:
    const platform::CommandMap& GetCommandMap() const override;
    void OnNavigatePatient(unsigned id);
    void OnUpdateNavigatePatient(platform::CommandState& state);
    void OnNavigateView(unsigned id);

    DMLumedraFrameWnd& frame;
};
