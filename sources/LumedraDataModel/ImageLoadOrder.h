#pragma once

#include <vector>

class DMDicomTreeElement;
class DMDisplaySetManager;
class DMHangingProtocol;
class DMWorkList;

// The selected images, in the order in which they are best loaded: first those that the viewports of the protocol show
// first, then the others that they show, then the rest.
std::vector<DMDicomTreeElement*> GetImageLoadOrder(const DMWorkList& workList, const DMHangingProtocol& protocol,
                                                   const DMDisplaySetManager& displaySets);
