#include "Platform/Windows/StayInFront.h"

#include <QApplication>
#include <QEvent>
#include <QMessageBox>
#include <QPointer>
#include <QWidget>
#include <QWindow>

#include <algorithm>
#include <utility>
#include <vector>

namespace platform {

namespace {

// The one that covers the monitor on which this window lies, or null
QWindow* FindFullScreenWindowBelow(const QWidget& window) {
    const auto windows = QApplication::topLevelWidgets();
    const auto found = std::ranges::find_if(windows, [&](const QWidget* other) {
        return other != &window && other->isVisible() && other->isFullScreen() &&
               other->geometry().contains(window.geometry().center());
    });
    return found == windows.end() ? nullptr : (*found)->windowHandle();
}

// The window to which the open dialog belongs, perhaps by way of others that are open behind it, or null
QWindow* FindDialogOwner() {
    QWindow* owner = QGuiApplication::modalWindow();
    while (owner && owner->isModal())
        owner = owner->transientParent();
    return owner;
}

class FrontKeeper : public QObject {
public:
    explicit FrontKeeper(QWidget& window) : QObject(&window), window(window) {
        window.setWindowFlag(Qt::WindowStaysOnTopHint);
        ComeToFront();
        qApp->installEventFilter(this);
        connect(qGuiApp, &QGuiApplication::applicationStateChanged, this, &FrontKeeper::UpdateLayers);
    }

    ~FrontKeeper() override { std::erase(keepers, this); }

private:
    bool eventFilter(QObject* object, QEvent* event) override {
        const bool isOwn = object == &window;
        if (isOwn && event->type() == QEvent::WindowBlocked)
            StayBehindDialog();
        else if (isOwn && event->type() == QEvent::WindowUnblocked)
            OnDialogClosed();
        else if (isOwn && event->type() == QEvent::Show)
            OnShow();
        else if (isOwn && (event->type() == QEvent::ZOrderChange || event->type() == QEvent::WindowActivate))
            OnRaise(); // also by a click, of which only the desktop knows
        else if (object == window.windowHandle() && event->type() == QEvent::Expose && !isLayerTold)
            TellLayerAgain();
        else if (event->type() == QEvent::WindowStateChange || (isOwn && event->type() == QEvent::WindowDeactivate))
            QMetaObject::invokeMethod(
                this, [this] { FollowFullScreen(); }, Qt::QueuedConnection);
        return false;
    }

    void OnShow() {
        fullScreenWindow = FindFullScreenWindowBelow(window);
        QWindow* const ownerOfDialog = FindDialogOwner();
        if (ownerOfDialog)
            dialogOwner = ownerOfDialog;
        // Without an owner it would belong to the dialog, too.
        BelongTo(fullScreenWindow ? fullScreenWindow.data() : ownerOfDialog);
        UpdateLayers();
        isLayerTold = false;
        QMetaObject::invokeMethod(this, &FrontKeeper::RaiseDialog, Qt::QueuedConnection);
    }

    void OnRaise() {
        ComeToFront();
        RaiseThoseInFront();
    }

    // Messages stay in front of the others.
    void ComeToFront() {
        std::erase(keepers, this);
        keepers.push_back(this);
        std::ranges::stable_partition(
            keepers, [](const FrontKeeper* keeper) { return !qobject_cast<QMessageBox*>(&keeper->window); });
    }

    // The desktop may forget it when a window is hidden and shown at once. By now it knows the window again, and puts
    // it in front of those that have been raised since.
    void TellLayerAgain() {
        isLayerTold = true;
        window.windowHandle()->setFlag(Qt::WindowStaysOnTopHint, false);
        UpdateLayers();
        RaiseThoseInFront();
    }

    void RaiseThoseInFront() const {
        for (auto next = std::ranges::find(keepers, this) + 1; next != keepers.end(); ++next) {
            QWindow* const other = (*next)->window.windowHandle();
            if (other && other->flags().testFlag(Qt::WindowStaysOnTopHint)) // or it would cover other programs
                other->raise();
        }
    }

    // Without an owner it belongs to all windows, and none comes in front of it when it is clicked. The desktop learns
    // it when the dialog is shown, so it is too late for one that was open before this window.
    void StayBehindDialog() {
        if (!dialogOwner) {
            dialogOwner = FindDialogOwner();
            if (dialogOwner)
                QGuiApplication::modalWindow()->setTransientParent(nullptr);
        }
        RaiseDialog();
    }

    // The desktop would give the keys to the window that was clicked last, such as this one.
    void OnDialogClosed() {
        UpdateLayers();
        QWindow* const next = std::exchange(dialogOwner, nullptr);
        if (next && QGuiApplication::applicationState() == Qt::ApplicationActive)
            next->requestActivate();
    }

    // It would wait unseen behind this window.
    static void RaiseDialog() {
        QWindow* const dialog = QGuiApplication::modalWindow();
        if (!dialog)
            return;
        dialog->setFlag(Qt::WindowStaysOnTopHint);
        dialog->raise();
    }

    // In full screen a window lies in front of all but those that belong to it. The desktop lets only dialogs do so.
    void BelongTo(QWindow* owner) {
        QWindow& own = *window.windowHandle();
        own.setFlags((own.flags() & ~Qt::WindowType_Mask) | (owner ? Qt::Dialog : Qt::Window));
        own.setTransientParent(owner);
        if (owner)
            LeaveKeysWhereTheyAre();
    }

    // The desktop learns it when the window is shown.
    void FollowFullScreen() {
        if (!window.isVisible() || fullScreenWindow == FindFullScreenWindowBelow(window))
            return;
        const bool wasWithoutActivating = window.testAttribute(Qt::WA_ShowWithoutActivating);
        const QPoint place = window.pos();
        window.setAttribute(Qt::WA_ShowWithoutActivating);
        window.hide();
        window.show();
        window.move(place);
        window.setAttribute(Qt::WA_ShowWithoutActivating, wasWithoutActivating);
    }

    // The desktop gives them to a window that belongs to the one in use, whether it wants them or not.
    void LeaveKeysWhereTheyAre() {
        const QPointer<QWidget> active = QApplication::activeWindow();
        if (active && active != &window && window.testAttribute(Qt::WA_ShowWithoutActivating))
            QMetaObject::invokeMethod(
                active, [active] { active->activateWindow(); }, Qt::QueuedConnection);
    }

    // In their order, as each comes to the front of its new layer
    static void UpdateLayers() {
        const bool wouldHideDialog = FindDialogOwner();
        const bool isFirst = QGuiApplication::applicationState() == Qt::ApplicationActive && !wouldHideDialog;
        for (const FrontKeeper* const keeper : keepers)
            if (QWindow* const window = keeper->window.windowHandle())
                window->setFlag(Qt::WindowStaysOnTopHint, isFirst);
    }

    static inline std::vector<FrontKeeper*> keepers; // that of the window in front is the last

    QWidget& window;
    bool isLayerTold = false;           // since it was shown
    QPointer<QWindow> fullScreenWindow; // below this one when it was shown
    QPointer<QWindow> dialogOwner;      // the dialog that is open may belong to all windows by now
};

} // namespace

void StayInFront(QWidget& window) {
    new FrontKeeper(window);
}

} // namespace platform
