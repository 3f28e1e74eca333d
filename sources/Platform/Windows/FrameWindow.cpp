#include "Platform/Windows/FrameWindow.h"

#include "Platform/Commands/CommandActions.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Windows/FindAround.h"
#include "Platform/Windows/View.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QMenuBar>
#include <QPointer>

#include <utility>

namespace platform {

namespace {

QPointer<FrameWindow> mainFrame;

// The desktop activates a window a little later than it is asked to.
struct {
    QPointer<QWidget> window;
    QElapsedTimer time;
} broughtToFront;
constexpr int longestActivation = 1000; // ms

// Gives the focus back to where it was before the first menu, also when another one is opened by its key meanwhile.
class MenuBar : public QMenuBar {
public:
    using QMenuBar::QMenuBar;

private:
    bool event(QEvent* event) override {
        if (event->type() == QEvent::Shortcut && hasFocus()) {
            QKeyEvent escape(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier);
            keyPressEvent(&escape);
        }
        return QMenuBar::event(event);
    }
};

} // namespace

FrameWindow::FrameWindow(QWidget* parent)
    : QMainWindow(parent), actions(std::make_unique<CommandActions>(*this, *this)) {
    setMenuBar(new MenuBar(this));
    connect(qApp, &QApplication::focusChanged, this, Guarded([this](QWidget*, QWidget* focused) {
                View* const view = FindAround<View>(focused);
                if (view && view->GetParentFrame() == this && view->TakesCommands())
                    SetActiveView(view);
            }));
}

FrameWindow::~FrameWindow() {
    // The windows inside end with the base class and may still move the focus.
    disconnect(qApp, nullptr, this, nullptr);
}

void FrameWindow::SetActiveView(View* view, bool notify) {
    if (view == activeView)
        return;
    View* const previous = std::exchange(activeView, view);
    if (!notify)
        return;
    if (previous)
        previous->OnActivateView(false, view, previous);
    if (view && view == activeView)
        view->OnActivateView(true, view, previous);
}

void FrameWindow::InitialUpdate(bool makeVisible) {
    for (View* view : findChildren<View*>())
        view->OnInitialUpdate();
    OnUpdateFrameTitle();
    if (makeVisible)
        show();
}

void FrameWindow::PlaceCentralWidget(QWidget& widget) {
    setCentralWidget(&widget);
    widget.show();
}

void FrameWindow::DiscardCentralWidget() {
    QWidget* const widget = centralWidget();
    if (!widget)
        return;
    for (View* view : widget->findChildren<View*>())
        view->Leave();
    if (auto* const view = qobject_cast<View*>(widget))
        view->Leave();
    takeCentralWidget()->deleteLater();
}

bool FrameWindow::OnCmdMsg(unsigned id, int code, const std::any& extra) {
    for (View* view = activeView; view; view = FindAround<View>(view->parentWidget())) {
        if (view->OnCmdMsg(id, code, extra))
            return true;
    }
    if (CommandTarget::OnCmdMsg(id, code, extra))
        return true;
    CommandTarget* const application = GetApplicationTarget();
    return application && application->OnCmdMsg(id, code, extra);
}

bool FrameWindow::PreTranslateKey(QKeyEvent& event) {
    return actions->ExecuteKeypadCommand(event);
}

bool FrameWindow::event(QEvent* event) {
    // Asked before the key becomes a command, when no control wants it for itself.
    if (event->type() == QEvent::ShortcutOverride) {
        const int key = static_cast<const QKeyEvent&>(*event).key();
        const View* const view = FindAround<View>(QApplication::focusWidget());
        if ((key == Qt::Key_Tab || key == Qt::Key_Backtab) && !(view && view->HasTabCommand())) {
            event->accept();
            return true;
        }
    }
    return QMainWindow::event(event);
}

void FrameWindow::ForgetView(const View& view) {
    if (activeView == &view)
        activeView = nullptr;
}

FrameWindow* GetMainFrame() {
    return mainFrame;
}

void SetMainFrame(FrameWindow* frame) {
    mainFrame = frame;
}

QWidget* GetWindowInUse() {
    if (QWidget* const modal = QApplication::activeModalWidget())
        return modal;
    const auto& [next, time] = broughtToFront;
    if (next && next->isVisible() && !time.hasExpired(longestActivation))
        return next;
    QWidget* const active = QApplication::activeWindow();
    if (active && !active->testAttribute(Qt::WA_DeleteOnClose)) // or it would take what belongs to it along
        return active;
    return mainFrame && mainFrame->isVisible() ? mainFrame : nullptr;
}

void BringToFront(QWidget& window) {
    window.raise();
    window.activateWindow();
    broughtToFront.window = &window;
    broughtToFront.time.start();
}

} // namespace platform
