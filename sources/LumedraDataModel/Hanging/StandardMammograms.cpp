#include "LumedraDataModel/Hanging/StandardMammograms.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/Hanging/RepeatedRadiographs.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "StudyDataModel/Hanging/DMDisplaySet.h"

#include <algorithm>
#include <ranges>
#include <set>
#include <span>
#include <tuple>

namespace {

struct Mammogram {
    const DMImage* image;
    std::size_t study; // from the newest on
    MammographyView view;
    std::string kind;
    bool isModified; // a magnified part, say
    bool isRaw;
    bool isTomosynthesis;
    bool isRepeatedLater;
    std::pair<int, int> number; // of its series and of the image
};

Mammogram Describe(DMImage& image, std::size_t study) {
    const auto getNumber = [&](std::uint32_t tag) {
        return LeadingInteger(image.GetAttributeValue(tag, Relatives::All).value_or(""));
    };
    return {.image = &image,
            .study = study,
            .view = GetMammographyView(image),
            .kind = GetKind(image),
            .isModified = !GetViewModifiers(image).empty(),
            .isRaw = image.GetAttributeValue(tag::PresentationIntentType) == "FOR PROCESSING",
            .isTomosynthesis = image.GetFrameList()->GetFrameCount() > 1,
            .isRepeatedLater = IsRepeatedLater(image),
            .number = {getNumber(tag::SeriesNumber), getNumber(tag::InstanceNumber)}};
}

// The newest come first, and of these the kind that shows most views.
void Sort(std::vector<Mammogram>& images) {
    std::map<std::string, std::set<MammographyView>> views;
    for (const auto& image : images)
        views[image.kind].insert(image.view);
    std::ranges::stable_sort(images, std::less<>(), [&](const Mammogram& image) {
        return std::tuple(image.isModified || image.isRaw, image.study, -std::ssize(views[image.kind]),
                          image.isTomosynthesis, image.isRepeatedLater, image.number);
    });
}

// Each day as one examination: whoever is called back after a screening has a study of its own for that. An ultrasound
// may have followed the newest ones.
std::vector<std::vector<Mammogram>> CollectDays(const std::vector<DMDisplaySet*>& displaySets) {
    std::vector<std::vector<Mammogram>> days;
    std::map<std::string, std::size_t> dayNumbers; // by their dates, or by studies without one
    std::map<const DMDicomTreeElement*, std::size_t> studyNumbers;
    std::set<const DMImage*> known;
    for (const auto* const displaySet : displaySets) {
        if (!IsMammogram(*displaySet->GetSeries()))
            continue;
        const auto* const study = displaySet->GetSeries()->GetParent();
        std::string day = study->GetAttributeValue(tag::StudyDate, Relatives::All).value_or("");
        if (day.empty())
            day = study->GetAttributeValue(tag::StudyInstanceUID, Relatives::All).value_or("");
        const std::size_t dayNumber = dayNumbers.try_emplace(day, dayNumbers.size()).first->second;
        const std::size_t studyNumber = studyNumbers.try_emplace(study, studyNumbers.size()).first->second;
        days.resize(dayNumbers.size());
        for (const auto& frame : displaySet->GetFrameList())
            if (known.insert(frame->GetImage()).second)
                days[dayNumber].push_back(Describe(*frame->GetImage(), studyNumber));
    }
    return days;
}

bool HasWholeView(const MammographyView& view, std::span<const std::vector<Mammogram>> days) {
    return std::ranges::any_of(days | std::views::join,
                               [&](const Mammogram& image) { return image.view == view && !image.isModified; });
}

// The one that shows a breast from almost the same direction
MammographyView GetNearestStandardView(const MammographyView& shown) {
    return {shown.side, shown.view.find("CC") == std::string::npos ? "MLO" : "CC"};
}

bool ContainsSide(const std::set<MammographyView>& views, const std::string& side) {
    return std::ranges::find(views, side, &MammographyView::side) != views.end();
}

struct Pair {
    std::size_t kind; // from 1 on
    bool isRepeated;
};

// Of each kind one image for each view that both breasts have
std::map<const Mammogram*, Pair> FindPairs(const std::vector<Mammogram>& images) {
    std::map<std::pair<std::string, MammographyView>, const Mammogram*> taken;
    for (const auto& image : images)
        taken.try_emplace({image.kind, image.view}, &image);
    std::map<std::string, std::size_t> kinds;
    std::map<const Mammogram*, Pair> pairs;
    for (const auto& image : images) {
        const MammographyView ofOtherBreast{image.view.side == "R" ? "L" : "R", image.view.view};
        const auto other = taken.find({image.kind, ofOtherBreast});
        if (!image.view.side.empty() && taken.at({image.kind, image.view}) == &image && other != taken.end())
            pairs[&image] = {kinds.try_emplace(image.kind, kinds.size() + 1).first->second,
                             image.study > 0 && other->second->study > 0};
    }
    return pairs;
}

} // namespace

bool StandardMammograms::Place::operator<(const Place& other) const {
    return std::tie(newOne, day, kind, view) < std::tie(other.newOne, other.day, other.kind, other.view);
}

StandardMammograms::StandardMammograms(const std::vector<DMDisplaySet*>& displaySets) {
    auto days = CollectDays(displaySets);
    if (days.empty())
        return;
    std::set<MammographyView> newestViews;
    for (const auto& image : days.front())
        newestViews.insert(GetNearestStandardView(image.view));
    areOfBothBreasts = ContainsSide(newestViews, "R") && ContainsSide(newestViews, "L");
    const auto findNewOne = [&](const MammographyView& view) {
        if (areOfBothBreasts || newestViews.contains(view))
            return NewOne::OfSameView;
        return ContainsSide(newestViews, view.side) ? NewOne::OfSameBreast : NewOne::None;
    };
    for (std::size_t day = 0; day < days.size(); ++day) {
        Sort(days[day]);
        const auto givesWay = [&](const Mammogram& image) {
            return day > 0 && image.isModified && HasWholeView(image.view, std::span(days).subspan(day));
        };
        std::set<MammographyView> views;
        for (const auto& shown : days[day])
            if (shown.view.IsStandard() && !givesWay(shown) && views.insert(shown.view).second)
                places[shown.image] = {findNewOne(shown.view), day, 0, shown.view};
    }
    auto& besides = days.front();
    std::erase_if(besides, [this](const Mammogram& image) { return places.contains(image.image); });
    for (const auto& [image, pair] : FindPairs(besides))
        places[image->image] = {NewOne::OfSameView, 0, pair.kind, image->view, pair.isRepeated};
}

std::optional<StandardMammograms::Place> StandardMammograms::FindPlace(const DMImage& image) const {
    const auto found = places.find(&image);
    return found == places.end() ? std::nullopt : std::optional(found->second);
}
