#pragma once

#include "Platform/Document.h"

#include <vector>

class DMDisplaySet;

// Goes with a hint about display sets that have changed.
class DMDisplaySetVectorHint : public platform::Payload {
public:
    explicit DMDisplaySetVectorHint(std::vector<DMDisplaySet*> displaySets) : displaySets(std::move(displaySets)) {}

    const std::vector<DMDisplaySet*>& GetDisplaySets() const { return displaySets; }

private:
    std::vector<DMDisplaySet*> displaySets;
};
