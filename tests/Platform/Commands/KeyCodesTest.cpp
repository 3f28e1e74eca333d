#include "Platform/Commands/KeyCodes.h"

#include <QKeyEvent>

#include <gtest/gtest.h>

using namespace platform;

TEST(KeyCodes, PressedKeysHaveTheCodesThatAcceleratorsStore) {
    const std::pair<QKeyCombination, std::uint16_t> cases[] = {
        {Qt::Key_A, 'A'},
        {Qt::SHIFT | Qt::Key_Z, 'Z'},
        {Qt::Key_7, '7'},
        {Qt::KeypadModifier | Qt::Key_7, 103},
        {Qt::KeypadModifier | Qt::Key_Asterisk, 106},
        {Qt::Key_Asterisk, 0},
        {Qt::KeypadModifier | Qt::Key_Slash, 111},
        {Qt::KeypadModifier | Qt::Key_Home, 36}, // without Num Lock
        {Qt::Key_Return, 13},
        {Qt::KeypadModifier | Qt::Key_Enter, 13},
        {Qt::SHIFT | Qt::Key_Backtab, 9},
        {Qt::Key_F1, 112},
        {Qt::Key_F12, 123},
        {Qt::Key_Control, 17},
        {Qt::Key_Percent, 0},
    };
    for (const auto& [key, code] : cases) {
        const QKeyEvent event(QEvent::KeyPress, key.key(), key.keyboardModifiers());
        EXPECT_EQ(ToVirtualKey(event), code) << QKeySequence(key).toString().toStdString();
    }
}

TEST(KeyCodes, AcceleratorsFireByTheirKeysAndNotAtAllWithoutOne) {
    const std::pair<Accelerator, QList<QKeySequence>> cases[] = {
        {{FVIRTKEY | FCONTROL | FALT, 'P'}, {QKeySequence("Ctrl+Alt+P")}},
        {{FVIRTKEY, 96}, {QKeySequence(Qt::KeypadModifier | Qt::Key_0)}},
        {{FVIRTKEY, '0'}, {QKeySequence("0")}},
        {{FVIRTKEY, 116}, {QKeySequence("F5")}},
        {{FVIRTKEY | FSHIFT, 9}, {QKeySequence("Shift+Tab"), QKeySequence(Qt::SHIFT | Qt::Key_Backtab)}},
        {{FVIRTKEY, 13}, {QKeySequence("Return"), QKeySequence("Enter")}},
        {{0, 0}, {}},
        {{FVIRTKEY, 0}, {}},
        {{FVIRTKEY, 255}, {}},
    };
    for (const auto& [accelerator, keys] : cases)
        EXPECT_EQ(ToKeySequences(accelerator), keys) << accelerator.key;
}
