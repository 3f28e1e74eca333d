#include "ImageViewer/Commands/ViewingToolCommands.h"

#include "ImageViewer/Tools/PanTool.h"
#include "ImageViewer/Tools/ScrollTool.h"
#include "ImageViewer/Tools/ToolCursor.h"
#include "ImageViewer/Tools/WindowLevelTool.h"
#include "ImageViewer/Tools/ZoomTool.h"
#include "ImageViewer/Views/DMFrameView.h"

namespace {

unsigned leftButtonTool = command::WindowLevelTool;

} // namespace

const platform::CommandMap& ViewingToolCommands::GetCommandMap() const {
    using Commands = ViewingToolCommands;
    static const platform::CommandMap map(
        CommandTarget::GetCommandMap(),
        {
            {{command::WindowLevelTool, command::ScrollTool}, &Commands::OnChoose, &Commands::OnUpdateChoose},
        });
    return map;
}

void ViewingToolCommands::OnChoose(unsigned id) {
    leftButtonTool = id;
    for (platform::View* const each : view.GetDocument()->GetViews())
        if (auto* const frameView = dynamic_cast<DMFrameView*>(each)) {
            frameView->Abandon(); // the drawing tool that had the button
            frameView->UpdateCursor();
        }
}

void ViewingToolCommands::OnUpdateChoose(platform::CommandState& state) {
    state.checked = leftButtonTool == state.id;
}

std::unique_ptr<MouseTool> ViewingToolCommands::TakeMouse(Qt::MouseButton button, POINT, Qt::KeyboardModifiers) {
    if (button != Qt::LeftButton)
        return nullptr;
    switch (leftButtonTool) {
    case command::PanTool:
        return std::make_unique<PanTool>(view);
    case command::ZoomTool:
        return std::make_unique<ZoomTool>(view);
    case command::ScrollTool:
        return std::make_unique<ScrollTool>(view);
    default:
        return std::make_unique<WindowLevelTool>(view);
    }
}

std::optional<QCursor> ViewingToolCommands::GetCursor() const {
    return GetToolCursor(leftButtonTool, view.devicePixelRatioF());
}
