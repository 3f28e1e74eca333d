#include "LumedraDataModel/Hanging/DealDisplaySets.h"

#include "LumedraDataModel/Hanging/AuxiliarySeries.h"
#include "LumedraDataModel/Hanging/CriteriaMatching.h"
#include "LumedraDataModel/Hanging/HangingOrder.h"

#include <dcmtk/dcmdata/dcuid.h>

#include <functional>
#include <optional>
#include <ranges>
#include <span>

// WHERE IMAGES HANG
//
// "Today" is the day of the newest study that was chosen. Whatever else was chosen is "earlier".
//
// The hanging protocol is the one that the user has put first in his list. Else
// - when today has a single image or stack, it takes a grid, with earlier ones, too, and so do several studies of
//   today;
// - others take the first protocol of the list for today's modality that has a place for each of today's radiographs,
//   at least four for mammograms (stacks always fit), and places for earlier images exactly when such were chosen: of
//   the same kind (X-rays, mammograms, CT and so on) and part of the body;
// - when there is none, they take a grid, too.
// The grid is the smallest one with a place for each of today's radiographs and stacks, and as many again when there
// are earlier ones; or else the largest. Localizers and the like need no place.
//
// These come first, as they are built in ("/" stands between rows, "||" between monitors):
//                     on one monitor                                   on two
//   X-rays            frontal | lateral                                frontal || lateral
//   and earlier ones  old frontal | old lateral / frontal | lateral    old frontal | frontal || lateral | old lateral
//   mammograms        RCC | LCC / RMLO | LMLO                          the same; of CR: RCC / RMLO || LCC / LMLO
//   CT                coronal or sagittal | axial                      coronal or sagittal || axial
//   MR                coronal | axial | sagittal                       coronal / sagittal || axial
//   others            the first series                                 the first || the second
// Only X-rays have one with places for earlier images. The grids are 1 X 1, 1 X 2 and 2 X 2 viewports on each monitor.
//
// 1. Today's images come first. Localizers, single slices, captured pages, and magnified or rejected radiographs come
//    behind the others; then the newest study, and in it the numbers of the series. Of the radiographs of one series
//    the first one hangs, and the others when each series has its place.
// 2. A viewport takes the first that meets what it asks for, a localizer where there is nothing else. Those that ask
//    for the same take turns; if they differ in their window they show the same, as long as each radiograph has a
//    place.
// 3. In a grid, the last stack of a study with several makes room for a study that has no place. Radiographs make none,
//    and the grid does not grow for it.
// 4. In a grid, mammograms of each day have places of their own, whatever comes of them: four of 8 or more (RCC | LCC /
//    RMLO | LMLO), two of 4 (right | left), one of 2. Today has twice as many if it needs them, of 8 only for whole
//    views. While today's arrive, whole ones take theirs of four places at once; in fewer they wait for each other.
//    When today has none, this holds only if no other earlier images were chosen.
// 5. A special view of the same breast and day takes the place of a missing one: magnified, spot, lateral and all other
//    views, repeated ones, and slices of what a picture shows, too. One breast never lies in the other's place, nor
//    with contrast agent beside the other without it, and no earlier study in today's, nor the other way round. Only
//    where one breast alone was examined do its other views take places that stay empty; in two places they are LCC |
//    LMLO.
// 6. Of earlier radiographs those of the same part and side come first, in the order of today's. This holds for the
//    place of the prior study, too: an older right knee comes before the last left one. Beside such a place, those of
//    today come first that have an earlier one.
// 7. A viewport that finds nothing takes the first radiograph that nobody would see otherwise. It takes such a stack
//    only if it asks for a plane alone, and the study has none in it.
// 8. What is left of these studies, chosen or not: Next Series, and "Not shown: N". When no viewport finds anything,
//    the plain grid opens.

namespace {

using ViewPort = DMHangingProtocolMonitorViewPort;
using DisplaySets = DMDisplaySetManager::DisplaySets;

// Viewports that would all show the same, and what they share out instead.
struct Share {
    const ViewPort* viewPort; // the first of them
    bool takesTurns;          // with those that ask for the same in another window
    Choices choices = {};
    std::size_t taken = 0;

