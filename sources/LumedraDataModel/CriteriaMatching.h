#pragma once

#include "StudyDataModel/DMCriteriumCollection.h"

#include <string>
#include <vector>

class DMDicomTreeElement;

// How hanging protocols find out what fits: their criteria applied to series and images of the work list.

struct MatchOptions {
    bool skipEmpty = false;         // elements without a value do not speak against a criterium
    bool ignoreSubCriteria = false; // otherwise a criterium counts only when its sub-criteria hold
};

// Every criterium must hold: for all elements or, when it is about what a value contains, for one of them. Criteria
// with "MostRecent" and the like choose among studies and count for nothing here; without elements all others hold.
bool MatchCriteria(const std::vector<DMCriterium>& criteria, const std::vector<DMDicomTreeElement*>& elements,
                   MatchOptions options);

// By the value of Modality, in any letter case.
void KeepModalities(std::vector<DMDicomTreeElement*>& elements, const std::vector<std::string>& modalities);
void RemoveModalities(std::vector<DMDicomTreeElement*>& elements, const std::vector<std::string>& modalities);
