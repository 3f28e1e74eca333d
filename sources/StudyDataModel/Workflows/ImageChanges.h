#pragma once

#include "StudyDataModel/Searches/DMQueryProfile.h"

#include <chrono>
#include <cstddef>

class DMDicomTreeElement;

// What has become of the images of a study in the archive since the tree learnt of them: a scanner may still be
// sending, quality control may have moved some to another patient. Reports and the like don't count.
struct ImageChanges {
    std::size_t added = 0;
    std::size_t removed = 0;
};

// Asks the archive while the user waits. Throws when it does not tell, or is silent for so long.
ImageChanges FindImageChanges(const DMDicomTreeElement& study, const DMQueryProfile& profile,
                              std::chrono::seconds longestSilence);
