#include "StudyDataModel/Images/DMImageTransformation.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/Looks/DMPresentationState.h"

DMImageTransformation::DMImageTransformation(const DMImage* image) {
    std::string code;
    if (image)
        image->GetInstanceProperty(tag::Transforms, code, "");
    if (!code.empty())
        SetFromOrientationCode(LeadingInteger(code));
}

DMImageTransformation::DMImageTransformation(const DMPresentationState* state) {
    if (state)
        Set(static_cast<int>(state->GetTransformation().GetAngle()), state->IsMirrored());
}

void DMImageTransformation::Set(int angle, bool flip) {
    mAngle = angle;
    mFlip = flip;
}

int DMImageTransformation::GetOrientationCode() const {
    return mAngle / 90 % 4 + (mFlip ? 4 : 0);
}

void DMImageTransformation::SetFromOrientationCode(int code) {
    const bool isKnown = code >= 0 && code < 8;
    Set(isKnown ? code % 4 * 90 : 0, isKnown && code >= 4);
}
