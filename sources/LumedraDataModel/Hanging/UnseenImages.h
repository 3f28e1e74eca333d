#pragma once

#include <cstddef>
#include <string>

class DMDicomTreeElement;
class DMDisplaySetManager;

// What the user has not seen of a study, opened or not: radiographs and images that could not be loaded one by one, all
// other series as a whole. Nobody misses localizers, reports and the like.
struct UnseenImages {
    std::size_t count = 0;
    bool areWorthAQuestion = false; // not when they are no more than further series of what was seen
};
UnseenImages FindUnseenImages(const DMDicomTreeElement& study, const DMDisplaySetManager& opened);

// "3", "3, 4 of 24-12-2025" with a prior study, or empty
std::string DescribeUnseenImages(const DMDisplaySetManager& opened);

// Whether the user has seen any image of the series.
bool IsAnySeen(const DMDicomTreeElement& series);
