#pragma once

#include "ImageViewer/Commands/ViewportCommands.h"

#include <optional>
#include <string>

inline constexpr float zoomStep = 1.25F; // of a key, or of a notch of the wheel

// Size and orientation of the picture.
class GeometryCommands : public ViewportCommands {
public:
    using ViewportCommands::ViewportCommands;

    void OnFrameChanged() override;
    void OnLeavingFrame() override;

private:
    const platform::CommandMap& GetCommandMap() const override;

    void OnFit();
    void OnZoom(unsigned id);
    template <int angle, bool mirrors = false> // clockwise, after it may have been mirrored left to right
    void OnTurn(unsigned id);
    void OnResetView();
    void OnUpdateShown(platform::CommandState& state);
    void OnSaveOrientation();
    void OnUpdateSaveOrientation(platform::CommandState& state);

    std::optional<std::string> storedOrientation; // of the image that is shown, as it was when it came
};
