#include "ImageViewer/Commands/WindowChange.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "ImageViewer/Commands/LookCommand.h"
#include "ImageViewer/Views/DMFrameView.h"
#include "ImageViewer/Views/LinkedViews.h"
#include "LumedraGUI/Resources/CommandNames.h"
#include "LumedraInfrastructure/Undo/CCommandHistory.h"

#include <cmath>

namespace {

bool AreEqual(double one, double other) {
    constexpr double visible = 0.005; // of the width of a window
    return std::abs(one - other) < visible;
}

// Of a window's centre that makes the picture darker
double GetDirection(const DMFrameView& view) {
    return view.GetState().GetMediator().ShowsHighValuesDark() ? -1 : 1;
}

// What the user has made of the window that a radiograph came with, in widths of that one.
std::optional<DMWindowLevel> FindChangeOfOwnWindow(const DMFrameView& view) {
    const DMFrame& frame = view.GetState().GetFrame();
    const DMWindowLevel own = frame.GetWindowLevel(), shown = view.GetState().GetWindowLevel();
    if (frame.IsStackModality() || own.GetWidth() <= 0)
        return std::nullopt;
    return DMWindowLevel(GetDirection(view) * (shown.GetCenter() - own.GetCenter()) / own.GetWidth(),
                         shown.GetWidth() / own.GetWidth());
}

std::string GetModality(const DMFrameView& view) {
    return view.GetState().GetFrame().GetAttributeValue(tag::Modality, Relatives::Ancestors).value_or("");
}

// What is dark in one MR or PET may be bright in another one of the same tissue: their windows are compared by their
// proportion. Densities are the same in all CTs.
bool HasRelativeValues(const DMFrameView& view) {
    return view.GetState().GetFrame().IsStackModality() && GetModality(view) != "CT";
}

// Radiographs also do when each has its own window, which depends on how it was exposed.
bool LooksLike(const DMFrameView& view, const DMFrameView& other) {
    if (GetModality(view) != GetModality(other))
        return false;
    if (HasRelativeValues(view) || view.GetState().GetWindowLevel() == other.GetState().GetWindowLevel())
        return true;
    const auto change = FindChangeOfOwnWindow(view), otherChange = FindChangeOfOwnWindow(other);
    return change && otherChange && AreEqual(change->GetCenter(), otherChange->GetCenter()) &&
           AreEqual(change->GetWidth(), otherChange->GetWidth());
}

} // namespace

class WindowChange::ViewportWindow : public LookCommand {
public:
    ViewportWindow(DMFrameView& view, unsigned command)
        : LookCommand(view, command), direction(GetDirection(view)), from(view.GetState().GetWindowLevel()), to(from) {}

    void Show(const DMWindowLevel& window) {
        if (view)
            view->ChangeWindowLevel(window.GetCenter(), window.GetWidth());
    }

    // As that viewport changes to this window, measured in the width of its own
    void Follow(const ViewportWindow& leader, const DMWindowLevel& window) {
        if (from == leader.from && direction == leader.direction)
            return Show(window);
        const double scale = from.GetWidth() / leader.from.GetWidth(),
                     distance = direction * leader.direction * (window.GetCenter() - leader.from.GetCenter());
        Show({from.GetCenter() + scale * distance, scale * window.GetWidth()});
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

    const double direction;
    const DMWindowLevel from;
    DMWindowLevel to;
};

WindowChange::WindowChange(DMFrameView& view, unsigned command)
    : CCommand(GetCommandName(command)), areRelative(HasRelativeValues(view)) {
    windows.push_back(std::make_unique<ViewportWindow>(view, command));
    for (DMFrameViewBase* const each : FindLinkedViews(view))
        if (auto* const linked = dynamic_cast<DMFrameView*>(each); linked && LooksLike(*linked, view))
            windows.push_back(std::make_unique<ViewportWindow>(*linked, command));
}

WindowChange::~WindowChange() = default;

void WindowChange::Show(const DMWindowLevel& window) {
    for (const auto& each : windows)
        each->Follow(*windows.front(), window);
}

void WindowChange::ShowPreset(const DMWindowLevel& preset) {
    if (areRelative)
        return Show(preset);
    for (const auto& each : windows)
        each->Show(preset);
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
