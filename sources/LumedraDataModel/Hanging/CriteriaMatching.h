#pragma once

#include "StudyDataModel/Hanging/DMCriteriumCollection.h"

#include <cstddef>
#include <string>
#include <vector>

class DMDicomTreeElement;
class DMHangingProtocol;

// How hanging protocols find out what fits: their criteria applied to series and images of the work list.

struct MatchOptions {
    bool skipEmpty = false;         // elements without a value do not speak against a criterium
    bool ignoreSubCriteria = false; // otherwise a criterium counts only when its sub-criteria hold
};

// Every criterium must hold: for all elements or, when it is about what a value contains, for one of them. Criteria
// with "MostRecent" and the like choose among studies and count for nothing here; without elements all others hold.
bool MatchCriteria(const std::vector<DMCriterium>& criteria, const std::vector<DMDicomTreeElement*>& elements,
                   MatchOptions options);

// Whether the protocol is for studies with these series.
bool IsMeantFor(const DMHangingProtocol& protocol, const std::vector<DMDicomTreeElement*>& series);
// Those for which alone it is meant, or all when there are none.
std::vector<DMDicomTreeElement*> FindSeriesFor(const DMHangingProtocol& protocol,
                                               const std::vector<DMDicomTreeElement*>& series);
// The same, but all mammograms when these are some: whatever kind of detector has made the latest earlier ones, new
// ones are compared with them.
std::vector<DMDicomTreeElement*> FindSeriesToCompare(const DMHangingProtocol& protocol,
                                                     const std::vector<DMDicomTreeElement*>& series);

// By the value of Modality, in any letter case.
bool HasModality(const DMDicomTreeElement& element, const std::vector<std::string>& modalities);
// A body from the front and from behind, say, often as two frames of one image. None in slices and movies, which have
// more frames.
std::size_t CountScintigrams(const DMDicomTreeElement& series);
void RemoveModalities(std::vector<DMDicomTreeElement*>& elements, const std::vector<std::string>& modalities);
