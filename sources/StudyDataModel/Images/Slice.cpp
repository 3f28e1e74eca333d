#include "StudyDataModel/Images/Slice.h"

#include "DicomDataModel/DataSets/DicomStrings.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "StudyDataModel/Images/DMFrame.h"

#include <cmath>
#include <limits>

namespace {

std::optional<double> ReadNumber(const DMImage& image, int frame, std::uint32_t tag) {
    constexpr double none = std::numeric_limits<double>::quiet_NaN();
    double number = none;
    image.GetFrameProperty(frame, tag, number, none);
    return std::isfinite(number) ? std::optional(number) : std::nullopt;
}

// "*ep_b1000t" tells it where scanners keep the value itself in an attribute of their own.
std::optional<double> FindBValue(const std::string& sequenceName) {
    constexpr std::string_view mark = "_b", digits = "0123456789";
    const auto place = sequenceName.find(mark);
    if (place == std::string::npos)
        return std::nullopt;
    const std::string value = sequenceName.substr(place + mark.size());
    return ParseNumber(value.substr(0, value.find_first_not_of(digits)));
}

} // namespace

std::string GetFrameOfReference(const DMFrame& frame) {
    const auto getValue = [&](std::uint32_t tag) {
        return frame.GetAttributeValue(tag, Relatives::Ancestors).value_or("");
    };
    const std::string uid = getValue(tag::FrameOfReferenceUID);
    return uid.empty() ? getValue(tag::StudyInstanceUID) : uid;
}

bool AreCrossing(const Slice& slice, const Slice& other) {
    constexpr double nearlyParallel = 0.9; // less than 26 degrees apart
    const bool areKnown = slice.normal != DMVector3d() && other.normal != DMVector3d();
    return areKnown && std::abs(slice.normal.Dot(other.normal)) < nearlyParallel;
}

Slice ReadSlice(const DMImage& image, int frame) {
    const auto readText = [&](std::uint32_t tag) { return image.GetFrameValue(frame, tag).value_or(""); };
    const std::string position = readText(tag::ImagePositionPatient), cosines = readText(tag::ImageOrientationPatient);
    const auto bValue = ReadNumber(image, frame, tag::DiffusionBValue);
    return {position.empty() ? std::nullopt : std::optional(DMVector3d(position)),
            DMVector3d(cosines).Cross(DMVector3d(cosines, 3)),
            {bValue ? bValue : FindBValue(readText(tag::SequenceName)), ReadNumber(image, frame, tag::EchoTime)}};
}
