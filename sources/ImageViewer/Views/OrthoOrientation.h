#pragma once

#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateDataId.h"

#include <optional>

class DMFrame;
class DMOrthoProsthesisAnnotation;
class DMPresentationStateManager;
class DMTotalHipMeasurementAnnotation;

// Whether the picture, turned and mirrored as it is, shows the patient's left on the right and his feet at the bottom,
// as hips are measured. None when the image does not tell how the patient lies.
std::optional<bool> IsHipOrientation(const DMPresentationStateManager& state);

// Whether the image tells that the patient's left is where his right hip was measured: it was corrected since.
bool AreHipsExchanged(const DMFrame& frame, const DMTotalHipMeasurementAnnotation& hips);

OrthoSide GetStatedSide(const DMFrame& frame); // of the only leg that the image shows; none when it does not tell
// Whether the image tells that the prosthesis lies on the other side than it is made for: it was corrected since, the
// surgeon knows better, or he has taken one knee for the other.
bool IsOnOtherSide(const DMFrame& frame, const DMOrthoProsthesisAnnotation& prosthesis);

// Whether templates of prostheses, which are drawn with the patient's left on the right, have to be mirrored to fit
// into this image. Where it does not tell its sides, they fit into the picture as it is shown.
bool NeedsMirroredTemplates(const DMPresentationStateManager& state);
