#pragma once

#include "Platform/Types.h"

#include <optional>
#include <vector>

class DMFrameViewBase;

// Linked viewports do together what the user does in one of them, on all monitors.
bool AreViewportsLinked();
void LinkViewports(bool linked);

// While viewports are linked: the others that show an image, and those that step through images. A tiled viewport steps
// as a whole, and its tiles show the images.
std::vector<DMFrameViewBase*> FindLinkedViews(const DMFrameViewBase& view);
std::vector<DMFrameViewBase*> FindLinkedNavigators(const DMFrameViewBase& view);

// In paired mode, the right and the left breast side by side are looked at together, each at the same distance from the
// chest wall.
struct PairedView {
    POINT FindPlace(POINT point) const; // that belongs to a point of the first viewport

    DMFrameViewBase* view;
    bool isMirrored; // it shows the other side
};
std::optional<PairedView> FindPairedView(DMFrameViewBase& view);
