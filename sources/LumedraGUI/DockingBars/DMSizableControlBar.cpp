#include "LumedraGUI/DockingBars/DMSizableControlBar.h"

#include "Platform/Windows/FrameWindow.h"

#include <QEvent>

DMSizableControlBar::DMSizableControlBar(platform::FrameWindow& frame, const platform::ViewClass& viewClass,
                                         platform::Document* document, const std::string& caption, unsigned id)
    : QDockWidget(QString::fromStdString(caption), &frame), view(viewClass.Create({document, &frame}, this)) {
    setObjectName(QString::number(id));
    setWidget(view);
    frame.installEventFilter(this);
    // It would float right where it was docked: still looking docked, it would hide what moves to its place.
    connect(this, &QDockWidget::topLevelChanged, this, [this](bool isFloating) {
        if (isFloating && isVisible())
            move(parentWidget()->geometry().center() - rect().center());
    });
}

// Window managers keep a floating bar above its window only if the window was there first.
bool DMSizableControlBar::eventFilter(QObject* object, QEvent* event) {
    const auto showAgain = [this] {
        if (isFloating() && isVisible()) {
            hide();
            show();
        }
    };
    if (event->type() == QEvent::Show && object == parent())
        QMetaObject::invokeMethod(this, showAgain, Qt::QueuedConnection);
    return QDockWidget::eventFilter(object, event);
}
