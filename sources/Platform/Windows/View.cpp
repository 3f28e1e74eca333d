#include "Platform/Windows/View.h"

#include "Platform/Windows/FindAround.h"
#include "Platform/Windows/FrameWindow.h"

#include <QDockWidget>

namespace platform {

View::View(const CreateContext& context, QWidget* parent) : QWidget(parent), document(context.document) {
    setFocusPolicy(Qt::StrongFocus);
    if (document)
        document->AddView(*this);
}

View::~View() {
    Leave();
}

void View::Leave() {
    if (std::exchange(hasLeft, true))
        return;
    OnLeave();
    if (FrameWindow* frame = GetParentFrame())
        frame->ForgetView(*this);
    if (document)
        document->RemoveView(*this);
}

FrameWindow* View::GetParentFrame() const {
    return FindAround<FrameWindow>(parentWidget());
}

bool View::TakesCommands() const {
    return !FindAround<QDockWidget>(parentWidget());
}

void View::OnUpdate(View*, int, Payload*) {
    update();
}

void View::OnActivateView(bool, View*, View*) {}

} // namespace platform
