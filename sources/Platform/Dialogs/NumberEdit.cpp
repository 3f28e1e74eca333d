#include "Platform/Dialogs/NumberEdit.h"

#include <QValidator>

#include <algorithm>

namespace platform {

namespace {

// Blanks that come along when a number is copied from elsewhere are left out.
class DigitsOnly : public QValidator {
public:
    using QValidator::QValidator;

private:
    State validate(QString& text, int& cursor) const override {
        const auto isBlank = [](QChar letter) { return letter.isSpace(); };
        cursor -= static_cast<int>(std::count_if(text.begin(), text.begin() + cursor, isBlank));
        text.removeIf(isBlank);
        const bool isNumber = std::ranges::all_of(text, [](QChar letter) { return letter >= '0' && letter <= '9'; });
        return isNumber ? Acceptable : Invalid;
    }
};

} // namespace

NumberEdit::NumberEdit(QWidget* parent) : QLineEdit(parent) {
    setValidator(new DigitsOnly(this));
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

QSize NumberEdit::sizeHint() const {
    const int digits = fontMetrics().horizontalAdvance("00000000");
    const int frame = QLineEdit::sizeHint().width() - 17 * fontMetrics().horizontalAdvance('x');
    return {digits + frame, QLineEdit::sizeHint().height()};
}

} // namespace platform
