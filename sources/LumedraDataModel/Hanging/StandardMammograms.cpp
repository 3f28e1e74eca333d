#include "LumedraDataModel/Hanging/StandardMammograms.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "StudyDataModel/Hanging/DMDisplaySet.h"

#include <algorithm>
#include <set>
#include <tuple>

namespace {

struct Mammogram {
    const DMImage* image;
    MammographyView view;
    std::string kind; // images of one kind are compared with each other
    bool isSpecial;   // not what anybody begins with
    bool isTomosynthesis;
    std::pair<int, int> number; // of its series and of the image
};

std::string GetValue(const DMImage& image, std::uint32_t tag) {
    return image.GetAttributeValue(tag).value_or("");
}

Mammogram Describe(DMImage& image) {
    const std::string modifiers = GetViewModifiers(image);
    const auto getNumber = [&](std::uint32_t tag) {
        return LeadingInteger(image.GetAttributeValue(tag, Relatives::All).value_or(""));
    };
    return {.image = &image,
            .view = GetMammographyView(image),
            .kind = GetValue(image, tag::SOPClassUID) + GetValue(image, tag::ImageType) + modifiers,
            .isSpecial = !modifiers.empty() || GetValue(image, tag::PresentationIntentType) == "FOR PROCESSING",
            .isTomosynthesis = image.GetFrameList()->GetFrameCount() > 1,
            .number = {getNumber(tag::SeriesNumber), getNumber(tag::InstanceNumber)}};
}

// Those of the kind that shows most views come first.
void SortByKind(std::vector<Mammogram>& images) {
    std::map<std::string, std::set<MammographyView>> views;
    for (const auto& image : images)
        views[image.kind].insert(image.view);
    std::ranges::stable_sort(images, std::less<>(), [&](const Mammogram& image) {
        return std::tuple(image.isSpecial, -std::ssize(views[image.kind]), image.isTomosynthesis, image.number);
    });
}

// An ultrasound may have followed the newest mammograms.
std::map<const DMDicomTreeElement*, std::size_t> NumberStudies(const std::vector<DMDisplaySet*>& displaySets) {
    std::map<const DMDicomTreeElement*, std::size_t> numbers;
    for (const auto* const displaySet : displaySets)
        if (IsMammogram(*displaySet->GetSeries()))
            numbers.try_emplace(displaySet->GetSeries()->GetParent(), numbers.size());
    return numbers;
}

bool AreOfOneBreast(const std::set<MammographyView>& views) {
    return !views.empty() &&
           std::ranges::all_of(views, [&](const auto& view) { return view.side == views.begin()->side; });
}

// Of each kind one image for each view that both breasts have, with the number of its kind from 1 on
std::map<const Mammogram*, std::size_t> FindPairs(const std::vector<Mammogram>& images) {
    std::map<std::pair<std::string, MammographyView>, const Mammogram*> taken;
    for (const auto& image : images)
        taken.try_emplace({image.kind, image.view}, &image);
    std::map<std::string, std::size_t> kinds;
    std::map<const Mammogram*, std::size_t> pairs;
    for (const auto& image : images) {
        const MammographyView ofOtherBreast{image.view.side == "R" ? "L" : "R", image.view.view};
        if (!image.view.side.empty() && taken.at({image.kind, image.view}) == &image &&
            taken.contains({image.kind, ofOtherBreast}))
            pairs[&image] = kinds.try_emplace(image.kind, kinds.size() + 1).first->second;
    }
    return pairs;
}

} // namespace

bool StandardMammograms::Place::operator<(const Place& other) const {
    return std::tie(isWithoutNewOne, study, kind, view) <
           std::tie(other.isWithoutNewOne, other.study, other.kind, other.view);
}

StandardMammograms::StandardMammograms(const std::vector<DMDisplaySet*>& displaySets) {
    const auto numbers = NumberStudies(displaySets);
    std::vector<std::vector<Mammogram>> studies(numbers.size());
    std::set<const DMImage*> known;
    for (const auto* const displaySet : displaySets)
        if (IsMammogram(*displaySet->GetSeries()))
            for (const auto& frame : displaySet->GetFrameList())
                if (known.insert(frame->GetImage()).second)
                    studies[numbers.at(displaySet->GetSeries()->GetParent())].push_back(Describe(*frame->GetImage()));

    std::set<MammographyView> newestViews;
    for (std::size_t study = 0; study < studies.size(); ++study) {
        SortByKind(studies[study]);
        std::set<MammographyView> views;
        for (const auto& shown : studies[study])
            if (shown.view.IsStandard() && views.insert(shown.view).second)
                places[shown.image] = {AreOfOneBreast(newestViews) && !newestViews.contains(shown.view), study, 0,
                                       shown.view};
        if (newestViews.empty())
            newestViews = views;
    }
    if (!studies.empty()) {
        auto& besides = studies.front();
        std::erase_if(besides, [this](const Mammogram& image) { return places.contains(image.image); });
        for (const auto& [image, kind] : FindPairs(besides))
            places[image->image] = {false, 0, kind, image->view};
    }
    areOfBothBreasts = !newestViews.empty() && !AreOfOneBreast(newestViews);
}

std::optional<StandardMammograms::Place> StandardMammograms::FindPlace(const DMImage& image) const {
    const auto found = places.find(&image);
    return found == places.end() ? std::nullopt : std::optional(found->second);
}
