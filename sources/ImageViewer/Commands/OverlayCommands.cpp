#include "ImageViewer/Commands/OverlayCommands.h"

#include "ImageViewer/Views/DMFrameView.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Commands/ImageViewerCommandIds.h"

namespace {

OverlayType GetOverlayType(unsigned command) {
    switch (command) {
    case command::ShowAnnotationsOverlay:
        return OverlayType::Annotations;
    case command::ShowModalityOverlay:
        return OverlayType::Modality;
    case command::ShowPositionOverlay:
        return OverlayType::Position;
    case command::ShowScoutLinesOverlay:
        return OverlayType::ScoutLines;
    case command::ShowShuttersOverlay:
        return OverlayType::Shutters;
    default:
        return OverlayType::Dicom;
    }
}

// Most images have neither shutters nor overlays of their own.
bool HasOverlay(const DMFrame& frame, OverlayType type) {
    return type == OverlayType::Modality   ? frame.HasModalityOverlay()
           : type == OverlayType::Shutters ? frame.HasShutters()
                                           : true;
}

} // namespace

const platform::CommandMap& OverlayCommands::GetCommandMap() const {
    using Commands = OverlayCommands;
    static const platform::CommandMap map(
        CommandTarget::GetCommandMap(),
        {
            {command::ShowAnnotationsOverlay, &Commands::OnToggle, &Commands::OnUpdateToggle},
            {{command::ShowModalityOverlay, command::ShowShuttersOverlay},
             &Commands::OnToggle,
             &Commands::OnUpdateToggle},
            {command::ShowDicomOverlay, &Commands::OnToggle, &Commands::OnUpdateToggle},
        });
    return map;
}

void OverlayCommands::OnToggle(unsigned id) {
    const OverlayType type = GetOverlayType(id);
    view.GetState().ShowOverlay(type, !view.GetState().IsOverlayShown(type));
    view.Redraw();
}

void OverlayCommands::OnUpdateToggle(platform::CommandState& state) {
    const OverlayType type = GetOverlayType(state.id);
    const DMFrame& frame = view.GetState().GetFrame();
    state.enabled = frame.IsValid() && HasOverlay(frame, type);
    state.checked = state.enabled && view.GetState().IsOverlayShown(type);
}
