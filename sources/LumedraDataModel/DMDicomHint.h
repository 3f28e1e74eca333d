#pragma once

#include "Platform/Document.h"

// Goes with a hint about elements of the work list: their level.
class DMDicomHint : public platform::Payload {
public:
    explicit DMDicomHint(int level) : level(level) {}

    int GetLevel() const { return level; }
    void SetLevel(int newLevel) { level = newLevel; }

private:
    int level;
};
