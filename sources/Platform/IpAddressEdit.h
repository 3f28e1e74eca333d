#pragma once

#include <QFrame>

#include <array>
#include <cstdint>

class QLineEdit;

namespace platform {

// An edit for the four numbers of an IPv4 address. A dot or a third digit leads to the next number.
class IpAddressEdit : public QFrame {
    Q_OBJECT

public:
    using Address = std::array<std::uint8_t, 4>;

    explicit IpAddressEdit(QWidget* parent = nullptr);

    Address GetAddress() const; // an empty number counts as 0
    void SetAddress(const Address& address);

signals:
    void AddressChanged();

private:
    bool eventFilter(QObject* object, QEvent* event) override;
    void OnEdited(std::size_t index);

    std::array<QLineEdit*, 4> numbers{};
};

} // namespace platform
