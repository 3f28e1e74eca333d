#include "Platform/View.h"

#include "Platform/FrameWindow.h"

namespace platform {

View::View(const CreateContext& context, QWidget* parent) : QWidget(parent), document(context.document) {
    setFocusPolicy(Qt::StrongFocus);
    if (document)
        document->AddView(*this);
}

View::~View() {
    if (FrameWindow* frame = GetParentFrame())
        frame->ForgetView(*this);
    if (document)
        document->RemoveView(*this);
}

FrameWindow* View::GetParentFrame() const {
    for (QWidget* widget = parentWidget(); widget; widget = widget->parentWidget()) {
        if (auto* frame = qobject_cast<FrameWindow*>(widget))
            return frame;
    }
    return nullptr;
}

void View::OnUpdate(View*, int, Payload*) {
    update();
}

void View::OnActivateView(bool, View*, View*) {}

} // namespace platform
