#include "LumedraDataModel/Hanging/RepeatedRadiographs.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/Hanging/CriteriaMatching.h"
#include "LumedraDataModel/Hanging/MammographyView.h"
#include "StudyDataModel/Images/DMImage.h"

#include <QDateTime>

#include <algorithm>
#include <chrono>

using namespace std::chrono_literals;

namespace {

std::string GetValue(const DMImage& image, std::uint32_t tag) {
    return image.GetAttributeValue(tag, Relatives::All, ValueForm::Stored).value_or("");
}

QDateTime GetTimeTaken(const DMImage& image) {
    constexpr std::size_t hoursAndMinutes = 4;
    for (const auto& [dateTag, timeTag] :
         {std::pair(tag::AcquisitionDate, tag::AcquisitionTime), {tag::SeriesDate, tag::SeriesTime}}) {
        const std::string text = GetValue(image, dateTag) + GetValue(image, timeTag).substr(0, hoursAndMinutes);
        if (const auto time = QDateTime::fromString(QString::fromStdString(text), "yyyyMMddHHmm"); time.isValid())
            return time;
    }
    return {};
}

bool IsPlainRadiograph(const DMImage& image) {
    return HasModality(image, {"CR", "DX", "MG"});
}

// Of a breast that is larger than the detector
bool IsPartialView(const DMImage& image) {
    std::string isPartial;
    return image.GetDataset() &&
           image.GetDataset()->FindString(tag::PartialView, isPartial) == DMBasicErrorCode::SUCCESS &&
           isPartial == "YES";
}

// Digital mammograms tell by codes what is special about a view, others by words at most.
bool ShowTheSame(const DMImage& image, const DMImage& other) {
    const auto isAlike = [&](std::uint32_t tag) { return GetValue(image, tag) == GetValue(other, tag); };
    const MammographyView view = GetMammographyView(image);
    const bool tellsInCodes = HasModality(image, {"MG"}) && view.IsStandard();
    return view == GetMammographyView(other) && GetKind(image) == GetKind(other) && !IsPartialView(image) &&
           !IsPartialView(other) &&
           (tellsInCodes || (isAlike(tag::SeriesDescription) && isAlike(tag::BodyPartExamined)));
}

// Among the images of the study of a radiograph
template <class Test>
bool IsAnyBeside(const DMImage& image, Test test) {
    const auto* const study = image.GetAncestor(level::Study);
    return study && IsPlainRadiograph(image) && std::ranges::any_of(study->GetChildren(), [&](const auto& series) {
               return std::ranges::any_of(series->GetChildren(), [&](const auto& element) {
                   const auto* const other = dynamic_cast<const DMImage*>(element.get());
                   return other && test(*other);
               });
           });
}

} // namespace

bool IsLaterRadiograph(const DMImage& image, const DMImage& other) {
    // Right and left may follow each other without a side. Breasts tell it: nobody takes one twice without a reason.
    const auto atOneGo = IsMammogram(image) && !GetMammographyView(image).side.empty() ? 1min : 5min;
    if (image.GetAncestor(level::Study) != other.GetAncestor(level::Study) || !IsPlainRadiograph(image) ||
        !ShowTheSame(image, other))
        return false;
    const QDateTime time = GetTimeTaken(image), otherTime = GetTimeTaken(other);
    return time.isValid() && otherTime.isValid() && time - otherTime >= atOneGo;
}

bool IsRepeatedLater(const DMImage& image) {
    return IsAnyBeside(image, [&](const DMImage& other) { return IsLaterRadiograph(other, image); });
}
