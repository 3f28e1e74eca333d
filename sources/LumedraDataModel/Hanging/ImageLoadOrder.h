#pragma once

#include <vector>

class DMDicomTreeElement;
class DMDisplaySetManager;
class DMWorkList;

// The selected images, in the order in which they are best loaded: first those that the viewports show first, then the
// others that they show, then the rest.
std::vector<DMDicomTreeElement*> GetImageLoadOrder(const DMWorkList& workList, const DMDisplaySetManager& displaySets);