    bool IsFor(const ViewPort& other) const {
        return other.AsksForSameImages(*viewPort) && (takesTurns || other.IsLike(*viewPort));
    }
};

// As localizers do
bool AsksOnlyForPlane(const ViewPort& viewPort) {
    const auto& criteria = viewPort.mDisplayCriteria;
    const std::size_t others = criteria.HasCriterium(tag::StudyDate) ? 1 : 0;
    return criteria.HasCriterium(tag::ImagePlane) && criteria.GetNumberOfCriteria() == 1 + others;
}

bool IsAboutStudy(const DMCriterium& criterium) {
    constexpr std::uint32_t tags[] = {tag::StudyDate, tag::StudyTime, tag::SeriesDate, tag::SeriesTime};
    return std::ranges::find(tags, criterium.mTag) != std::end(tags);
}

// The breast and view that a viewport is for, as far as it is for one only
MammographyView FindAskedMammogram(const ViewPort& viewPort) {
    auto criteria = viewPort.mDisplayCriteria.GetCriteria();
    std::erase_if(criteria, IsAboutStudy);
    std::set<std::string> sides, views;
    for (const char* const side : {"R", "L"})
        for (const char* const modality : {"MG", "CR"})
            for (const char* const view : {"CC", "MLO"}) {
                DMDicomTreeElement image(level::Image);
                image.SetAttributeValue(tag::Modality, modality);
                image.SetAttributeValue(tag::BodyPartExamined, "BREAST");
                image.SetAttributeValue(tag::ViewPosition, view);
                image.SetAttributeValue(tag::ImageLaterality, side);
                if (MatchCriteria(criteria, {&image}, {})) {
                    sides.insert(side);
                    views.insert(view);
                }
            }
    const auto getOnly = [](const auto& found) { return found.size() == 1 ? *found.begin() : std::string(); };
    return {getOnly(sides), getOnly(views)};
}

// "R" or "L"; empty when it shows none or does not tell it
std::string GetBreast(const Choice& choice) {
    return !choice.IsEmpty() && IsMammogram(choice.GetSeries()) ? choice.GetView().side : "";
}

class Dealer {
public:
    Dealer(const DMDisplaySetManager& manager, ImagesToCome toCome)
        : manager(manager),
          toCome(toCome),
          displaySets(manager.GetAllDisplaySets(DMDisplaySetManager::Reports::Excluded)),
          order(manager) {}
    Deal DealAll();

private:
    bool IsInVain(const DMDisplaySet& displaySet) const {
        return displaySet.GetFrameCount() == 0 &&
               (toCome == ImagesToCome::None || manager.HasAllImages(*displaySet.GetSeries()));
    }
    Share& GetShare(const ViewPort& viewPort);
    bool TakeTurns(const ViewPort& viewPort, const DisplaySets& sets) const;
    std::size_t CountPlaces(const std::function<bool(const ViewPort&)>& isMeant) const;
    DisplaySets FindDisplaySets(const ViewPort& viewPort) const;
    Choices CollectInTime(const DisplaySets& sets, const ViewPort& viewPort) const;
    Choices FindChoices(const ViewPort& viewPort, const DisplaySets& sets) const;
    void AddOlderRadiographs(Choices& choices, const ViewPort& viewPort) const;
    Choices FindChoicesForGrid(const ViewPort& viewPort, DisplaySets sets, std::size_t places) const;
    void RemoveStudiesWithPlacesOfTheirOwn(DisplaySets& sets) const;
    using StudyTest = std::function<bool(const Choice&)>;
    StudyTest GetStudyTest(const ViewPort& viewPort) const; // whether something is of the study that belongs there

    using Elements = std::set<const DMDicomTreeElement*>; // images, and series of stacks
    Elements FindImages(std::size_t day) const;
    bool AreMammogramsMissing(std::size_t day) const;
    bool IsOneBreastAlone(std::size_t day) const;
    Choices HangMammograms(Choices choices, std::set<std::size_t> days, std::size_t places) const;
    Choices TakeDay(Choices& choices, std::optional<std::size_t> day, std::size_t count) const;
    static void GiveEachStudyAPlace(Choices& choices, std::size_t places);

    void FillEmptyPlaces(Deal& deal) const;
    enum class Breast { Same, Any }; // as the place is for
    DealtImages FindStandIn(const ViewPort& viewPort, const Elements& shown, Breast breast) const;

