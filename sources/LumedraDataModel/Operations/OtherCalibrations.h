#pragma once

#include <vector>

class DMImage;
class DMLumedraDoc;

// Other readers calibrate images that are open here: all lengths that were measured in them change.

// For an image whose values have just come from the archive: whether what is measured in it has still another one.
bool IsCalibratedAnew(DMImage& image);
// Then all lengths change, which the user is told; the views are still to hear of it.
void FollowCalibration(DMImage& image, DMLumedraDoc& document);

// For images that are to leave this workstation with the lengths that are measured in them. Asks the archive. False
// when it has a new calibration: the user is told, and sees the new lengths first. So it is when he does not wait for
// the answer.
bool HaveLatestLengths(const std::vector<DMImage*>& images, DMLumedraDoc& document);
