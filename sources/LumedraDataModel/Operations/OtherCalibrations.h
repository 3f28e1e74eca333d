#pragma once

#include "StudyDataModel/Annotations/Measurements/DMCalibrationInfo.h"

#include <cstdint>
#include <map>
#include <string>
#include <vector>

class DMArchiveLocation;
class DMImage;
class DMLumedraDoc;

// Other readers calibrate images that are open here: all lengths that were measured in them change.

using StoredValues = std::map<std::uint32_t, std::string>; // by their tags; without those that are empty

// Null when nobody else can change the images.
const DMArchiveLocation* FindSharedArchive(DMLumedraDoc& document);
// For an image that is open, when the archive has told its calibration and annotations. True when other lengths are
// seen now than before.
bool FollowArchive(DMImage& image, const StoredValues& present, DMLumedraDoc& document);

DMCalibrationInfo GetCalibration(const DMImage& image);
// Those that have come from the archive. Tells the user when one of them has taken the place of his own.
void ShowAnnotationsAnew(DMImage& image, DMLumedraDoc& document);

// For an image whose values have just come from the archive: whether what is measured in it has still another one.
bool IsCalibratedAnew(DMImage& image);
// Then all lengths change, which the user is told; the views are still to hear of it.
void FollowCalibration(DMImage& image, DMLumedraDoc& document);
void TellNewCalibration(const DMImage& image, DMLumedraDoc& document); // when the present event has ended

// For images that others will rely on with what is measured or planned in them. Asks the archive. False when another
// reader has calibrated them, or changed what the user sees: he is told, with the refusal of what he wanted to do, and
// sees them as they are now first. So it is when he does not wait for the answer.
bool HaveLatestMeasurements(const std::vector<DMImage*>& images, DMLumedraDoc& document, const std::string& refusal);

// For an image that is about to be calibrated. Templates are stored by their corners, which lie elsewhere with another
// size: so those that others have moved or deleted since, and may have left by now, are taken over before. Asks the
// archive. False when it has a new calibration, which the user is told, or when he does not wait for the answer.
bool HaveLatestAnnotations(DMImage& image, DMLumedraDoc& document);
