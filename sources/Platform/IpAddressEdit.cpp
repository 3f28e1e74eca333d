#include "Platform/IpAddressEdit.h"

#include <QHBoxLayout>
#include <QIntValidator>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>

#include <algorithm>

namespace platform {

IpAddressEdit::IpAddressEdit(QWidget* parent) : QFrame(parent) {
    auto* const row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(3);
    for (std::size_t index = 0; index < numbers.size(); ++index) {
        auto* const number = new QLineEdit(this);
        number->setValidator(new QIntValidator(0, 255, number));
        number->setAlignment(Qt::AlignHCenter);
        number->setFixedWidth(number->sizeHint().width() - 13 * number->fontMetrics().horizontalAdvance('x'));
        number->installEventFilter(this);
        connect(number, &QLineEdit::textEdited, this, [this, index] { OnEdited(index); });
        if (index > 0)
            row->addWidget(new QLabel(".", this));
        row->addWidget(number);
        numbers[index] = number;
    }
    row->addStretch();
    setFocusProxy(numbers.front());
}

IpAddressEdit::Address IpAddressEdit::GetAddress() const {
    Address address{};
    std::ranges::transform(numbers, address.begin(),
                           [](const QLineEdit* number) { return static_cast<std::uint8_t>(number->text().toUInt()); });
    return address;
}

void IpAddressEdit::SetAddress(const Address& address) {
    for (std::size_t index = 0; index < numbers.size(); ++index)
        numbers[index]->setText(QString::number(address[index]));
}

bool IpAddressEdit::eventFilter(QObject* object, QEvent* event) {
    if (event->type() == QEvent::KeyPress && static_cast<QKeyEvent*>(event)->text() == ".") {
        const auto here = std::ranges::find(numbers, object);
        if (here != numbers.end() && here + 1 != numbers.end() && !(*here)->text().isEmpty()) {
            here[1]->setFocus();
            here[1]->selectAll();
        }
        return true;
    }
    return QFrame::eventFilter(object, event);
}

void IpAddressEdit::OnEdited(std::size_t index) {
    if (numbers[index]->text().size() == 3 && index + 1 < numbers.size()) {
        numbers[index + 1]->setFocus();
        numbers[index + 1]->selectAll();
    }
    emit AddressChanged();
}

} // namespace platform
