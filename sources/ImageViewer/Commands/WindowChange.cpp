#include "ImageViewer/Commands/WindowChange.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "ImageViewer/Commands/LookCommand.h"
#include "ImageViewer/Views/DMFrameView.h"
#include "ImageViewer/Views/LinkedViews.h"
#include "LumedraGUI/Resources/CommandNames.h"
#include "LumedraInfrastructure/Undo/CCommandHistory.h"

namespace {

bool LooksLike(const DMFrameView& view, const DMFrameView& other) {
    const auto getModality = [](const DMFrameView& each) {
        return each.GetState().GetFrame().GetAttributeValue(tag::Modality, Relatives::Ancestors);
    };
    return view.GetState().GetWindowLevel() == other.GetState().GetWindowLevel() &&
           getModality(view) == getModality(other);
}

} // namespace

class WindowChange::ViewportWindow : public LookCommand {
public:
    ViewportWindow(DMFrameView& view, unsigned command)
        : LookCommand(view, command), from(view.GetState().GetWindowLevel()), to(from) {}

    void Show(double centre, double width) {
        if (view)
            view->ChangeWindowLevel(centre, width);
    }

    bool TakeNewWindow() {
        if (const auto* const state = FindState())
            to = state->GetWindowLevel();
        return !(to == from);
    }

private:
    void Change(DMViewPortPresentationState& state, bool isDone) override { state.SetWindowLevel(isDone ? to : from); }

    const DMWindowLevel from;
    DMWindowLevel to;
};

WindowChange::WindowChange(DMFrameView& view, unsigned command) : CCommand(GetCommandName(command)) {
    windows.push_back(std::make_unique<ViewportWindow>(view, command));
    for (DMFrameViewBase* const each : FindLinkedViews(view))
        if (auto* const linked = dynamic_cast<DMFrameView*>(each); linked && LooksLike(*linked, view))
            windows.push_back(std::make_unique<ViewportWindow>(*linked, command));
}

WindowChange::~WindowChange() = default;

void WindowChange::Show(double centre, double width) {
    for (const auto& window : windows)
        window->Show(centre, width);
}

void WindowChange::Record(std::unique_ptr<WindowChange> change) {
    std::erase_if(change->windows, [](const auto& window) { return !window->TakeNewWindow(); });
    if (!change->windows.empty())
        CCommandHistory::Instance().AddCommand(std::move(change));
}

void WindowChange::Execute() {
    for (const auto& window : windows)
        window->Execute();
}

void WindowChange::Unexecute() {
    for (const auto& window : windows)
        window->Unexecute();
}
