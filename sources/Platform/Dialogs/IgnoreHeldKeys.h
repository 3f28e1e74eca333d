#pragma once

class QDialog;

namespace platform {

enum class HeldKeys {
    Enter,
    All,        // for dialogs in which nothing is typed
    AllShortly, // for questions that are answered all day, by people who know them
};

// Who still holds down the key with which he has ordered something, or types on, has not read the dialog that comes up
// meanwhile, and does not answer it.
void IgnoreHeldKeys(QDialog& dialog, HeldKeys keys);

} // namespace platform
