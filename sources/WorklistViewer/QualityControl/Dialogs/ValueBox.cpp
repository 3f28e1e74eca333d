#include "WorklistViewer/QualityControl/Dialogs/ValueBox.h"

#include "Platform/Dialogs/ControlText.h"

#include <QStyleOptionButton>
#include <QStylePainter>

void ValueBox::SetValue(const std::string& value) {
    platform::SetControlText(*this, value);
    setToolTip(QString::fromStdString(value));
}

QSize ValueBox::sizeHint() const {
    return {28 * fontMetrics().averageCharWidth(), QCheckBox::sizeHint().height()};
}

void ValueBox::paintEvent(QPaintEvent*) {
    QStylePainter painter(this);
    QStyleOptionButton option;
    initStyleOption(&option);
    const QRect room = style()->subElementRect(QStyle::SE_CheckBoxContents, &option, this);
    option.text = fontMetrics().elidedText(option.text, Qt::ElideRight, room.width(), Qt::TextShowMnemonic);
    painter.drawControl(QStyle::CE_CheckBox, option);
}
