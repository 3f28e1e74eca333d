#pragma once

#include "ImageViewer/Views/MouseTool.h"
#include "Platform/Commands/CommandTarget.h"

#include <QCursor>

#include <memory>
#include <optional>

class DMFrameView;

namespace platform {
class Payload;
}

// One thing that a viewport can do: a group of commands, and whatever has to go with them. The viewport tells its
// groups what happens to it, in the order in which its constructor lists them.
class ViewportCommands : public platform::CommandTarget {
public:
    explicit ViewportCommands(DMFrameView& view) : view(view) {}

    // The viewport is about to show another frame, or to close. The frame and its image are still there.
    virtual void OnLeavingFrame() {}
    virtual void SaveChanges() {}    // of the image, which are stored by themselves as soon as another is shown
    virtual void OnFrameChanged() {} // another one is shown, or none
    // See ViewHints.h. Comes before the viewport follows the hint: at ElementsRemoved, images are still there.
    virtual void OnUpdate(int /*hint*/, platform::Payload*) {}

    virtual void OnPress() {} // a mouse button, on the picture
    // What the button does until it is released. Null leaves it to the next group.
    virtual std::unique_ptr<MouseTool> TakeMouse(Qt::MouseButton, POINT, Qt::KeyboardModifiers) { return nullptr; }
    virtual void OnClick(Qt::KeyboardModifiers) {} // on the picture, with the left button
    // The mouse is here now, whatever it does; none: it has left the viewport.
    virtual void OnPointer(std::optional<POINT>) {}
    // The mouse moves, and no button is down. True: no other group is asked.
    virtual bool Hover(POINT) { return false; }
    // What the left button would do where the mouse was last. None leaves it to the next group.
    virtual std::optional<QCursor> GetCursor() const { return std::nullopt; }

    // Escape leads out of whatever is under way.
    virtual bool IsUnderWay() const { return false; }
    virtual void Abandon() {}

    virtual void Paint(QPainter&) const {} // over the picture, each time the viewport is painted

protected:
    DMFrameView& view;
};
