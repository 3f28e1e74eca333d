#pragma once

#include "Platform/Commands/CommandTarget.h"

class DMImageViewerFrameWnd;
class DMSizableControlBar;
class FrameBars;

// The tool bars of an image viewer, each with the command that shows and hides it.
class ViewerBars : public platform::CommandTarget {
public:
    ViewerBars(DMImageViewerFrameWnd& frame, FrameBars& bars);

private:
    const platform::CommandMap& GetCommandMap() const override;
    void OnToggle(unsigned id);
    void OnUpdateToggle(platform::CommandState& state);
    void OnToggleSideBar(unsigned id);
    void OnUpdateToggleSideBar(platform::CommandState& state);
    DMSizableControlBar& GetSideBar(unsigned command) const;

    DMImageViewerFrameWnd& frame;
    FrameBars& bars;
    DMSizableControlBar* const pictorialIndex;
    DMSizableControlBar* const orthoTemplates;
};
