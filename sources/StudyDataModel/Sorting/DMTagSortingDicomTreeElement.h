#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

class DMDicomTreeElement;

// A tree element with the value by which it is sorted: numbers by their size, everything else byte by byte as
// displayed. An element without the attribute comes first.
class DMTagSortingDicomTreeElement {
public:
    DMTagSortingDicomTreeElement(std::uint32_t tag, DMDicomTreeElement* element);

    DMDicomTreeElement* GetElement() const { return element; }
    bool operator<(const DMTagSortingDicomTreeElement& other) const;

private:
    DMDicomTreeElement* element;
    std::optional<std::vector<double>> numbers; // none when the value is no number
    std::string text;
};
