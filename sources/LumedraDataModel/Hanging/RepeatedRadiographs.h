#pragma once

#include <string>

class DMImage;

// A radiograph may be repeated under the same order, as after a tube has been drawn back. Only their times tell these
// apart.

// Whether it shows the same as another one of its study, some minutes after that. Views that are taken at one go have
// no such order.
bool IsLaterRadiograph(const DMImage& image, const DMImage& other);

// Whether there is such a later one: as a rule, this one was rejected.
bool IsRepeatedLater(const DMImage& image);

// "24-12-2026 01:10" when its study has an earlier or later one of the same; else empty
std::string DescribeTimeAmongRepeated(const DMImage& image);
