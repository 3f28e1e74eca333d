#include "Platform/Windows/Document.h"

#include "Platform/Windows/FrameWindow.h"
#include "Platform/Windows/View.h"

#include <algorithm>
#include <exception>

namespace platform {

Document::~Document() {
    for (View* view : views)
        view->document = nullptr;
}

bool Document::OnNewDocument() {
    SetModifiedFlag(false);
    return true;
}

void Document::SetTitle(const std::string& newTitle) {
    title = newTitle;
    for (const View* view : views) {
        if (FrameWindow* frame = view->GetParentFrame())
            frame->OnUpdateFrameTitle();
    }
}

void Document::UpdateAllViews(View* sender, int hint, Payload* payload) {
    std::exception_ptr failure;
    // Views may come and go while the others are told.
    const std::vector<View*> told = views;
    for (View* view : told) {
        if (view == sender || std::ranges::find(views, view) == views.end())
            continue;
        try {
            view->OnUpdate(sender, hint, payload);
        } catch (...) {
            if (!failure)
                failure = std::current_exception();
        }
    }
    if (failure)
        std::rethrow_exception(failure);
}

void Document::AddView(View& view) {
    views.push_back(&view);
}

void Document::RemoveView(View& view) {
    std::erase(views, &view);
}

} // namespace platform
