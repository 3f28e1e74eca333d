#pragma once

#include "Platform/Drawing/Geometry.h"

#include <vector>

class DMFrameViewBase;

// Linked viewports do together what the user does in one of them, on all monitors.
bool AreViewportsLinked();
void LinkViewports(bool linked);

// While viewports are linked: the others that show an image, and those that step through images. A tiled viewport steps
// as a whole, and its tiles show the images.
std::vector<DMFrameViewBase*> FindLinkedViews(const DMFrameViewBase& view);
std::vector<DMFrameViewBase*> FindLinkedNavigators(const DMFrameViewBase& view);

// In paired mode, the other viewport that is looked at together with this one: the breasts side by side. Null without.
DMFrameViewBase* FindPairedView(DMFrameViewBase& view);

// Where the other viewport has what this one has at the point, when both show the same: the right and the left breast
// at the same distance from the chest wall.
POINT FindSamePlace(const DMFrameViewBase& view, POINT point, const DMFrameViewBase& other);
bool AreMirrored(const DMFrameViewBase& view, const DMFrameViewBase& other); // they show different breasts
