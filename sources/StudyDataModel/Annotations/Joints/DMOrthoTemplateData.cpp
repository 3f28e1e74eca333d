#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateData.h"

#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateFileReader.h"

OrthoArthroplastyType DMOrthoTemplateData::GetArthroplastyType() const {
    if (id.componentType == OrthoComponentType::None)
        return OrthoArthroplastyType::None;
    const bool isHip = id.componentType == OrthoComponentType::Cup || id.componentType == OrthoComponentType::Stem;
    return isHip ? OrthoArthroplastyType::Hip : OrthoArthroplastyType::Knee;
}

int DMOrthoTemplateData::GetComponent() const {
    if (id.componentType == OrthoComponentType::None)
        return 0;
    return id.componentType == OrthoComponentType::Cup || id.componentType == OrthoComponentType::Femur ? 1 : 2;
}

void DMOrthoTemplateData::Load() {
    outline = DMOrthoTemplateFileReader(id.fileName).Read();
}
