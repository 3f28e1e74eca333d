#include "LumedraGUI/Resources/KeyText.h"

#include <gtest/gtest.h>

using namespace platform;

TEST(KeyText, NamesKeysWithTheirModifiers) {
    const std::pair<Accelerator, std::string> cases[] = {
        {{FVIRTKEY | FCONTROL | FALT, 'A', 1}, "Ctrl Alt A"},
        {{FVIRTKEY | FSHIFT, 116, 1}, "Shift F5"},
        {{FVIRTKEY, 96, 1}, "NUM0"},
        {{FVIRTKEY, 46, 1}, "DEL"},
        {{FCONTROL, '7', 1}, "7"},
        {{FVIRTKEY, 200, 1}, ""},
    };
    for (const auto& [accelerator, text] : cases)
        EXPECT_EQ(GetKeyText(accelerator), text);
}
