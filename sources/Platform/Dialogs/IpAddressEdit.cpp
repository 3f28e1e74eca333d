#include "Platform/Dialogs/IpAddressEdit.h"

#include <QRegularExpression>
#include <QStringList>

namespace platform {

IpAddressEdit::IpAddressEdit(QWidget* parent) : QLineEdit(parent) {
    setPlaceholderText("192.168.1.50");
}

std::optional<IpAddressEdit::Address> IpAddressEdit::GetAddress() const {
    static const QRegularExpression form("^\\d{1,3}([.,]\\d{1,3}){3}$");
    static const QRegularExpression separators("[.,]");
    const QString typed = text().trimmed();
    if (!form.match(typed).hasMatch())
        return std::nullopt;
    Address address{};
    auto number = address.begin();
    for (const QString& part : typed.split(separators)) {
        if (part.toInt() > 255)
            return std::nullopt;
        *number++ = static_cast<std::uint8_t>(part.toInt());
    }
    return address == Address() ? std::nullopt : std::optional(address);
}

void IpAddressEdit::SetAddress(const Address& address) {
    QStringList numbers;
    for (const int number : address)
        numbers.append(QString::number(number));
    setText(address == Address() ? QString() : numbers.join('.'));
}

} // namespace platform
