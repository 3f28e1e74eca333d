#pragma once

#include <vector>

class DMFrameViewBase;

// Linked viewports do together what the user does in one of them, on all monitors.
bool AreViewportsLinked();
void LinkViewports(bool linked);

// The others that show an image, while viewports are linked.
std::vector<DMFrameViewBase*> FindLinkedViews(const DMFrameViewBase& view);
