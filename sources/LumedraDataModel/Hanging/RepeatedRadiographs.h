#pragma once

class DMImage;

// A radiograph may be repeated under the same order, as after a tube has been drawn back. Only their times tell these
// apart.

// Whether it shows the same as another one of its study, some minutes after that. Views that are taken at one go have
// no such order.
bool IsLaterRadiograph(const DMImage& image, const DMImage& other);

// Whether there is such a later one: as a rule, this one was rejected.
bool IsRepeatedLater(const DMImage& image);
