#pragma once

#include "StudyDataModel/Hanging/DMModalityList.h"

class DMDisplaySet;

// Where stepping past the last image of a display set goes on with the next one.
class DMNavigationConfiguration : public DMModalityList {
public:
    explicit DMNavigationConfiguration(std::vector<std::string> modalities = {})
        : DMModalityList(std::move(modalities)) {}

    bool NavigatesOverAllSeries(const DMDisplaySet& displaySet) const;

    int scrollingTime = 1; // kept for the settings only
};
