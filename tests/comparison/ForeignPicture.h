#pragma once

#include <QImage>

#include <string>
#include <vector>

class DcmDataset;

// Pictures as the toolkit's own converter makes them
namespace test {

// With the converter's options. Throws std::runtime_error with what the converter says when it makes none.
QImage ConvertToPicture(DcmDataset& dataset, const std::vector<std::string>& options);

// The most that any two samples differ; 256 when the sizes do.
int CompareShades(const QImage& a, const QImage& b);

} // namespace test
