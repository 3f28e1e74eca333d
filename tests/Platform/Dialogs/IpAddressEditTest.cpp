#include "Platform/Dialogs/IpAddressEdit.h"

#include <QTest>

#include <gtest/gtest.h>

TEST(IpAddressEdit, TakesAddressesAsPeopleTypeThem) {
    using Address = platform::IpAddressEdit::Address;
    const struct {
        const char* typed;
        std::optional<Address> address;
    } cases[] = {
        {"192.168.1.50", Address{192, 168, 1, 50}},
        {" 010.000,000.007 ", Address{10, 0, 0, 7}},
        {"192.168.1.300", std::nullopt},
        {"192.168.1.", std::nullopt},
        {"192.168.1", std::nullopt},
        {"192.168..50", std::nullopt},
        {"192.168.1.50.1", std::nullopt},
        {"0.0.0.0", std::nullopt},
        {"", std::nullopt},
    };
    for (const auto& [typed, address] : cases) {
        platform::IpAddressEdit edit;
        edit.SetAddress({127, 0, 0, 1});
        EXPECT_EQ(edit.text(), "127.0.0.1");
        edit.clear();
        QTest::keyClicks(&edit, typed);
        EXPECT_EQ(edit.GetAddress(), address) << typed;
    }
}
