#pragma once

#include "StudyDataModel/Annotations/DMOrthoTemplateDataId.h"

// The outline of one component of a prosthesis, to be laid over an image.
class DMOrthoTemplateData {
public:
    explicit DMOrthoTemplateData(DMOrthoTemplateDataId id) : id(std::move(id)) {}
    virtual ~DMOrthoTemplateData() = default;

    const DMOrthoTemplateDataId& GetId() const { return id; }

private:
    DMOrthoTemplateDataId id;
};
