#pragma once

#include "Platform/Document.h"

class DMDicomTreeElement;

// Goes with the hint that elements of the work list are about to be deleted: all those below this one, which stays.
class DMRemovalHint : public platform::Payload {
public:
    explicit DMRemovalHint(const DMDicomTreeElement& ancestor) : ancestor(ancestor) {}

    const DMDicomTreeElement& GetAncestor() const { return ancestor; }

private:
    const DMDicomTreeElement& ancestor;
};
