#pragma once

#include "Platform/Commands/CommandTarget.h"

class DMLumedraDoc;
class DMLumedraFrameWnd;
class QWidget;

// Which archives there are, what they are asked for, and what they get from each other.
class FrameArchives : public platform::CommandTarget {
public:
    explicit FrameArchives(DMLumedraFrameWnd& frame) : frame(frame) {}

private:
    using Edit = void(DMLumedraDoc& document, QWidget* parent);

    const platform::CommandMap& GetCommandMap() const override;
    template <Edit edit>
    void Open();
    template <Edit edit>
    void OpenForQueries();
    void OnEditCurrentProfile();
    void OnUpdateEditCurrentProfile(platform::CommandState& state);
    void OnUpdateCopyToArchive(platform::CommandState& state);

    DMLumedraFrameWnd& frame;
};
