#pragma once

#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/WorkList/StudiesOfOneDay.h"

// When the earliest of the images was made, as they tell it themselves, whatever study they have got into. The times of
// the study's day come first. None: they do not tell.
std::optional<StudyBegin> FindOwnBegin(const std::vector<DMImage*>& images, const std::string& studyDate);
