#pragma once

#include "Platform/Drawing/Geometry.h"
#include "StudyDataModel/Annotations/Measurements/DMCalibrationInfo.h"

#include <optional>
#include <vector>

class DMDataset;

// Ultrasound may show parts of the body at different scales beside each other, which no single pixel spacing measures.
// Spectra have no lengths, and any spacing fits them.
bool FitsAllRegions(double rowSpacing, double columnSpacing, const DMDataset& image);
// That of all regions that show lengths; none when they differ. An axis along which none shows any may have 0.
std::optional<DMCalibrationInfo> FindCommonScale(const DMDataset& image);
double FindRatioOfRegions(const DMDataset& image); // the height of a pixel there, divided by its width; else 1
// Of the region in which all points lie, which are pixels of the image. None when they lie in several or outside. An
// axis along which the region shows no lengths, but time or speed, has 0.
std::optional<DMCalibrationInfo> FindScaleAt(const std::vector<POINT>& points, const DMDataset& image);
// As soon as one of them lies where an axis shows something else.
bool ReachPartWithoutLengths(const std::vector<POINT>& points, const DMDataset& image);
bool ReachSeveralSpeeds(const std::vector<POINT>& points, const DMDataset& image); // in spectra of different scales
