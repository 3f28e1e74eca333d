#pragma once

#include "Platform/Commands/CommandTarget.h"
#include "Platform/Commands/KeyTranslator.h"

#include <QMainWindow>

#include <memory>

namespace platform {

class CommandActions;
class Document;
class View;

// A top-level window with menus, bars and views. One of its views is active: it gets the commands first, then the views
// around it, the window itself, and the application.
class FrameWindow : public QMainWindow, public CommandTarget, public KeyTranslator {
    Q_OBJECT

public:
    explicit FrameWindow(QWidget* parent = nullptr);
    ~FrameWindow() override;

    View* GetActiveView() const { return activeView; }
    // A view that takes commands also becomes active when it, or something in it, gets the keyboard focus.
    void SetActiveView(View* view, bool notify = true);

    // Calls OnInitialUpdate of all views inside, then shows the window if asked to.
    void InitialUpdate(bool makeVisible);
    virtual void OnUpdateFrameTitle() {}

    // Shown at once: the side bars would take the place of a hidden one, and keep it.
    void PlaceCentralWidget(QWidget& widget);
    // Takes out the central widget. The views in it are hidden, and leave the document, at once; they are deleted when
    // the event that is being handled has ended, for one of them may have asked for this.
    void DiscardCentralWidget();

    // The window's menus, buttons and keys.
    CommandActions& GetActions() const { return *actions; }

    bool OnCmdMsg(unsigned id, int code = 0, const std::any& extra = {}) override;
    bool PreTranslateKey(QKeyEvent& event) override;

protected:
    bool event(QEvent* event) override;

private:
    friend class View;
    void ForgetView(const View& view);

    View* activeView = nullptr;
    std::unique_ptr<CommandActions> actions;
};

// The window that speaks for the program: it comes to the front when the program is called. Null when there is none, or
// no longer.
FrameWindow* GetMainFrame();
void SetMainFrame(FrameWindow* frame);

// The window in front of which a question belongs: where the user is at work, else the main one.
QWidget* GetWindowInUse();
void BringToFront(QWidget& window); // which is the one in use from then on

} // namespace platform
