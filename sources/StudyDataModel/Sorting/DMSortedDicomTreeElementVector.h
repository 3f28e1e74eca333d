#pragma once

#include <cstdint>
#include <vector>

class DMDicomTreeElement;

namespace DMSortedDicomTreeElementVector {

// The elements in the order of their own values of the tag. Equal ones keep their order.
std::vector<DMDicomTreeElement*> Sort(std::uint32_t tag, const std::vector<DMDicomTreeElement*>& elements,
                                      bool ascending);

} // namespace DMSortedDicomTreeElementVector
