#pragma once

#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateData.h"

class DMOrthoTemplateDataVisitor;
class DMOrthoTemplateManager;

// Picks templates out of all that are installed. A criterion that is not set leaves all of them.
class DMOrthoTemplateFinder {
public:
    void Find(const DMOrthoTemplateManager& manager, DMOrthoTemplateDataVisitor& visitor) const;
    bool Matches(const DMOrthoTemplateData& data) const;

    OrthoArthroplastyType arthroplastyType = OrthoArthroplastyType::None;
    std::string deviceName;
    OrthoImageOrientation imageOrientation = OrthoImageOrientation::None;
    OrthoSide side = OrthoSide::None;
};
