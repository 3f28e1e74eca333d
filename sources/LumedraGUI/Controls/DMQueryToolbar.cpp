#include "LumedraGUI/Controls/DMQueryToolbar.h"

#include "Platform/Windows/FrameWindow.h"

#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QTimer>
#include <QVBoxLayout>

#include <utility>

namespace {

constexpr int editWidth = 150;

// A floating bar is a window of its own, so the way up leads over the parents and not over the windows.
platform::FrameWindow* FindFrame(QWidget* widget) {
    while (widget) {
        if (auto* frame = qobject_cast<platform::FrameWindow*>(widget))
            return frame;
        widget = widget->parentWidget();
    }
    return nullptr;
}

} // namespace

DMQueryToolbar::DMQueryToolbar(QWidget* parent) : QToolBar(parent) {
    setFocusPolicy(Qt::StrongFocus);
}

void DMQueryToolbar::CreateEditBox(unsigned command, const std::string& text) {
    queryCommand = command;
    auto* box = new QWidget(this);
    auto* label = new QLabel(QString::fromStdString(text), box);
    edit = new QLineEdit(box);
    edit->setFixedWidth(editWidth);
    edit->installEventFilter(this);
    label->setBuddy(edit);
    archive = new QLabel(box);
    archive->hide();

    auto* column = new QVBoxLayout(box);
    column->setContentsMargins(2, 0, 2, 0);
    column->setSpacing(1);
    column->addWidget(label);
    column->addWidget(edit);
    column->addWidget(archive);
    addWidget(box);
}

void DMQueryToolbar::NameArchive(const std::string& name) {
    archive->setText(QString::fromStdString("in " + name));
    archive->setHidden(name.empty());
}

bool DMQueryToolbar::HasFocus() const {
    return hasFocus() || (edit && edit->hasFocus());
}

std::string DMQueryToolbar::GetQueryText() const {
    return cancelled || !edit ? "" : edit->text().trimmed().toStdString();
}

void DMQueryToolbar::ComeForTyping(const QPoint& centre) {
    if (!former)
        former = Place{isHidden(), isFloating()};
    MakeWindow(Qt::Tool | Qt::WindowStaysOnTopHint); // else a report may cover it
    adjustSize();
    move(centre - rect().center());
    show();
    activateWindow();
    setFocus();
}

void DMQueryToolbar::GoBack() {
    edit->clearFocus(); // the keys are commands again
    if (!former)
        return;
    const Place place = *std::exchange(former, {});
    MakeWindow(place.isFloating ? Qt::Tool : Qt::Widget);
    setHidden(place.isHidden);
}

// As QToolBar itself does when the user drags it; the window then has a free place for it.
void DMQueryToolbar::MakeWindow(Qt::WindowFlags kind) {
    setWindowFlags(kind | Qt::FramelessWindowHint);
}

bool DMQueryToolbar::eventFilter(QObject* object, QEvent* event) {
    if (event->type() == QEvent::KeyPress || event->type() == QEvent::ShortcutOverride) {
        const int key = static_cast<QKeyEvent*>(event)->key();
        if (key == Qt::Key_Return || key == Qt::Key_Enter || key == Qt::Key_Escape) {
            event->accept(); // Escape would leave the full screen
            if (event->type() == QEvent::KeyPress)
                RunQuery(key == Qt::Key_Escape);
            return true;
        }
    }
    return QToolBar::eventFilter(object, event);
}

void DMQueryToolbar::focusInEvent(QFocusEvent* event) {
    QToolBar::focusInEvent(event);
    if (edit) {
        edit->setFocus();
        edit->selectAll();
    }
}

void DMQueryToolbar::RunQuery(bool cancel) {
    cancelled = cancel;
    edit->selectAll();
    // The command may take the bar away, so it runs when this key has been dealt with.
    if (platform::FrameWindow* frame = FindFrame(this))
        QTimer::singleShot(0, frame, [frame, command = queryCommand] { frame->OnCmdMsg(command); });
}
