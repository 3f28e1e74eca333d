#pragma once

#include "Platform/Drawing/Geometry.h"
#include "StudyDataModel/Annotations/Measurements/DMCalibrationInfo.h"

#include <optional>
#include <vector>

class DMDataset;

// That of all regions of an ultrasound which show lengths, and of the whole image where that tells one. None when they
// differ. An axis along which none shows any may have 0.
std::optional<DMCalibrationInfo> FindCommonScale(const DMDataset& image, const DMCalibrationInfo& ofWhole = {});
double FindRatioOfRegions(const DMDataset& image); // the height of a pixel there, divided by its width; else 1
// As soon as one of these pixels lies where an axis shows something else than lengths.
bool ReachTimeOrSpeed(const std::vector<POINT>& pixels, const DMDataset& image);
