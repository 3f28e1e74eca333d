#pragma once

#include <vector>

class DMDisplaySet;

// The newest study first. Those without a study date or time come last and keep their order; null ones are dropped.
void SortDisplaySetsByStudyDateTime(std::vector<DMDisplaySet*>& displaySets);
