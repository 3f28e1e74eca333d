#pragma once

#include "Platform/CommandTarget.h"

class DMLumedraFrameWnd;

// What the user configures from the menu of any window.
class FrameConfiguration : public platform::CommandTarget {
public:
    explicit FrameConfiguration(DMLumedraFrameWnd& frame) : frame(frame) {}

private:
    const platform::CommandMap& GetCommandMap() const override;
    void OnSearchFilters();

    DMLumedraFrameWnd& frame;
};
