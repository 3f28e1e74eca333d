#pragma once

#include "LumedraInfrastructure/Values/DMDicomDateTime.h"

class DMDisplaySet;

// A display set with the date and time by which it is sorted: those of its study.
class DMSortingElement {
public:
    DMSortingElement(const DMDicomDateTime& dateTime, DMDisplaySet* displaySet)
        : dateTime(dateTime), displaySet(displaySet) {}

    DMDisplaySet* GetDisplaySet() const { return displaySet; }
    bool operator<(const DMSortingElement& other) const { return dateTime < other.dateTime; }

private:
    DMDicomDateTime dateTime;
    DMDisplaySet* displaySet;
};
