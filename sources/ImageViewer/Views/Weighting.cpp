#include "ImageViewer/Views/Weighting.h"

#include "DicomDataModel/DataSets/DicomStrings.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "StudyDataModel/Images/DMFrame.h"

#include <cmath>
#include <limits>

namespace {

std::optional<double> FindNumber(const DMFrame& image, std::uint32_t tag) {
    constexpr double none = std::numeric_limits<double>::quiet_NaN();
    double number = none;
    image.GetInstanceProperty(tag, number, none);
    return std::isfinite(number) ? std::optional(number) : std::nullopt;
}

// "*ep_b1000t" tells it where scanners keep the value itself in an attribute of their own.
std::optional<double> FindBValueInSequenceName(const DMFrame& image) {
    constexpr std::string_view mark = "_b", digits = "0123456789";
    std::string name;
    image.GetInstanceProperty(tag::SequenceName, name, "");
    const auto place = name.find(mark);
    if (place == std::string::npos)
        return std::nullopt;
    const std::string value = name.substr(place + mark.size());
    return ParseNumber(value.substr(0, value.find_first_not_of(digits)));
}

} // namespace

Weighting GetWeighting(const DMFrame& image) {
    const auto bValue = FindNumber(image, tag::DiffusionBValue);
    return {bValue ? bValue : FindBValueInSequenceName(image), FindNumber(image, tag::EchoTime)};
}
