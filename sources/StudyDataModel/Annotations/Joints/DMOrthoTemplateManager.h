#pragma once

#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateData.h"

#include <map>
#include <memory>

class DMOrthoTemplateDataVisitor;

// All orthopaedic templates that are installed. For the user-interface thread.
class DMOrthoTemplateManager {
public:
    static DMOrthoTemplateManager& GetInstance();

    bool AddTemplate(std::unique_ptr<DMOrthoTemplateData> data); // false when its id is taken: the first one stays
    const DMOrthoTemplateData* FindTemplate(const DMOrthoTemplateDataId& id) const; // null when there is none
    void Accept(DMOrthoTemplateDataVisitor& visitor) const;                         // in the order of the ids

private:
    std::map<DMOrthoTemplateDataId, std::unique_ptr<DMOrthoTemplateData>> templates;
};