    const DMDisplaySetManager& manager;
    ImagesToCome toCome;
    DisplaySets displaySets;
    HangingOrder order;
    std::vector<Share> shares;
};

// What the viewports ask for

Deal Dealer::DealAll() {
    Deal deal;
    bool isAnyFound = false;
    for (const auto& monitor : manager.GetHangingProtocol().GetMonitors()) {
        auto& dealt = deal.emplace_back();
        if (!monitor.mbEnabled)
            continue;
        for (const auto& viewPort : monitor.GetViewPorts()) {
            Share& share = GetShare(viewPort);
            dealt.push_back(share.taken < share.choices.size() ? share.choices[share.taken++].images : DealtImages());
            isAnyFound |= dealt.back().displaySet != nullptr;
        }
    }
    if (toCome == ImagesToCome::None && isAnyFound)
        FillEmptyPlaces(deal);
    return deal;
}

Share& Dealer::GetShare(const ViewPort& viewPort) {
    const auto found = std::ranges::find_if(shares, [&](const Share& share) { return share.IsFor(viewPort); });
    if (found != shares.end())
        return *found;
    const DisplaySets sets = FindDisplaySets(viewPort);
    Share& share = shares.emplace_back(Share{&viewPort, TakeTurns(viewPort, sets)});
    share.choices =
        TakesWhatThereIs(viewPort)
            ? FindChoicesForGrid(viewPort, sets, CountPlaces([&](const auto& other) { return share.IsFor(other); }))
            : FindChoices(viewPort, sets);
    if (!viewPort.UsesPriorStudy() && !share.choices.empty() && !share.choices.front().IsEmpty() &&
        order.GetDay(share.choices.front()) > 0)
        share.choices.emplace(share.choices.begin()); // today's have not come: no earlier one takes their place
    return share;
}

std::size_t Dealer::CountPlaces(const std::function<bool(const ViewPort&)>& isMeant) const {
    std::ptrdiff_t count = 0;
    for (const auto& monitor : manager.GetHangingProtocol().GetMonitors())
        if (monitor.mbEnabled)
            count += std::ranges::count_if(monitor.GetViewPorts(), isMeant);
    return static_cast<std::size_t>(count);
}

// Viewports that differ in their window show the same, unless a radiograph would have no place then.
bool Dealer::TakeTurns(const ViewPort& viewPort, const DisplaySets& sets) const {
    const auto hasPlaceForEach = [&](const ViewPort& other) {
        return other.AsksForSameImages(viewPort) &&
               CollectChoices(sets, other).size() <= CountPlaces([&](const auto& like) { return like.IsLike(other); });
    };
    return std::ranges::none_of(sets, [](auto* set) { return Choice{{set}}.IsStack(); }) &&
           CountPlaces(hasPlaceForEach) == 0;
}

// Without those for which nothing has come or will come
DisplaySets Dealer::FindDisplaySets(const ViewPort& viewPort) const {
    auto sets = manager.GetDisplaySetsFor(viewPort);
    std::erase_if(sets, [this](const auto* set) { return IsInVain(*set); });
    return sets;
}

// Only images tell the side, so that earlier radiographs wait for each other.
Choices Dealer::CollectInTime(const DisplaySets& sets, const ViewPort& viewPort) const {
    Choices choices = CollectChoices(sets, viewPort);
    const auto isComing = [this](auto* set) {
        return !Choice{{set}}.IsStack() && !manager.HasAllImages(*set->GetSeries());
    };
    const bool dependsOnSide = order.IsTodayThere() ? order.AreSidesTold() : viewPort.UsesPriorStudy();
    if (toCome == ImagesToCome::Expected && dependsOnSide && std::ranges::any_of(displaySets, isComing))
        std::erase_if(choices, [this](const Choice& choice) { return order.GetDay(choice) > 0 && !choice.IsStack(); });
    return choices;
}

Choices Dealer::FindChoices(const ViewPort& viewPort, const DisplaySets& sets) const {
    Choices choices = CollectInTime(sets, viewPort);
    if (viewPort.UsesPriorStudy())
        AddOlderRadiographs(choices, viewPort);
    order.Sort(choices, manager.GetHangingProtocol().UsesPriorStudy() ? HangingOrder::First::Compared
                                                                      : HangingOrder::First::InOrder);
    return choices;
}

// Of the same part of the body, which the prior study may not show
void Dealer::AddOlderRadiographs(Choices& choices, const ViewPort& viewPort) const {
    auto criteria = viewPort.mDisplayCriteria.GetCriteria();
    std::erase_if(criteria, IsAboutStudy);
    const auto isOfStudy = [test = GetStudyTest(viewPort)](DMDisplaySet* set) { return test({{set}}); };
    for (const Choice& older :
         CollectInTime({std::ranges::find_if(displaySets, isOfStudy), displaySets.end()}, viewPort))
        if (order.GetDay(older) > 0 && order.ShowsPartOfToday(older) &&
            MatchCriteria(criteria, {older.radiograph->GetImage()}, {}))
            choices.push_back(older);
}

Choices Dealer::FindChoicesForGrid(const ViewPort& viewPort, DisplaySets sets, std::size_t places) const {
    auto others = displaySets;
    RemoveStudiesWithPlacesOfTheirOwn(others);
    std::set<std::size_t> daysOfMammograms, daysOfOthers;
    for (auto* const set : others)
        (IsMammogram(*set->GetSeries()) ? daysOfMammograms : daysOfOthers).insert(order.GetDay({{set}}));
    std::erase_if(others, [&](const auto* other) {
        return IsInVain(*other) ||
               std::ranges::any_of(sets, [=](const auto* set) { return set->GetSeries() == other->GetSeries(); });
    });
    sets.insert(sets.end(), others.begin(), others.end());
    Choices choices = CollectInTime(sets, viewPort);
    order.Sort(choices);
    const bool areMammogramsCompared =
        daysOfMammograms.contains(0) || daysOfOthers.upper_bound(0) == daysOfOthers.end();
    if (!viewPort.IsTiled() && !daysOfMammograms.empty() && areMammogramsCompared)
        return HangMammograms(std::move(choices), daysOfMammograms, places);
    GiveEachStudyAPlace(choices, std::min(choices.size(), places));
    return choices;
}

void Dealer::RemoveStudiesWithPlacesOfTheirOwn(DisplaySets& sets) const {
    for (const auto& monitor : manager.GetHangingProtocol().GetMonitors())
        for (const auto& viewPort : monitor.GetViewPorts())
            if (monitor.mbEnabled && viewPort.UsesPriorStudy())
                std::erase_if(sets, [isOfStudy = GetStudyTest(viewPort)](auto* set) { return isOfStudy({{set}}); });
}

// The last stack of a study that has several places makes room.
void Dealer::GiveEachStudyAPlace(Choices& choices, std::size_t places) {
    const std::span seen(choices.data(), places), unseen = std::span(choices).subspan(places);
    const auto countSeen = [&](const Choice& choice) {
        return std::ranges::count(seen, choice.GetStudy(), &Choice::GetStudy);
    };
    for (Choice& choice : unseen) {
        if (choice.IsEmpty() || countSeen(choice) > 0)
            continue;
        const auto fromLast = seen | std::views::reverse;
        const auto stack = std::ranges::find_if(
            fromLast, [&](const Choice& other) { return !other.IsEmpty() && other.IsStack() && countSeen(other) > 1; });
        if (stack != fromLast.end())
            std::swap(*stack, choice);
    }
}

Dealer::StudyTest Dealer::GetStudyTest(const ViewPort& viewPort) const {
    auto criteria = manager.ResolveRecencyCriteria(viewPort.mDisplayCriteria).GetCriteria();
    std::erase_if(criteria, std::not_fn(IsAboutStudy));
    return [this, criteria = std::move(criteria)](const Choice& choice) {
        return criteria.empty() ? order.GetDay(choice) == 0
                                : MatchCriteria(criteria, {choice.images.displaySet->GetSeries()}, {});
    };
}

// Mammograms in a grid

// Whether they have come or not. Some machines archive each mammogram twice, and nobody is shown its raw pixels.
Dealer::Elements Dealer::FindImages(std::size_t day) const {
    Elements images;
    for (auto* const set : displaySets)
        if (const auto& series = *set->GetSeries(); order.GetDay({{set}}) == day && !IsAuxiliary(series))
            for (const auto* const image : manager.GetExpectedImages(series))
                images.insert(Choice{{set}}.IsStack() ? &series : image);
    const auto isOfClass = [](const char* uid) {
        return [=](const auto* image) { return image->GetAttributeValue(tag::SOPClassUID) == uid; };
    };
    if (std::ranges::any_of(images, isOfClass(UID_DigitalMammographyXRayImageStorageForPresentation)))
        std::erase_if(images, isOfClass(UID_DigitalMammographyXRayImageStorageForProcessing));
    return images;
}

bool Dealer::AreMammogramsMissing(std::size_t day) const {
    return std::ranges::any_of(FindImages(day), [this](const auto* element) {
        const auto* const image = dynamic_cast<const DMImage*>(element);
        return image && IsMammogram(*image->GetParent()) &&
               std::ranges::none_of(displaySets, [=](const auto* set) { return set->ContainsImage(image); });
    });
}

bool Dealer::IsOneBreastAlone(std::size_t day) const {
    return order.GetBreasts(day).size() == 1 && !AreMammogramsMissing(day);
}

// Today, then the last day with whole views, as far as there is room.
Choices Dealer::HangMammograms(Choices choices, std::set<std::size_t> days, std::size_t places) const {
    const std::size_t ofDay = places >= 8 ? 4 : places >= 4 ? 2 : 1;
    const auto isOfToday = [this](const Choice& choice) { return order.GetDay(choice) == 0; };
    const bool needsMore = ofDay < 4 && std::ranges::any_of(choices, isOfToday) && FindImages(0).size() > ofDay;
    const std::size_t ofToday = std::min(places, needsMore ? 2 * ofDay : ofDay);
    const auto isComing = [this](std::size_t day) {
        return toCome == ImagesToCome::Expected && AreMammogramsMissing(day);
    };
    if (isComing(0))
        std::erase_if(choices, [&](const Choice& choice) {
            return ofToday < 4 || order.GetRank(choice) != HangingOrder::Rank::Usual || !choice.GetView().IsStandard();
        });
    Choices taken = TakeDay(choices, 0, ofToday);
    if (std::ranges::any_of(days, isComing))
        return taken;
    for (const Choice& next : Choices(choices))
        if (taken.size() < places && IsMammogram(next.GetSeries()) && !(isOfToday(next) && order.IsSpecial(next)) &&
            days.erase(order.GetDay(next)) > 0)
            std::ranges::copy(TakeDay(choices, order.GetDay(next), ofDay), std::back_inserter(taken));
    days.erase(0);
    taken.resize(std::min(places, taken.size() + days.size() * ofDay)); // for those that could not be loaded
    if (taken.size() < places)
        std::ranges::copy(TakeDay(choices, std::nullopt, places - taken.size()), std::back_inserter(taken));
    return taken;
}

// RCC | LCC / RMLO | LMLO. With less room right | left or, where one breast alone was examined, what comes first of it.
// Others take what stays empty. Without a day: whatever is left.
Choices Dealer::TakeDay(Choices& choices, std::optional<std::size_t> day, std::size_t count) const {
    const std::size_t compared = order.GetBreasts(0).empty() ? day.value_or(0) : 0;
    const std::string onlyBreast = count < 4 && IsOneBreastAlone(compared) ? *order.GetBreasts(compared).begin() : "";
    Choices taken(count);
    const auto isUnlike = [&](const Choice& choice, std::size_t beside) {
        return beside < count && !taken[beside].IsEmpty() && !order.IsSpecial(choice) &&
               !order.IsSpecial(taken[beside]) && order.GetRank(choice) != order.GetRank(taken[beside]);
    };
    const auto isOfBreast = [&](const Choice& choice, std::size_t place) {
        const std::string breast = GetBreast(choice);
        if (!onlyBreast.empty())
            return breast == onlyBreast;
        return count == 1 || (breast == (place % 2 == 0 ? "R" : "L") && !isUnlike(choice, place ^ 1));
    };
    const auto fill = [&](const auto& isFor) {
        for (const Choice& choice : std::exchange(choices, {})) {
            const bool isOfDay = !day || order.GetDay(choice) == *day;
            std::size_t place = 0;
            while (place < count && !(isOfDay && taken[place].IsEmpty() && isFor(choice, place)))
                ++place;
            (place < count ? taken[place] : choices.emplace_back()) = choice;
        }
    };
    if (count >= 4)
        fill([&](const Choice& choice, std::size_t place) {
            return (GetDirection(choice) == "CC") == (place % 4 < 2) && isOfBreast(choice, place);
        });
    fill(isOfBreast);
    fill([&, isAlone = IsOneBreastAlone(day.value_or(0))](const Choice& choice, std::size_t) {
        return isAlone || GetBreast(choice).empty();
    });
    return taken;
}

// What would not be seen otherwise

void Dealer::FillEmptyPlaces(Deal& deal) const {
    const auto forEachViewPort = [&](const auto& action) {
        for (std::size_t monitor = 0; monitor < deal.size(); ++monitor)
            for (std::size_t position = 0; position < deal[monitor].size(); ++position)
                action(deal[monitor][position],
                       manager.GetHangingProtocol().GetMonitor(monitor).GetViewPortAt(position));
    };
    Elements shown;
    forEachViewPort(
        [&](const DealtImages& images, const ViewPort& viewPort) { shown.merge(FindShown(images, viewPort)); });
    for (const auto breast : {Breast::Same, Breast::Any})
        forEachViewPort([&](DealtImages& images, const ViewPort& viewPort) {
            if (images.displaySet || TakesWhatThereIs(viewPort))
                return;
            images = FindStandIn(viewPort, shown, breast);
            shown.merge(FindShown(images, viewPort));
        });
}

DealtImages Dealer::FindStandIn(const ViewPort& viewPort, const Elements& shown, Breast breast) const {
    const StudyTest isOfStudy = GetStudyTest(viewPort);
    const MammographyView asked = FindAskedMammogram(viewPort);
    const bool isOneBreastAlone = IsOneBreastAlone(0) && !manager.GetHangingProtocol().UsesPriorStudy();
    if (breast == Breast::Same ? asked.side.empty() : !asked.side.empty() && !isOneBreastAlone)
        return {};
    const auto sets = FindDisplaySets(viewPort);
    const bool isPlaneMissing =
        AsksOnlyForPlane(viewPort) && std::ranges::none_of(sets, [&](auto* set) { return isOfStudy({{set}}); });

    ViewPort single = viewPort;
    single.tileMatrix = {};
    Choices choices = CollectChoices(manager.GetDisplaySets(DMDisplaySetManager::Reports::Excluded), single);
    order.Sort(choices);
    if (!asked.view.empty())
        std::ranges::stable_partition(choices,
                                      [&](const Choice& choice) { return GetDirection(choice) == asked.view; });
    const auto found = std::ranges::find_if(choices, [&](const Choice& choice) {
        const auto [side, view] = choice.GetView();
        // Whole views of a breast have places of their own.
        const bool isForBreast = (side == asked.side || (breast == Breast::Any && !side.empty())) &&
                                 (order.IsSpecial(choice) || view.empty());
        return (choice.radiograph || isPlaneMissing) && !shown.contains(choice.GetShown()) &&
               (isOfStudy(choice) ||
                (viewPort.UsesPriorStudy() && order.GetDay(choice) > 0 && order.ShowsPartOfToday(choice))) &&
               (asked.side.empty() || isForBreast);
    });
    if (found == choices.end())
        return {};
    const bool fitsAsAWhole = asked.side.empty() && found->images.displaySet->GetFrameCount() <=
                                                        static_cast<std::size_t>(viewPort.tileMatrix.GetRows() *
                                                                                 viewPort.tileMatrix.GetColumns());
    return fitsAsAWhole ? DealtImages{found->images.displaySet} : found->images;
}

} // namespace

bool TakesWhatThereIs(const ViewPort& viewPort) {
    return viewPort.mDisplayCriteria.GetNumberOfCriteria() == 1 &&
           viewPort.mDisplayCriteria.HasCriterium(tag::StudyDate) && !viewPort.UsesPriorStudy();
}

Deal DealDisplaySets(const DMDisplaySetManager& displaySets, ImagesToCome images) {
    return Dealer(displaySets, images).DealAll();
}
