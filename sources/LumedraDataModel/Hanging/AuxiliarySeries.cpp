#include "LumedraDataModel/Hanging/AuxiliarySeries.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/Hanging/CriteriaMatching.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/Images/ExaminationRecord.h"

#include <set>

namespace {

constexpr std::size_t few = 3;

std::string GetValue(const DMDicomTreeElement& image, std::uint32_t tag) {
    return image.GetAttributeValue(tag).value_or("");
}

// An enhanced image has a whole stack in it.
bool IsEnhanced(const DMDicomTreeElement& image) {
    const std::string storageClass = GetValue(image, tag::SOPClassUID);
    return storageClass.starts_with("1.2.840.10008.5.1.4.1.1.2.") || // CT
           storageClass.starts_with("1.2.840.10008.5.1.4.1.1.4.");   // MR
}

bool HasFewSlices(const DMDicomTreeElement::Children& images) {
    return images.size() <= few && std::ranges::none_of(images, [](const auto& image) { return IsEnhanced(*image); });
}

ImagePlane GetPlane(DMDicomTreeElement& element) {
    auto* const image = dynamic_cast<DMImage*>(&element);
    if (!image)
        return ImagePlane::Unknown;
    if (image->GetImagePlane() == ImagePlane::Unknown)
        image->ComputeImagePlane();
    return image->GetImagePlane();
}

std::set<ImagePlane> FindPlanes(const DMDicomTreeElement::Children& images) {
    std::set<ImagePlane> planes;
    for (const auto& image : images)
        planes.insert(GetPlane(*image));
    planes.erase(ImagePlane::Unknown);
    return planes;
}

bool AreAtOnePlace(const DMDicomTreeElement::Children& images) {
    const std::string place = GetValue(*images.front(), tag::ImagePositionPatient);
    return !place.empty() && !IsEnhanced(*images.front()) && std::ranges::all_of(images, [&](const auto& image) {
        return GetValue(*image, tag::ImagePositionPatient) == place;
    });
}

bool IsLocalizer(const DMDicomTreeElement& series) {
    return GetValue(*series.GetChildren().front(), tag::ImageType).find("LOCALIZER") != std::string::npos;
}

bool HasScreenCaptures(const DMDicomTreeElement& series) {
    const auto& images = series.GetChildren();
    return !images.empty() && IsScreenCapture(GetValue(*images.front(), tag::SOPClassUID));
}

bool LooksAuxiliary(const DMDicomTreeElement& series) {
    constexpr std::size_t mostImages = 60; // larger series are made to be read, whatever they look like
    const auto& images = series.GetChildren();
    if (images.empty() || images.size() > mostImages)
        return images.empty();
    return HasFewSlices(images) || HasScreenCaptures(series) || IsLocalizer(series) || FindPlanes(images).size() > 1 ||
           AreAtOnePlace(images);
}

// An MR study may have been made for slices in several planes, or at one place: of bile ducts, of a beating heart.
bool IsOfOwnUse(const DMDicomTreeElement& series) {
    constexpr std::size_t planesOfLocalizers = 3;
    return HasModality(series, {"MR"}) && !series.GetChildren().empty() && !IsLocalizer(series) &&
           FindPlanes(series.GetChildren()).size() < planesOfLocalizers;
}

} // namespace

bool IsWorkedOutFromImages(const DMDicomTreeElement& series) {
    return HasModality(series, {"SEG", "REG", "RTDOSE", "RTPLAN", "RTSTRUCT"});
}

bool IsSupplement(const DMDicomTreeElement& series) {
    return IsWorkedOutFromImages(series) || HasModality(series, {"SR", "PR", "KO", "DOC"}) ||
           (HasScreenCaptures(series) && series.GetChildren().size() <= mostPages);
}

bool IsAuxiliary(const DMDicomTreeElement& series) {
    const auto hasOther = [&](const auto& isMain) {
        return std::ranges::any_of(series.GetParent()->GetChildren(),
                                   [&](const auto& other) { return isMain(*other); });
    };
    if (IsSupplement(series))
        return hasOther([](const auto& other) { return !IsSupplement(other); });
    return HasModality(series, {"CT", "MR"}) && LooksAuxiliary(series) && hasOther([](const auto& other) {
               return HasModality(other, {"CT", "MR"}) && !LooksAuxiliary(other);
           });
}

bool IsMissed(const DMDicomTreeElement& series) {
    if (HasModality(series, {"OT"}) && series.GetChildren().size() <= few) // a scanned request, say
        return false;
    if (IsSupplement(series))
        return HasScreenCaptures(series) && !IsAuxiliary(series); // as scanned films
    return !IsAuxiliary(series) || HasScreenCaptures(series) || IsOfOwnUse(series);
}
