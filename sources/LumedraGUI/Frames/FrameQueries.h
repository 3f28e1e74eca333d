#pragma once

#include "Platform/Commands/CommandTarget.h"

class DMLumedraFrameWnd;
class DMQueryToolbar;
class FrameBars;

// Opens the studies whose number the user types into one of the query tool bars.
class FrameQueries : public platform::CommandTarget {
public:
    FrameQueries(DMLumedraFrameWnd& frame, const FrameBars& bars) : frame(frame), bars(bars) {}

private:
    const platform::CommandMap& GetCommandMap() const override;
    void OnType(unsigned id);
    void OnToggle(unsigned id);
    void OnUpdateToggle(platform::CommandState& state);
    void OnQuery(unsigned id);

    DMQueryToolbar& FindBar(unsigned command) const;

    DMLumedraFrameWnd& frame;
    const FrameBars& bars;
};
