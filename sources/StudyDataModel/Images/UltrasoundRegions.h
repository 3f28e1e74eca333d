#pragma once

#include "Platform/Drawing/Geometry.h"
#include "StudyDataModel/Annotations/Measurements/DMCalibrationInfo.h"

#include <optional>
#include <vector>

class DMDataset;

// Ultrasound may show parts of the body at different scales beside each other, which no single pixel spacing measures.
// Spectra have no lengths, and any spacing fits them.
bool FitsAllRegions(double rowSpacing, double columnSpacing, const DMDataset& image);
bool HasSeveralScales(const DMDataset& image); // none fits all regions then
// The width of a pixel in millimetres, where all regions that show lengths have the same
std::optional<double> FindCommonPixelWidth(const DMDataset& image);
// Of the region in which all points lie, which are pixels of the image. None when they lie in several or outside. An
// axis along which the region shows no lengths, but time or speed, has 0.
std::optional<DMCalibrationInfo> FindScaleAt(const std::vector<POINT>& points, const DMDataset& image);
// As soon as one of them lies where an axis shows something else.
bool ReachPartWithoutLengths(const std::vector<POINT>& points, const DMDataset& image);
