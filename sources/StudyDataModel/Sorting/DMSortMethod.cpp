#include "StudyDataModel/Sorting/DMSortMethod.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Values/DMDicomDateTime.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "StudyDataModel/Images/DMFrameList.h"
#include "StudyDataModel/Images/Slice.h"
#include "StudyDataModel/Sorting/SortableUid.h"

#include <cmath>
#include <tuple>

namespace {

// Tells images of the same value apart: the pass in which they were taken, the place of the slice along its normal, the
// time, and at last the image's identity, so that there is an order in any case.
std::tuple<int, double, DMDicomDateTime, DMDicomDateTime, std::string> ReadPlace(const DMImage& image) {
    const auto getValue = [&](std::uint32_t tag) {
        return image.GetAttributeValue(tag, Relatives::None, ValueForm::Stored).value_or("");
    };
    const Slice& slice = image.GetSlice(1);
    const double distance = slice.position.value_or(DMVector3d()).Dot(slice.normal);
    return {LeadingInteger(getValue(tag::AcquisitionNumber)), std::isfinite(distance) ? distance : 0,
            DMDicomDateTime(getValue(tag::AcquisitionDate), getValue(tag::AcquisitionTime)),
            DMDicomDateTime(getValue(tag::ContentDate), getValue(tag::ContentTime)), // some devices tell this alone
            GetSortableUid(getValue(tag::SOPInstanceUID))};
}

} // namespace

int DMSortMethod::Compare(const DMFrame& a, const DMFrame& b) const {
    const Value valueA = ReadValue(a), valueB = ReadValue(b);
    if (!HasValue(valueA) || !HasValue(valueB) || valueA == valueB)
        return 0;
    return valueA < valueB ? -1 : 1;
}

void DMSortMethod::Insert(Frames& frames, std::unique_ptr<DMFrame> frame) const {
    if (!frame || !frame->IsValid())
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Invalid frame.\n");
    auto place =
        std::partition_point(frames.begin(), frames.end(), [&](const auto& other) { return Precedes(*other, *frame); });
    const auto isOfSameImage = [&](const auto& other) { return other->GetImage() == frame->GetImage(); };
    if (*frame != *frame->GetImage()->GetFrameList()->GetFirstFrame())
        if (const auto first = std::find_if(place, frames.end(), isOfSameImage); first != frames.end())
            place = std::partition_point(first, frames.end(), isOfSameImage);
    frames.insert(place, std::move(frame));
}

bool DMSortMethod::Precedes(const DMFrame& a, const DMFrame& b) const {
    if (a.GetImage() == b.GetImage())
        return false;
    const Value valueA = ReadValue(a), valueB = ReadValue(b);
    if (valueA == valueB)
        return ascending ? ReadPlace(*a.GetImage()) < ReadPlace(*b.GetImage())
                         : ReadPlace(*b.GetImage()) < ReadPlace(*a.GetImage());
    return ascending || !HasValue(valueA) || !HasValue(valueB) ? valueA < valueB : valueB < valueA;
}

// The archive may have left the value empty in its answer: then the data set tells it.
std::string DMSortMethod::ReadText(const DMFrame& frame, std::uint32_t tag) {
    const auto* const image = frame.GetImage();
    return image ? image->GetFrameValue(frame.GetFrameNumber(), tag, Relatives::None, ValueForm::Stored).value_or("")
                 : "";
}
