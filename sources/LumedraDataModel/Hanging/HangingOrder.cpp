#include "LumedraDataModel/Hanging/HangingOrder.h"

#include "LumedraDataModel/Hanging/AuxiliarySeries.h"
#include "LumedraDataModel/Hanging/MatchingProtocols.h"
#include "LumedraDataModel/Hanging/RepeatedRadiographs.h"
#include "LumedraDataModel/Hanging/StudyAge.h"

#include <ranges>
#include <tuple>

namespace {

using ViewPort = DMHangingProtocolMonitorViewPort;

DMNavigatableFrameList SortFrames(const DMDisplaySet& displaySet, const ViewPort& viewPort) {
    DMNavigatableFrameList sorted;
    if (std::shared_ptr method = viewPort.mViewPortPresentationState.GetImageSortingData().CreateSortMethod())
        sorted.SetSortMethod(method);
    sorted.AddFrames(displaySet.GetFrameList());
    return sorted;
}

bool HasRadiographs(const DMDisplaySet& displaySet) {
    const auto& frames = displaySet.GetFrameList();
    return !frames.IsEmpty() && !frames.GetFirstFrame()->IsStackModality();
}

std::size_t CountShownAtOnce(const ViewPort& viewPort) {
    return static_cast<std::size_t>(viewPort.tileMatrix.GetRows() * viewPort.tileMatrix.GetColumns());
}

// Images of its series have come, but none for it so far.
bool IsUnlikely(const Choice& choice) {
    return choice.images.displaySet->GetFrameCount() == 0 &&
           std::ranges::any_of(choice.GetSeries().GetChildren(), [](const auto& element) {
               const auto* const image = dynamic_cast<const DMImage*>(element.get());
               return image && image->IsLoaded();
           });
}

// Of an arm, a leg or a breast. A chest tells how it was turned.
std::string GetSideOfBody(const Choice& choice) {
    return GetBodyPart(*choice.radiograph->GetImage()) == "CHEST" ? "" : choice.GetView().side;
}

// As far as both tell it
bool ShowTheSamePart(const Choice& choice, const Choice& other) {
    if (!choice.radiograph || !other.radiograph)
        return false;
    const std::string side = GetSideOfBody(choice), otherSide = GetSideOfBody(other);
    return IsMammogram(choice.GetSeries()) == IsMammogram(other.GetSeries()) &&
           AreOfOneBodyPart(*choice.radiograph->GetImage(), *other.radiograph->GetImage()) &&
           (side.empty() || otherSide.empty() || side == otherSide);
}

} // namespace

Choices CollectChoices(const DMDisplaySetManager::DisplaySets& displaySets, const ViewPort& viewPort) {
    const std::size_t shownAtOnce = CountShownAtOnce(viewPort);
    Choices choices, further;
    for (auto* const set : displaySets) {
        choices.push_back({{set}});
        if (!HasRadiographs(*set))
            continue;
        const auto sorted = SortFrames(*set, viewPort);
        const auto find = [&](std::size_t index) { return set->GetFrameList().FindFrame(*sorted.GetFrame(index)); };
        choices.back().radiograph = find(0);
        for (std::size_t index = shownAtOnce; index < sorted.GetFrameCount(); index += shownAtOnce)
            if (sorted.GetFrame(index)->GetFrameNumber() == 1)
                further.push_back({{set, find(index)}, find(index)});
    }
    choices.insert(choices.end(), further.begin(), further.end());
    return choices;
}

std::set<const DMDicomTreeElement*> FindShown(const DealtImages& images, const ViewPort& viewPort) {
    if (!images.displaySet)
        return {};
    if (!HasRadiographs(*images.displaySet))
        return {images.displaySet->GetSeries()};
    std::set<const DMDicomTreeElement*> shown;
    const auto sorted = SortFrames(*images.displaySet, viewPort);
    const auto first = images.firstFrame ? static_cast<std::size_t>(sorted.IndexOf(*images.firstFrame)) : 0;
    const std::size_t end = std::min(first + CountShownAtOnce(viewPort), sorted.GetFrameCount());
    for (std::size_t index = first; index < end; ++index)
        shown.insert(sorted.GetFrame(index)->GetImage());
    return shown;
}

std::string GetDirection(const Choice& choice) {
    const std::string view = choice.GetView().view;
    if (!IsMammogram(choice.GetSeries()))
        return view;
    return view.find("CC") != std::string::npos ? "CC" : "MLO";
}

