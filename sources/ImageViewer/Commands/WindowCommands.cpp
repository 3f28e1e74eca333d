#include "ImageViewer/Commands/WindowCommands.h"

#include "ImageViewer/Commands/LookCommand.h"
#include "ImageViewer/Commands/WindowChange.h"
#include "ImageViewer/Dialogs/DMConfigureHologicLUTDialog.h"
#include "ImageViewer/Views/DMFrameView.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "LumedraInfrastructure/Undo/CCommandHistory.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Settings/RegistryStore.h"
#include "StudyDataModel/Looks/DMWindowLevelManager.h"

namespace {

class InvertCommand : public LookCommand {
public:
    explicit InvertCommand(DMFrameView& view) : LookCommand(view, command::Invert) {}

private:
    void Change(DMViewPortPresentationState& state, bool) override {
        inverted = !state.IsInverted();
        state.SetInverted(inverted);
    }

    bool IsStillSeenIn(const DMViewPortPresentationState& state) const override {
        return state.IsInverted() == inverted;
    }

    bool inverted = false;
};

} // namespace

const platform::CommandMap& WindowCommands::GetCommandMap() const {
    using Commands = WindowCommands;
    static const platform::CommandMap map(
        CommandTarget::GetCommandMap(),
        {
            {command::Invert, &Commands::OnInvert, &Commands::OnUpdateInvert},
            {command::ImageDefaultWindow, &Commands::OnDefaultWindow, &Commands::OnUpdateWindow},
            {{command::FirstWindowLevelPreset, command::LastWindowLevelPreset},
             &Commands::OnPreset,
             &Commands::OnUpdateWindow},
            {command::HologicLut, &Commands::OnHologicLut, &Commands::OnUpdateHologicLut},
        });
    return map;
}

void WindowCommands::OnInvert() {
    CCommandHistory::Instance().Execute(std::make_unique<InvertCommand>(view));
}

void WindowCommands::OnUpdateInvert(platform::CommandState& state) {
    state.enabled = view.GetState().GetFrame().IsValid();
    state.checked = state.enabled && view.GetState().IsInverted();
}

void WindowCommands::OnDefaultWindow() {
    auto change = std::make_unique<WindowChange>(view, command::ImageDefaultWindow);
    change->ShowThoseOfImages();
    WindowChange::Record(std::move(change));
}

void WindowCommands::OnPreset(unsigned id) {
    const auto& presets = view.GetLumedraDocument().GetWindowLevelManager().GetManagedObjects();
    const std::size_t index = id - command::FirstWindowLevelPreset;
    if (index >= presets.size())
        return;
    auto change = std::make_unique<WindowChange>(view, command::FirstWindowLevelPreset); // its name stands for all
    change->Show(dynamic_cast<const DMWindowLevel&>(*presets[index]));
    WindowChange::Record(std::move(change));
}

// It is the same for all such images, wherever they are shown.
void WindowCommands::OnHologicLut() {
    const auto apply = [this](const DMHologicLUTSetting& setting) {
        if (const int result = setting.Write(); result != platform::ERROR_SUCCESS)
            return TellRefusedWrite(result, "Failed writing the Hologic LUT to registry.\n");
        for (platform::View* const each : view.GetDocument()->GetViews())
            if (auto* const other = dynamic_cast<DMFrameViewBase*>(each);
                other && other->GetState().GetMediator().IsHologicProcessingImage()) {
                other->GetState().RenewMediator();
                other->Redraw();
            }
    };
    DMConfigureHologicLUTDialog(DMHologicLUTSetting::Read(), apply, &view).DoModal();
}

void WindowCommands::OnUpdateHologicLut(platform::CommandState& state) {
    state.enabled = view.GetState().GetMediator().IsHologicProcessingImage();
}

// Colours have no window.
void WindowCommands::OnUpdateWindow(platform::CommandState& state) {
    const DMFrame& frame = view.GetState().GetFrame();
    state.enabled = frame.IsValid() && !frame.IsColor();
}
