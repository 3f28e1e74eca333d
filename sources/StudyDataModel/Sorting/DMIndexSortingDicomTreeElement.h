#pragma once

#include <cstdint>

class DMDicomTreeElement;

// A tree element with the number by which it is sorted.
class DMIndexSortingDicomTreeElement {
public:
    DMIndexSortingDicomTreeElement(std::uint32_t key, DMDicomTreeElement* element) : key(key), element(element) {}

    DMDicomTreeElement* GetElement() const { return element; }
    bool operator<(const DMIndexSortingDicomTreeElement& other) const { return key < other.key; }

private:
    std::uint32_t key;
    DMDicomTreeElement* element;
};