HangingOrder::HangingOrder(const DMDisplaySetManager& opened) {
    std::map<std::string, std::size_t> earlierDays;
    for (const auto* const study : opened.GetStudies()) {
        const std::string date = study->GetAttributeValue(tag::StudyDate, Relatives::All).value_or("");
        days[study] =
            IsOfPriorStudy(*study, opened) ? earlierDays.try_emplace(date, earlierDays.size() + 1).first->second : 0;
        repeated.merge(FindRepeatedRadiographs(*study));
    }
    const auto displaySets = opened.GetAllDisplaySets(DMDisplaySetManager::Reports::Excluded);
    FindRepeatedMammograms(displaySets);
    Choices all = CollectChoices(displaySets, ViewPort());
    std::erase_if(all, [](const Choice& choice) { return !choice.radiograph; });
    Sort(all);
    for (const Choice& choice : all)
        (GetDay(choice) == 0 ? today : earlier).push_back(choice);
}

HangingOrder::Rank HangingOrder::GetRank(const Choice& choice) const {
    if (repeated.contains(choice.GetShown()))
        return Rank::Repeated;
    if (IsAuxiliary(choice.GetSeries()))
        return Rank::Special;
    if (!choice.radiograph || !IsMammogram(choice.GetSeries()))
        return Rank::Usual;
    const DMImage& image = *choice.radiograph->GetImage();
    if (!GetViewModifiers(image).empty() || (!choice.GetView().side.empty() && !choice.GetView().IsStandard()))
        return Rank::Special;
    const std::string type = image.GetAttributeValue(tag::ImageType).value_or("");
    return type.find("RECOMBINED") == type.npos ? Rank::Usual : Rank::WithContrastAgent;
}

// Of each view of a day one counts, rather a picture than the slices of a tomosynthesis.
void HangingOrder::FindRepeatedMammograms(const DMDisplaySetManager::DisplaySets& displaySets) {
    Choices mammograms;
    for (auto* const set : displaySets)
        std::ranges::copy_if(
            CollectChoices({set}, ViewPort()), std::back_inserter(mammograms),
            [](const Choice& choice) { return IsMammogram(choice.GetSeries()) && !choice.GetView().side.empty(); });
    std::ranges::stable_sort(mammograms, {}, [](const Choice& choice) {
        return choice.radiograph->GetImage()->GetFrameList()->GetFrameCount() > 1;
    });
    std::map<std::tuple<std::size_t, MammographyView, std::string, Rank>, const DMDicomTreeElement*> known;
    for (const Choice& choice : mammograms) {
        const std::string modifiers = GetViewModifiers(*choice.radiograph->GetImage());
        const auto first =
            known.try_emplace({GetDay(choice), choice.GetView(), modifiers, GetRank(choice)}, choice.GetShown()).first;
        if (first->second != choice.GetShown())
            repeated.insert(choice.GetShown());
    }
}

void HangingOrder::Sort(Choices& choices, First first) const {
    std::set<const DMDicomTreeElement*> known; // one image may lie in several display sets
    std::erase_if(choices,
                  [&](const Choice& choice) { return choice.radiograph && !known.insert(choice.GetShown()).second; });
    const auto isOther = [](const Choice& choice, const Choices& compared) {
        return choice.radiograph && !compared.empty() &&
               std::ranges::none_of(compared, [&](const Choice& other) { return ShowTheSamePart(choice, other); });
    };
    const auto findCounterpart = [this](const Choice& choice) {
        return std::ranges::find_if(today, [&](const Choice& other) {
            return ShowTheSamePart(choice, other) && GetDirection(choice) == GetDirection(other);
        });
    };
    const auto getKey = [&](const Choice& choice) {
        const std::size_t day = GetDay(choice);
        const auto [side, view] = IsMammogram(choice.GetSeries()) ? choice.GetView() : MammographyView();
        return std::tuple(IsUnlikely(choice), day > 0,
                          day > 0 ? isOther(choice, today) : first == First::Compared && isOther(choice, earlier),
                          GetRank(choice), day, day > 0 ? findCounterpart(choice) : today.end(), view != "CC",
                          view != "MLO", side == "L");
    };
    std::vector<std::pair<decltype(getKey(choices.front())), Choice>> sorted;
    for (const Choice& choice : choices)
        sorted.emplace_back(getKey(choice), choice);
    std::ranges::stable_sort(
        sorted, {}, [](const auto& entry) -> const auto& { return entry.first; });
    std::ranges::copy(sorted | std::views::values, choices.begin());
}

bool HangingOrder::ShowsPartOfToday(const Choice& choice) const {
    return std::ranges::any_of(today, [&](const Choice& other) { return ShowTheSamePart(choice, other); });
}

std::set<std::string> HangingOrder::GetBreasts(std::size_t day) const {
    std::set<std::string> breasts;
    for (const Choice& choice : day == 0 ? today : earlier)
        if (GetDay(choice) == day && IsMammogram(choice.GetSeries()))
            breasts.insert(choice.GetView().side);
    return breasts;
}

bool HangingOrder::AreSidesTold() const {
    return std::ranges::any_of(today, [](const Choice& choice) { return !GetSideOfBody(choice).empty(); });
}
