#pragma once

#include <set>

class DMDicomTreeElement;

// A radiograph may be repeated under the same order, as after a tube has been drawn back. Only their times tell these
// apart.

// Those of a study of which another one shows the same some minutes later: as a rule, they were rejected. Views that
// are taken at one go have no such order.
std::set<const DMDicomTreeElement*> FindRepeatedRadiographs(const DMDicomTreeElement& study);
