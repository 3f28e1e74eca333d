#include "LumedraDataModel/Hanging/UnseenImages.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/Hanging/AuxiliarySeries.h"
#include "LumedraDataModel/Hanging/CriteriaMatching.h"
#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "LumedraDataModel/Hanging/MatchingProtocols.h"
#include "LumedraDataModel/Hanging/RawMammogram.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "StudyDataModel/Images/DMImage.h"

#include <algorithm>

namespace {

// Of a scintigram, each side of the body is a frame.
std::size_t CountUnseen(const DMImage& image, bool isScintigram) {
    if (image.IsNoPicture() || IsRawOfShownMammogram(image))
        return 0;
    const int frames = isScintigram ? LeadingInteger(image.GetAttributeValue(tag::NumberOfFrames).value_or("")) : 1;
    if (frames <= 1)
        return image.IsSeen() ? 0 : 1;
    std::size_t count = 0;
    for (int frame = 1; frame <= frames; ++frame)
        count += image.IsSeen(frame) ? 0 : 1;
    return count;
}

std::size_t CountUnseenOneByOne(const DMDicomTreeElement& series) {
    const bool isScintigram = CountScintigrams(series) > 0;
    std::size_t count = series.GetChildren().empty() ? 1 : 0; // the archive has not told them
    for (const auto& element : series.GetChildren())
        if (const auto* const image = dynamic_cast<const DMImage*>(element.get()))
            count += CountUnseen(*image, isScintigram);
    return count;
}

// Of what was opened
std::size_t CountUnloaded(const DMDicomTreeElement& series, const DMDisplaySetManager& opened) {
    if (opened.GetExpectedImages(series).empty())
        return 0;
    return static_cast<std::size_t>(std::ranges::count_if(series.GetChildren(), [](const auto& element) {
        const auto* const image = dynamic_cast<const DMImage*>(element.get());
        return image && !image->IsLoaded() && !image->IsNoPicture();
    }));
}

bool AreOfOneKind(const DMDicomTreeElement& series, const DMDicomTreeElement& other) {
    return series.GetAttributeValue(tag::Modality) == other.GetAttributeValue(tag::Modality) &&
           AreOfOneBodyPart(series, other);
}

} // namespace

bool IsAnySeen(const DMDicomTreeElement& series) {
    return std::ranges::any_of(series.GetChildren(), [](const auto& element) {
        const auto* const image = dynamic_cast<const DMImage*>(element.get());
        return image && image->IsSeen();
    });
}

UnseenImages FindUnseenImages(const DMDicomTreeElement& study, const DMDisplaySetManager& opened) {
    UnseenImages unseen;
    for (const auto& series : study.GetChildren()) {
        if (!IsMissed(*series))
            continue;
        const bool isStack =
            IsStackModality(series->GetAttributeValue(tag::Modality).value_or("")) && CountScintigrams(*series) == 0;
        if (isStack && !IsAnySeen(*series)) {
            ++unseen.count;
            unseen.areWorthAQuestion |= std::ranges::none_of(study.GetChildren(), [&](const auto& other) {
                return IsAnySeen(*other) && AreOfOneKind(*series, *other);
            });
            continue;
        }
        const std::size_t images = isStack ? CountUnloaded(*series, opened) : CountUnseenOneByOne(*series);
        unseen.count += images;
        unseen.areWorthAQuestion |= images > 0;
    }
    return unseen;
}

std::string DescribeUnseenImages(const DMDisplaySetManager& opened) {
    std::string text;
    for (const auto* const study : opened.GetStudies())
        if (const std::size_t count = FindUnseenImages(*study, opened).count; count > 0)
            text += (text.empty() ? "" : ", ") + std::to_string(count) +
                    (IsOfPriorStudy(*study, opened) || IsOtherStudyOfSameDay(*study, opened)
                         ? " of " + DescribeStudyDate(*study, opened)
                         : "");
    return text;
}
