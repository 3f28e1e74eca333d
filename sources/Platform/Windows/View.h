#pragma once

#include "Platform/Commands/CommandTarget.h"
#include "Platform/Windows/Document.h"

#include <QWidget>

#include <functional>

namespace platform {

class FrameWindow;
class View;
struct CreateContext;

// A class of views, for code that makes views without naming their class.
class ViewClass {
public:
    template <class Type>
    static ViewClass Of() {
        return ViewClass(
            [](const CreateContext& context, QWidget* parent) -> View* { return new Type(context, parent); });
    }

    View* Create(const CreateContext& context, QWidget* parent) const { return create(context, parent); }

private:
    using Creator = View* (*)(const CreateContext&, QWidget*);
    explicit ViewClass(Creator create) : create(create) {}

    Creator create;
};

// What a new view belongs to.
struct CreateContext {
    Document* document = nullptr;
    FrameWindow* frame = nullptr;
};

// A window that shows the document, or a part of it, inside a frame window.
class View : public QWidget, public CommandTarget {
    Q_OBJECT

public:
    View(const CreateContext& context, QWidget* parent);
    ~View() override;

    Document* GetDocument() const { return document; }
    FrameWindow* GetParentFrame() const; // the nearest one around the view, or null

    // Not in a bar at the side: whoever clicks there still means the view in the middle with menus and keys.
    virtual bool TakesCommands() const;

    // Tab is a command in the view. Elsewhere it moves the focus, whatever command has the key.
    virtual bool HasTabCommand() const { return false; }

    // Called once, when the windows around the view are complete.
    virtual void OnInitialUpdate() { OnUpdate(nullptr, 0, nullptr); }
    // The document has changed. The payload lives only as long as the call.
    virtual void OnUpdate(View* sender, int hint, Payload* payload);
    // The view has become, or is no longer, the one that gets the commands of its frame.
    virtual void OnActivateView(bool activate, View* activated, View* deactivated);

protected:
    // The view leaves its document and its frame, for good. All that the document owns is still there.
    virtual void OnLeave() {}
    void Leave(); // to be called by the destructor of a class that has OnLeave

private:
    friend class Document;
    friend class FrameWindow;

    Document* document;
    bool hasLeft = false;
};

} // namespace platform
