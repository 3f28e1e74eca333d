#include "Platform/NumberEdit.h"

#include <QRegularExpressionValidator>

namespace platform {

NumberEdit::NumberEdit(QWidget* parent) : QLineEdit(parent) {
    setValidator(new QRegularExpressionValidator(QRegularExpression("[0-9]*"), this));
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

QSize NumberEdit::sizeHint() const {
    const int digits = fontMetrics().horizontalAdvance("00000000");
    const int frame = QLineEdit::sizeHint().width() - 17 * fontMetrics().horizontalAdvance('x');
    return {digits + frame, QLineEdit::sizeHint().height()};
}

} // namespace platform
