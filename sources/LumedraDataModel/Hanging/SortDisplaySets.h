#pragma once

#include <vector>

class DMDisplaySet;

// The newest study first, and in each study what viewports show first: so whoever goes on from there meets all that
// they have left out. Those without a study date or time come last; null ones are dropped.
void SortDisplaySetsByStudyDateTime(std::vector<DMDisplaySet*>& displaySets);
