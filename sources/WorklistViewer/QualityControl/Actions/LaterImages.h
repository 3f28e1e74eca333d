#pragma once

#include "WorklistViewer/QualityControl/Actions/DMQCAction.h"

#include <set>

// Scanners still send, and readers comment, while the user decides about a whole study or series. What comes then is
// not among the images of the action, and stays as it is.
class LaterImages {
public:
    explicit LaterImages(const DMQCAction& action); // that has not begun yet

    std::size_t Count() const; // asks the archive

private:
    DMArchiveLocation archive;
    std::uint32_t key; // of what the action is about
    std::set<std::string> elements, studies, knownImages;
};
