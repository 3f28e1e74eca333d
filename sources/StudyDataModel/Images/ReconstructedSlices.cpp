#include "StudyDataModel/Images/ReconstructedSlices.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomStrings.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "StudyDataModel/Images/DMVector3d.h"

namespace {

constexpr auto SUCCESS = DMBasicErrorCode::SUCCESS;

// None when the detectors tell different ones
std::string FindCommonValue(std::uint32_t tag, const DMDataset& image) {
    std::string common;
    DMDataset detector;
    for (std::size_t i = 0; image.GetSequenceItem(tag::DetectorInformationSequence, i, detector) == SUCCESS; ++i) {
        const std::string value = detector.FindValue(tag).value_or("");
        if (!common.empty() && !value.empty() && value != common)
            return "";
        common = value.empty() ? common : value;
    }
    return common;
}

// Counted from the first one. Gated volumes have several frames of each.
std::optional<int> FindSliceIndex(const DMDataset& image, int frame, bool isGated) {
    std::span<const std::uint16_t> numbers;
    if (image.FindWordArray(tag::SliceVector, numbers) != SUCCESS)
        return isGated ? std::nullopt : std::optional(frame - 1);
    const auto index = static_cast<std::size_t>(frame - 1);
    return index < numbers.size() && numbers.front() == 1 ? std::optional(numbers[index] - 1) : std::nullopt;
}

} // namespace

std::optional<std::string> FindPlaneOfReconstructedSlice(std::uint32_t tag, const DMDataset& image, int frame) {
    if (tag != tag::ImagePositionPatient && tag != tag::ImageOrientationPatient)
        return std::nullopt;
    const std::string kind = GetValueComponent(image.FindValue(tag::ImageType).value_or(""), 2).value_or("");
    const bool isGated = kind == "RECON GATED TOMO";
    const std::string first = FindCommonValue(tag, image);
    if (first.empty() || (kind != "RECON TOMO" && !isGated))
        return std::nullopt;
    const auto slice = FindSliceIndex(image, frame, isGated);
    if (tag == tag::ImageOrientationPatient || slice == 0)
        return first;
    const std::string cosines = FindCommonValue(tag::ImageOrientationPatient, image);
    double spacing = 0; // negative against the normal
    image.FindFloat64(tag::SpacingBetweenSlices, spacing);
    if (!slice || cosines.empty() || spacing == 0)
        return std::nullopt;
    const DMVector3d normal = DMVector3d(cosines).Cross(DMVector3d(cosines, 3)),
                     position = DMVector3d(first) + normal * (spacing * *slice);
    return FormatExactly(position.x) + "\\" + FormatExactly(position.y) + "\\" + FormatExactly(position.z);
}
