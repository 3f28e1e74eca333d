#pragma once

#include "ImageViewer/Commands/ViewportCommands.h"

// Writes reports on the shown image.
class ReportCommands : public ViewportCommands {
public:
    using ViewportCommands::ViewportCommands;

private:
    const platform::CommandMap& GetCommandMap() const override;

    void OnMammographyReport(unsigned id);
    void OnUpdateMammographyReport(platform::CommandState& state);
    void OnHipReport();
    void OnUpdateHipReport(platform::CommandState& state);
    void OnCupWearReport();
    void OnUpdateCupWearReport(platform::CommandState& state);
};
