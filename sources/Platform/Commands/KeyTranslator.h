#pragma once

class QKeyEvent;

namespace platform {

// A window that sees the keys pressed in it, and in the windows inside it, before these do. Inner ones come first.
class KeyTranslator {
public:
    virtual ~KeyTranslator() = default;
    virtual bool PreTranslateKey(QKeyEvent& event) = 0; // true: the key has been dealt with
};

} // namespace platform
