#include "ImageViewer/Commands/WindowChange.h"

#include "ImageViewer/Commands/LookCommand.h"
#include "ImageViewer/Views/DMFrameView.h"
#include "ImageViewer/Views/LinkedViews.h"
#include "LumedraGUI/Resources/CommandNames.h"
#include "LumedraInfrastructure/Undo/CCommandHistory.h"

class WindowChange::ViewportWindow : public LookCommand {
public:
    ViewportWindow(DMFrameView& view, unsigned command)
        : LookCommand(view, command), from(view.GetState().GetWindowLevel()), to(from) {}

    void Show(const DMWindowLevel& window) {
        if (view)
            view->ChangeWindowLevel(window.GetCenter(), window.GetWidth());
    }

    void ShowOwn() {
        if (view)
            Show(view->GetState().GetWindowOfImage());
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
        if (auto* const linked = dynamic_cast<DMFrameView*>(each);
            linked && linked->GetState().GetWindowLevel() == view.GetState().GetWindowLevel())
            windows.push_back(std::make_unique<ViewportWindow>(*linked, command));
}

WindowChange::~WindowChange() = default;

void WindowChange::Show(const DMWindowLevel& window) {
    for (const auto& each : windows)
        each->Show(window);
}

void WindowChange::ShowThoseOfImages() {
    for (const auto& each : windows)
        each->ShowOwn();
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
