#pragma once

#include <QLineEdit>

#include <array>
#include <cstdint>
#include <optional>

namespace platform {

// An edit for the address of another computer, four numbers such as 192.168.1.50. Number pads may type commas.
class IpAddressEdit : public QLineEdit {
public:
    using Address = std::array<std::uint8_t, 4>;

    explicit IpAddressEdit(QWidget* parent = nullptr);

    std::optional<Address> GetAddress() const; // none while the text is no whole address, nor for 0.0.0.0
    void SetAddress(const Address& address);
};

} // namespace platform
