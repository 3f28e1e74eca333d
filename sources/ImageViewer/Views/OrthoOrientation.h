#pragma once

#include <optional>

class DMPresentationStateManager;

// Whether the picture, turned and mirrored as it is, shows the patient's left on the right and his feet at the bottom,
// as hips are measured. None when the image does not tell how the patient lies.
std::optional<bool> IsHipOrientation(const DMPresentationStateManager& state);

// Whether templates of prostheses, which are drawn with the patient's left on the right, have to be mirrored to fit
// into this image. Where it does not tell its sides, they fit into the picture as it is shown.
bool NeedsMirroredTemplates(const DMPresentationStateManager& state);
