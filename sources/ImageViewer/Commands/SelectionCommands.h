#pragma once

#include "ImageViewer/Commands/ViewportCommands.h"

// Marks frames, for whatever is to be done with several of them, and the study as diagnosed or commented.
class SelectionCommands : public ViewportCommands {
public:
    using ViewportCommands::ViewportCommands;

    void OnClick(Qt::KeyboardModifiers modifiers) override;

private:
    const platform::CommandMap& GetCommandMap() const override;

    void OnSelectAll();
    void OnUpdateSelectAll(platform::CommandState& state);
    void OnClearSelection();
    void OnUpdateClearSelection(platform::CommandState& state);
    void OnAddComment();
    void OnMarkDiagnosed();
    void OnUpdateMarkDiagnosed(platform::CommandState& state);
    void OnUpdateShownImage(platform::CommandState& state);
    void TellSelection();
};
