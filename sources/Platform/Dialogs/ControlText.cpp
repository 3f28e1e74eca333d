#include "Platform/Dialogs/ControlText.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QMetaProperty>
#include <QPlainTextEdit>
#include <QTextEdit>

namespace platform {

namespace {

// Buttons and group boxes take a single "&" for the mark of a mnemonic.
QString WithoutMnemonic(QString text) {
    return text.replace("&&", "&");
}

QString AsCaption(QString text) {
    return text.replace("&", "&&");
}

// What the user changes in a slider, spin box or date edit.
QMetaProperty GetValue(const QWidget& control) {
    return control.metaObject()->userProperty();
}

QString GetText(const QWidget& control) {
    if (const auto* edit = qobject_cast<const QLineEdit*>(&control))
        return edit->text();
    if (const auto* edit = qobject_cast<const QPlainTextEdit*>(&control))
        return edit->toPlainText();
    if (const auto* edit = qobject_cast<const QTextEdit*>(&control))
        return edit->toPlainText();
    if (const auto* label = qobject_cast<const QLabel*>(&control))
        return label->text();
    if (const auto* button = qobject_cast<const QAbstractButton*>(&control))
        return WithoutMnemonic(button->text());
    if (const auto* box = qobject_cast<const QGroupBox*>(&control))
        return WithoutMnemonic(box->title());
    if (const auto* combo = qobject_cast<const QComboBox*>(&control))
        return combo->currentText();
    if (const auto* list = qobject_cast<const QListWidget*>(&control))
        return list->currentItem() ? list->currentItem()->text() : QString();
    return GetValue(control).read(&control).toString();
}

void SelectEntry(QListWidget& list, const QString& text) {
    const auto found = list.findItems(text, Qt::MatchFixedString | Qt::MatchCaseSensitive);
    list.setCurrentItem(found.isEmpty() ? nullptr : found.first());
}

} // namespace

std::string GetControlText(const QWidget& control) {
    return GetText(control).toStdString();
}

void SetControlText(QWidget& control, const std::string& newText) {
    const QString text = QString::fromStdString(newText);
    if (auto* edit = qobject_cast<QLineEdit*>(&control))
        edit->setText(text);
    else if (auto* edit = qobject_cast<QPlainTextEdit*>(&control))
        edit->setPlainText(text);
    else if (auto* edit = qobject_cast<QTextEdit*>(&control))
        edit->setPlainText(text);
    else if (auto* label = qobject_cast<QLabel*>(&control))
        label->setText(text);
    else if (auto* button = qobject_cast<QAbstractButton*>(&control))
        button->setText(AsCaption(text));
    else if (auto* box = qobject_cast<QGroupBox*>(&control))
        box->setTitle(AsCaption(text));
    else if (auto* combo = qobject_cast<QComboBox*>(&control))
        combo->isEditable() ? combo->setCurrentText(text) : combo->setCurrentIndex(combo->findText(text));
    else if (auto* list = qobject_cast<QListWidget*>(&control))
        SelectEntry(*list, text);
    else
        GetValue(control).write(&control, text);
}

bool HasControlText(const QWidget& control) {
    return qobject_cast<const QLabel*>(&control) || GetValue(control).isValid();
}

} // namespace platform
