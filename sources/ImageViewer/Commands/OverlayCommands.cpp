#include "ImageViewer/Commands/OverlayCommands.h"

#include "ImageViewer/Views/DMFrameView.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Commands/ImageViewerCommandIds.h"

#include <map>

namespace {

const std::map<unsigned, OverlayType> overlayTypes = {{command::ShowAnnotationsOverlay, OverlayType::Annotations},
                                                      {command::ShowModalityOverlay, OverlayType::Modality},
                                                      {command::ShowPositionOverlay, OverlayType::Position},
                                                      {command::ShowScoutLinesOverlay, OverlayType::ScoutLines},
                                                      {command::ShowShuttersOverlay, OverlayType::Shutters},
                                                      {command::ShowDicomOverlay, OverlayType::Dicom}};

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
    const OverlayType type = overlayTypes.at(id);
    view.GetState().ShowOverlay(type, !view.GetState().IsOverlayShown(type));
    view.Redraw();
}

void OverlayCommands::OnUpdateToggle(platform::CommandState& state) {
    const OverlayType type = overlayTypes.at(state.id);
    const DMFrame& frame = view.GetState().GetFrame();
    state.enabled = frame.IsValid() && HasOverlay(frame, type);
    state.checked = state.enabled && view.GetState().IsOverlayShown(type);
}
