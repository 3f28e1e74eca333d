#pragma once

#include "Platform/Commands/CommandTarget.h"

class DMLumedraFrameWnd;

// Which archives there are, what they are asked for, and what they get from each other.
class FrameArchives : public platform::CommandTarget {
public:
    explicit FrameArchives(DMLumedraFrameWnd& frame) : frame(frame) {}

private:
    const platform::CommandMap& GetCommandMap() const override;
    template <auto edit>
    void Open();
    template <auto edit>
    void OpenForQueries();
    void OnEditCurrentProfile();
    void OnUpdateEditCurrentProfile(platform::CommandState& state);
    void OnUpdateCopyToArchive(platform::CommandState& state);

    DMLumedraFrameWnd& frame;
};
