#include "LumedraDataModel/Hanging/RepeatedRadiographs.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/Hanging/CriteriaMatching.h"
#include "LumedraDataModel/Hanging/MammographyView.h"
#include "StudyDataModel/Images/DMImage.h"

#include <QDateTime>

#include <algorithm>
#include <array>
#include <chrono>
#include <map>
#include <ranges>
#include <vector>

using namespace std::chrono_literals;

namespace {

std::string GetValue(const DMImage& image, std::uint32_t tag) {
    return image.GetAttributeValue(tag, Relatives::All, ValueForm::Stored).value_or("");
}

QDateTime GetTimeTaken(const DMImage& image) {
    constexpr std::size_t hoursAndMinutes = 4;
    const auto getText = [&](std::uint32_t tag) { return QString::fromStdString(GetValue(image, tag)); };
    for (const auto& [dateTag, timeTag] :
         {std::pair(tag::AcquisitionDate, tag::AcquisitionTime), {tag::SeriesDate, tag::SeriesTime}}) {
        const auto date = QDate::fromString(getText(dateTag), "yyyyMMdd");
        const auto time = QTime::fromString(getText(timeTag).left(hoursAndMinutes), "HHmm");
        if (date.isValid() && time.isValid())
            return {date, time, Qt::UTC}; // wherever that was: only differences count
    }
    return {};
}

// Of a breast that is larger than the detector
bool IsPartialView(const DMImage& image) {
    std::string isPartial;
    return image.GetDataset() &&
           image.GetDataset()->FindString(tag::PartialView, isPartial) == DMBasicErrorCode::SUCCESS &&
           isPartial == "YES";
}

// The same for all that show the same. Digital mammograms tell by codes what is special about a view, others by words
// at most.
std::array<std::string, 5> Describe(const DMImage& image) {
    const MammographyView view = GetMammographyView(image);
    const bool tellsInCodes = HasModality(image, {"MG"}) && view.IsStandard();
    const auto getWords = [&](std::uint32_t tag) { return tellsInCodes ? "" : GetValue(image, tag); };
    return {view.side, view.view, GetKind(image), getWords(tag::SeriesDescription), getWords(tag::BodyPartExamined)};
}

// Right and left may follow each other without a side. Breasts tell it: nobody takes one twice without a reason.
std::chrono::minutes GetTimeAtOneGo(const DMImage& image) {
    return IsMammogram(image) && !GetMammographyView(image).side.empty() ? 1min : 5min;
}

} // namespace

std::set<const DMDicomTreeElement*> FindRepeatedRadiographs(const DMDicomTreeElement& study) {
    std::map<std::array<std::string, 5>, std::vector<std::pair<QDateTime, const DMImage*>>> alike;
    for (const auto& series : study.GetChildren())
        for (const auto& element : series->GetChildren()) {
            const auto* const image = dynamic_cast<const DMImage*>(element.get());
            if (!image || !HasModality(*image, {"CR", "DX", "MG"}) || IsPartialView(*image))
                continue;
            if (const auto time = GetTimeTaken(*image); time.isValid())
                alike[Describe(*image)].emplace_back(time, image);
        }
    std::set<const DMDicomTreeElement*> repeated;
    for (const auto& images : alike | std::views::values) {
        const QDateTime last = std::ranges::max(images | std::views::keys);
        for (const auto& [time, image] : images)
            if (last - time >= GetTimeAtOneGo(*image))
                repeated.insert(image);
    }
    return repeated;
}
