#pragma once

#include "Platform/CommandTarget.h"

class DMFrameView;

// Steps through the images of a viewport.
class NavigationCommands : public platform::CommandTarget {
public:
    explicit NavigationCommands(DMFrameView& view) : view(view) {}

private:
    const platform::CommandMap& GetCommandMap() const override;

    void OnNavigate(unsigned id);
    void OnUpdateNavigate(platform::CommandState& state);

    DMFrameView& view;
};
