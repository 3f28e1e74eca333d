#include "ReportListControl/CReportEditCtrl.h"

#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Commands/KeyCodes.h"
#include "ReportListControl/CReportCtrl.h"

#include <QKeyEvent>

namespace {

constexpr int minimalTextWidth = 10; // beside the button
constexpr int edge = 3;              // from the border of a field to its text

bool EndsEdit(int key) {
    return key == Qt::Key_Tab || key == Qt::Key_Backtab || key == Qt::Key_Return || key == Qt::Key_Enter ||
           key == Qt::Key_Escape;
}

// The field has no use for them, and the list below must not move.
bool MovesRows(int key) {
    return key == Qt::Key_Up || key == Qt::Key_Down || key == Qt::Key_PageUp || key == Qt::Key_PageDown;
}

} // namespace

CReportEditCtrl::CReportEditCtrl(CReportCtrl& list, const structEDITNOTIFY& edit, QRect place)
    : QLineEdit(list.viewport()), list(list), edit(edit) {
    // As high as the cell, whatever the theme gives other fields.
    setStyleSheet("CReportEditCtrl { min-height: 0; padding: 0; border-radius: 0; }");
    const int side = place.height();
    if (edit.hasButton && place.width() > side + minimalTextWidth) {
        place.setWidth(place.width() - side);
        button = new QPushButton("...", list.viewport());
        button->setStyleSheet("min-width: 0; min-height: 0; padding: 0; border-color: palette(mid);");
        button->setGeometry(place.right() + 1, place.top(), side, side);
        button->setFocusProxy(this); // the editor keeps the keyboard; Alt+Down presses the button
        connect(button, &QPushButton::clicked, this, platform::Guarded([this] { OnButton(); }));
        button->show();
    }
    setGeometry(place.adjusted(-edge, 0, 0, 0)); // the text stays where it is
    setText(QString::fromStdString(edit.text));
}

CReportEditCtrl::~CReportEditCtrl() {
    delete button;
}

void CReportEditCtrl::ApplyKey(QKeyEvent* key) {
    if (!key || key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter) {
        end(false);
    } else if (key->key() == Qt::Key_Backspace) {
        end(false);
        backspace();
    } else {
        selectAll();
        if (!platform::IsListKey(*key))
            insert(key->text());
    }
}

bool CReportEditCtrl::event(QEvent* event) {
    const bool isPress = event->type() == QEvent::KeyPress;
    if (isPress || event->type() == QEvent::ShortcutOverride) {
        auto& key = static_cast<QKeyEvent&>(*event);
        const bool pressesButton = button && key.key() == Qt::Key_Down && key.modifiers() & Qt::AltModifier;
        if (pressesButton || EndsEdit(key.key()) || MovesRows(key.key())) {
            key.accept();
            if (isPress && pressesButton)
                OnButton();
            else if (isPress && EndsEdit(key.key()))
                list.EndEdit(key.key() != Qt::Key_Escape, key.key());
            return true;
        }
    }
    return QLineEdit::event(event);
}

void CReportEditCtrl::focusOutEvent(QFocusEvent* event) {
    QLineEdit::focusOutEvent(event);
    if (list.editor == this && event->reason() != Qt::PopupFocusReason) // not for the field's own menu
        list.EndEdit(true);
}

void CReportEditCtrl::OnButton() {
    structEDITNOTIFY answer = edit;
    answer.editor = this;
    answer.text = text().toStdString();
    if (list.Notify(ReportNotifyEditButton, &ReportListener::OnEditButton, answer))
        setText(QString::fromStdString(answer.text));
    setFocus();
}
