#pragma once

#include "StudyDataModel/Hanging/DMModalityList.h"

class DMDicomTreeElement;

// Which series show thumbnails of all their images, not only of the first.
class DMPictorialIndexConfiguration : public DMModalityList {
public:
    explicit DMPictorialIndexConfiguration(std::vector<std::string> modalities = {})
        : DMModalityList(std::move(modalities)) {}

    bool ShowsAllThumbnails(const DMDicomTreeElement* series) const; // null throws
};
