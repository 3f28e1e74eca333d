#pragma once

#include "LumedraDataModel/Settings/StoredValues.h"

#include <string>

// Another administrator may have changed what the user was changing. Then he is told that nothing was changed here, and
// has to look at the present values first.
void TellOthersChange(const std::string& name);

inline bool HaveOthersStored(const SeenMachineSettings& settings, const std::string& name) {
    const bool isChanged = settings.HaveChanged();
    if (isChanged)
        TellOthersChange(name);
    return isChanged;
}

// The list has the present values then.
template <class List>
bool HaveOthersChanged(List& list, const std::string& name) {
    const bool isChanged = list.TakeOthersChange(name);
    if (isChanged)
        TellOthersChange(name);
    return isChanged;
}
