#pragma once

#include "Platform/Types.h"

#include <optional>
#include <vector>

class DMFrameViewBase;

// Linked viewports do together what the user does in one of them, on all monitors.
bool AreViewportsLinked();
void LinkViewports(bool linked);

// The others that show an image, while viewports are linked.
std::vector<DMFrameViewBase*> FindLinkedViews(const DMFrameViewBase& view);

// In paired mode, the right and the left breast side by side are looked at together, each at the same distance from the
// chest wall.
struct PairedView {
    POINT FindPlace(POINT point) const; // that belongs to a point of the first viewport

    DMFrameViewBase* view;
    bool isMirrored; // it shows the other side
};
std::optional<PairedView> FindPairedView(DMFrameViewBase& view);
