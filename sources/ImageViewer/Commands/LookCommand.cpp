#include "ImageViewer/Commands/LookCommand.h"

#include "ImageViewer/Views/DMFrameView.h"
#include "LumedraGUI/Resources/CommandNames.h"

LookCommand::LookCommand(DMFrameView& view, unsigned command)
    : CCommand(GetCommandName(command)),
      frame(view.GetState().GetFrame()),
      view(&view),
      displaySet(view.GetDisplaySet() ? view.GetDisplaySet()->weak_from_this() : std::weak_ptr<DMDisplaySet>()) {}

DMViewPortPresentationState* LookCommand::FindState() const {
    return view ? view->FindState(displaySet.lock().get(), frame) : nullptr;
}

bool LookCommand::IsThere() const {
    const auto* const state = FindState();
    return state && IsStillSeenIn(*state);
}

void LookCommand::Apply(bool isDone) {
    DMViewPortPresentationState* const state = FindState();
    if (!state)
        return;
    Change(*state, isDone);
    AfterChange(*view, *state);
    if (state != &view->GetState())
        return;
    view->StayHere();
    view->Redraw();
}
