#include "LumedraDataModel/Hanging/DealDisplaySets.h"

#include "LumedraDataModel/Hanging/AuxiliarySeries.h"
#include "LumedraDataModel/Hanging/CriteriaMatching.h"
#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "LumedraDataModel/Hanging/MatchingProtocols.h"
#include "LumedraDataModel/Hanging/RepeatedRadiographs.h"
#include "LumedraDataModel/Hanging/StandardMammograms.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "StudyDataModel/Images/DMNavigatableFrameList.h"

#include <functional>
#include <ranges>
#include <set>
#include <span>

// Which images lie in which viewport
//
// 1. A viewport shows what it asks for: series or radiographs. Those that ask for the same and show it alike, as in a
//    grid, get one each, in turn. Those that differ, in their window for example, show the same. They get radiographs
//    in turn, too, when some would not be seen otherwise. Of a radiograph that was repeated the latest comes first, but
//    for grids, which keep the order of the numbers.
// 2. Stacks come before localizers, single slices and summaries, then the numbers of the series decide. Radiographs of
//    one series lie side by side when each series has a place. Of mammograms the standard views come first, each as it
//    was taken last, and in a grid each day has the right breast on the left. Earlier images get what room the
//    mammograms of the newest day leave, when all of these have come; rejected ones leave theirs. Of other studies that
//    were chosen none is left out of a grid as long as one has several stacks there. Earlier limbs come in the order of
//    the newest ones, left beside left, and last those of a side that these do not show. In the place of the prior
//    study they give way to the same limb in an older one, and beside it the limb that was taken before comes first.
//    Devices have words of their own for the parts: where these leave it open, a limb of the same side comes after
//    those that surely show the same part. Magnified parts of earlier breasts give way to the whole one in an older
//    study. The sides of a scintigram lie side by side, too: front and back before all stacks of a grid.
// 3. An empty viewport takes what would not be seen otherwise, unless that contradicts its place. The newest study
//    never lies in the place of an earlier one nor the other way round, one breast in the place of the other only when
//    that was not examined and its own places are taken, and no stack where its study has one in the plane that is
//    asked for. Viewports that choose stacks by more than their plane stay empty. Tiles with room for a whole series
//    show it from its beginning, unless they are for one breast.
// 4. When no viewport finds what it asks for, all take what there is, in its order. With places for one breast alone,
//    they take no mammogram that may as well be of the other.
//
// The protocol is chosen so that there is room; see MatchingProtocols.cpp. What is left can be reached from every
// viewport with Next Series.

namespace {

using ViewPort = DMHangingProtocolMonitorViewPort;

// What a viewport may begin with
struct Choice {
    DealtImages images;
    const DMFrame* radiograph = nullptr; // that is seen first; null for stacks, and before any has come
};
using Choices = std::vector<Choice>;

const DMDicomTreeElement* GetStudy(const Choice& choice) {
    return choice.images.displaySet ? choice.images.displaySet->GetSeries()->GetParent() : nullptr;
}

// Viewports that would all show the same, and what they share out instead.
struct Share {
    const ViewPort* viewPort; // the first of them
    Choices choices;
    std::size_t taken = 0;
};

bool HasScintigrams(const DMDisplaySet& displaySet) {
    return CountScintigrams(*displaySet.GetSeries()) > 0;
}

// Stacks and movies stay together.
bool HasRadiographs(const DMDisplaySet& displaySet) {
    const auto& frames = displaySet.GetFrameList();
    return !frames.IsEmpty() && (!frames.GetFirstFrame()->IsStackModality() || HasScintigrams(displaySet));
}

// One image shows the body from both sides. Only what the archive has listed counts: places that depend on what has
// come would change while the user scrolls there.
bool HasFrontAndBack(const DMDisplaySet& displaySet) {
    const auto& images = displaySet.GetSeries()->GetChildren();
    return images.size() == 1 && HasScintigrams(displaySet) &&
           images.front()->DMDicomTreeElement::GetAttributeValue(tag::NumberOfFrames) == "2";
}

// Also before its images have come
bool IsStack(const DMDisplaySet& displaySet) {
    return IsStackModality(displaySet.GetSeries()->GetAttributeValue(tag::Modality).value_or(""));
}

DMNavigatableFrameList SortFrames(const DMDisplaySet& displaySet, const ViewPort& viewPort) {
    DMNavigatableFrameList sorted;
    if (std::shared_ptr method = viewPort.mViewPortPresentationState.GetImageSortingData().CreateSortMethod())
        sorted.SetSortMethod(method);
    sorted.AddFrames(displaySet.GetFrameList());
    return sorted;
}

std::size_t CountShownAtOnce(const ViewPort& viewPort) {
    return static_cast<std::size_t>(viewPort.tileMatrix.GetRows() * viewPort.tileMatrix.GetColumns());
}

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

// The breast and view that a viewport is for, as far as it is for one only: a mammogram of the other one would not do.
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

// What can be seen when the images are opened
class ShownImages {
public:
    void Add(const DealtImages& images, const ViewPort& viewPort);
    bool Contains(const Choice& choice) const {
        return choice.radiograph ? radiographs.ContainsFrame(*choice.radiograph)
                                 : stacks.contains(choice.images.displaySet->GetSeries());
    }

private:
    std::set<const DMDicomTreeElement*> stacks; // their series
    DMFrameList radiographs;
};

void ShownImages::Add(const DealtImages& images, const ViewPort& viewPort) {
    if (!images.displaySet)
        return;
    if (!HasRadiographs(*images.displaySet))
        return (void)stacks.insert(images.displaySet->GetSeries());
    const auto sorted = SortFrames(*images.displaySet, viewPort);
    const auto first = images.firstFrame ? static_cast<std::size_t>(sorted.IndexOf(*images.firstFrame)) : 0;
    const std::size_t end = std::min(first + CountShownAtOnce(viewPort), sorted.GetFrameCount());
    for (std::size_t index = first; index < end; ++index)
        radiographs.AddFrameCopy(*sorted.GetFrame(index));
}

// Images of its series have come, but none for it so far.
bool IsUnlikely(const Choice& choice) {
    const auto isLoaded = [](const auto& element) {
        const auto* const image = dynamic_cast<const DMImage*>(element.get());
        return image && image->IsLoaded();
    };
    const DMDisplaySet& displaySet = *choice.images.displaySet;
    return displaySet.GetFrameCount() == 0 && std::ranges::any_of(displaySet.GetSeries()->GetChildren(), isLoaded);
}

// Without a place of its own, a tomosynthesis of a standard view repeats in slices what a picture shows, and a rejected
// exposure what was taken again.
bool IsShownByAnother(DMImage& image) {
    return IsRepeatedLater(image) || (image.GetFrameList()->GetFrameCount() > 1 &&
                                      GetMammographyView(image).IsStandard() && GetViewModifiers(image).empty());
}

void PutLatestRepeatedFirst(Choices& choices) {
    for (auto choice = choices.begin(); choice != choices.end(); ++choice)
        for (auto later = choice + 1; later != choices.end(); ++later)
            if (choice->radiograph && later->radiograph &&
                IsLaterRadiograph(*later->radiograph->GetImage(), *choice->radiograph->GetImage()))
                std::iter_swap(choice, later);
}

// "R" or "L" when a radiograph tells which arm or leg it shows, and its view. Breasts hang by rules of their own.
MammographyView GetViewOfLimb(const Choice& choice) {
    return choice.radiograph && !IsMammogram(*choice.images.displaySet->GetSeries())
               ? GetMammographyView(*choice.radiograph->GetImage())
               : MammographyView();
}

// By a word of DICOM's, as in "KNEE JOINT"; empty when there is only a device's own or a general one, such as
// EXTREMITY.
std::string_view FindDistinctPart(const DMImage& image) {
    constexpr std::string_view parts[] = {
        "HEAD",     "SKULL",    "NECK",    "CHEST",   "ABDOMEN", "PELVIS",  "SPINE", "CSPINE",    "TSPINE", "LSPINE",
        "SHOULDER", "CLAVICLE", "SCAPULA", "HUMERUS", "ELBOW",   "FOREARM", "WRIST", "HAND",      "THUMB",  "FINGER",
        "HIP",      "FEMUR",    "THIGH",   "KNEE",    "PATELLA", "ANKLE",   "FOOT",  "CALCANEUS", "TOE"};
    const std::string words = " " + GetBodyPart(image) + " ";
    const auto* const found = std::ranges::find_if(
        parts, [&](std::string_view part) { return words.find(" " + std::string(part) + " ") != std::string::npos; });
    return found == std::end(parts) ? std::string_view() : *found;
}

// How an earlier arm or leg suits those to be read, best first
enum class Likeness { SamePart, PerhapsSamePart, None };

struct Limb {
    std::string side; // empty when it is not told
    const DMImage* image = nullptr;

    Likeness CompareWith(const Limb& other) const {
        if (side.empty() || side != other.side)
            return Likeness::None;
        const auto part = FindDistinctPart(*image), otherPart = FindDistinctPart(*other.image);
        if (AreOfOneBodyPart(*image, *other.image) || (!part.empty() && part == otherPart))
            return Likeness::SamePart;
        return part.empty() == otherPart.empty() ? Likeness::None : Likeness::PerhapsSamePart;
    }
};

Limb GetLimb(const Choice& choice) {
    const std::string side = GetViewOfLimb(choice).side;
    if (side.empty())
        return {};
    const DMImage* const image = choice.radiograph->GetImage();
    return GetBodyPart(*image) == "CHEST" ? Limb() : Limb{side, image}; // a chest tells how it was turned
}

// From above or from the side, as the viewport asks; what was taken again has no preference.
bool HasDirectionOf(const MammographyView& asked, const Choice& choice) {
    const auto isFromAbove = [](const MammographyView& shown) { return shown.view.find("CC") != std::string::npos; };
    if (asked.view.empty() || !choice.radiograph)
        return true;
    DMImage& image = *choice.radiograph->GetImage();
    return isFromAbove(GetMammographyView(image)) == isFromAbove(asked) && !IsShownByAnother(image);
}

// What viewports show that ask for the same, but in another window or in tiles
enum class UnlikeViewPorts { ShowTheSame, TakeTurns };

class Dealer {
public:
    Dealer(const DMDisplaySetManager& manager, ImagesToCome toCome, UnlikeViewPorts unlike)
        : manager(manager),
          toCome(toCome),
          unlike(unlike),
          displaySets(manager.GetAllDisplaySets(DMDisplaySetManager::Reports::Excluded)),
          mammograms(displaySets) {
        for (const auto* const study : manager.GetStudies())
            if (!IsOfPriorStudy(*study, manager))
                studiesToRead.insert(study);
        for (auto* const set : displaySets)
            for (const Choice& choice : CollectChoices({set}, ViewPort()))
                if (const Limb limb = GetLimb(choice); !limb.side.empty())
                    (IsToBeRead(*set) ? limbsToRead : earlierLimbs).push_back(limb);
    }

    Deal DealAll();
    bool HasUnlikeViewPorts() const; // which ask for the same
    std::ptrdiff_t CountUnseenRadiographs(const Deal& deal) const;
    Deal Complete(Deal deal); // fills empty viewports when no images are expected

private:
    using DisplaySets = DMDisplaySetManager::DisplaySets;

    bool ShareImages(const ViewPort& viewPort, const ViewPort& other) const;
    Share& GetShare(const ViewPort& viewPort);
    Choices FindChoices(const ViewPort& viewPort) const;
    static Choices CollectChoices(const DisplaySets& sets, const ViewPort& viewPort);
    Choices GetChoices(const DisplaySets& sets, const ViewPort& viewPort) const;
    Choices FindEarlierLimbs(const ViewPort& viewPort, Likeness betterThan) const;
    void PreferWholeBreast(Choices& choices, const ViewPort& viewPort) const;
    static Likeness CompareWithAll(const std::vector<Limb>& limbs, const Choice& choice) {
        Likeness best = Likeness::None;
        for (const Limb& limb : limbs)
            best = std::min(best, limb.CompareWith(GetLimb(choice)));
        return best;
    }
    Likeness GetLikeness(const Choice& choice) const {
        const bool isSideTold = !limbsToRead.empty() && !GetLimb(choice).side.empty();
        return isSideTold ? CompareWithAll(limbsToRead, choice) : Likeness::SamePart;
    }
    bool IsEarlierOfSameLimb(const Choice& choice) const {
        return CompareWithAll(limbsToRead, choice) != Likeness::None && !IsToBeRead(*choice.images.displaySet);
    }
    void PutInOrderOfReading(Choices& choices) const;
    static void PutFrontAndBackFirst(Choices& choices, std::size_t places);
    enum class MammogramOrder { StandardViewsFirst, NewestStudyFirst };
    void PutMainImagesFirst(Choices& choices, MammogramOrder order = MammogramOrder::StandardViewsFirst) const;
    std::size_t CountPlaces(const ViewPort& viewPort) const; // for what this one asks for
    std::optional<StandardMammograms::Place> FindPlace(const Choice& choice) const;
    Choices PairBreasts(Choices choices, std::size_t places) const;
    void LineUpBreasts(Choices& choices, const ViewPort& viewPort) const;
    std::string GetSide(const Choice& choice) const;
    void RemoveStudiesWithPlacesOfTheirOwn(DisplaySets& sets) const;
    static void GiveEachStudyAPlace(Choices& choices, std::size_t places);
    std::size_t CountNewestMammograms() const;
    bool IsOnlyOneBreastShown() const;
    bool AreNewestMammogramsComing() const;
    Choices KeepPlacesOfMammograms(const Choices& choices) const;
    bool IsInVain(const DMDisplaySet& displaySet) const;
    bool IsOfNewestStudy(const DMDisplaySet& displaySet) const {
        return displaySet.GetSeries()->GetParent() == displaySets.front()->GetSeries()->GetParent();
    }
    bool IsToBeRead(const DMDisplaySet& displaySet) const {
        return studiesToRead.contains(displaySet.GetSeries()->GetParent());
    }
    using StudyTest = std::function<bool(const Choice&)>;
    StudyTest GetStudyTest(const ViewPort& viewPort) const; // whether something is of the study that belongs there

    void ForEachViewPort(auto& deal, const auto& action) const;
    ShownImages FindShown(const Deal& deal) const;
    enum class Breast { Same, Any }; // as the place is for
    DealtImages FindStandIn(const ViewPort& viewPort, const ShownImages& shown, Breast breast);
    bool ContradictsSide(const Choice& choice, const std::string& side) const;
    bool IsForOneBreast() const;

    const DMDisplaySetManager& manager;
    ImagesToCome toCome;
    UnlikeViewPorts unlike;
    DisplaySets displaySets;
    StandardMammograms mammograms;
    std::set<const DMDicomTreeElement*> studiesToRead; // those of the newest day
    std::vector<Limb> limbsToRead, earlierLimbs;       // as far as their radiographs tell the side
    std::vector<Share> shares;
    bool isAnyFound = false; // of what the viewports ask for
};

// What the viewports ask for

bool Dealer::ShareImages(const ViewPort& viewPort, const ViewPort& other) const {
    return viewPort.AsksForSameImages(other) && (unlike == UnlikeViewPorts::TakeTurns || viewPort.IsLike(other));
}

Share& Dealer::GetShare(const ViewPort& viewPort) {
    const auto found =
        std::ranges::find_if(shares, [&](const auto& other) { return ShareImages(*other.viewPort, viewPort); });
    return found != shares.end() ? *found : shares.emplace_back(Share{&viewPort, FindChoices(viewPort)});
}

bool Dealer::IsInVain(const DMDisplaySet& displaySet) const {
    return displaySet.GetFrameCount() == 0 &&
           (toCome == ImagesToCome::None || manager.HasAllImages(*displaySet.GetSeries()));
}

Choices Dealer::FindChoices(const ViewPort& viewPort) const {
    auto sets = manager.GetDisplaySetsFor(viewPort);
    std::erase_if(sets, [this](const auto* set) { return IsInVain(*set); });
    Choices choices = GetChoices(sets, viewPort);
    PutMainImagesFirst(choices);
    std::ranges::stable_partition(choices, std::not_fn(IsUnlikely));
    if (!TakesWhatThereIs(viewPort)) {
        PutLatestRepeatedFirst(choices);
        if (manager.GetHangingProtocol().UsesPriorStudy() && !viewPort.UsesPriorStudy())
            std::ranges::stable_sort(choices, {},
                                     [this](const Choice& choice) { return CompareWithAll(earlierLimbs, choice); });
        const StudyTest isOfStudy = GetStudyTest(viewPort);
        std::ranges::stable_partition(choices, isOfStudy);
        if (!choices.empty() && !isOfStudy(choices.front())) {
            choices.emplace(choices.begin()); // the place of the newest study stays empty
        } else if (viewPort.UsesPriorStudy()) {
            std::ranges::copy(
                FindEarlierLimbs(viewPort, choices.empty() ? Likeness::None : GetLikeness(choices.front())),
                std::inserter(choices, choices.begin()));
            PreferWholeBreast(choices, viewPort);
        }
        return choices;
    }

    // The user has chosen older studies along with the newest: those without viewports of their own get the room that
    // is left.
    auto others = displaySets;
    std::erase_if(others, [&](const auto* other) {
        return IsInVain(*other) ||
               std::ranges::any_of(sets, [=](const auto* set) { return set->GetSeries() == other->GetSeries(); });
    });
    RemoveStudiesWithPlacesOfTheirOwn(others);
    std::ranges::copy(GetChoices(others, viewPort), std::back_inserter(choices));
    PutInOrderOfReading(choices);
    if (AreNewestMammogramsComing())
        return KeepPlacesOfMammograms(choices);
    const std::size_t places = CountPlaces(viewPort);
    PutFrontAndBackFirst(choices, places);
    const Choices all = choices;
    PutMainImagesFirst(choices);
    LineUpBreasts(choices, viewPort);
    const auto isEarlier = [this](const Choice& choice) {
        return choice.images.displaySet && !IsToBeRead(*choice.images.displaySet);
    };
    // Nothing of the newest study is left out for an earlier one, or hangs behind it for want of a standard view.
    if (choices.size() > places || (!choices.empty() && isEarlier(choices.front()))) {
        choices = all;
        PutMainImagesFirst(choices, MammogramOrder::NewestStudyFirst);
        LineUpBreasts(choices, viewPort);
    }
    GiveEachStudyAPlace(choices, std::min(choices.size(), places));
    // Where the earlier limbs have half of the places for themselves, that beside a limb without one stays empty.
    const std::size_t half = places / 2;
    const bool isHalfForEarlier = half > 0 && half < choices.size() && !isEarlier(choices[half - 1]);
    for (std::size_t index = half; isHalfForEarlier && index < choices.size() && choices.size() < places; ++index)
        if (IsEarlierOfSameLimb(choices[index]) &&
            GetLimb(choices[index]).CompareWith(GetLimb(choices[index - half])) == Likeness::None)
            choices.emplace(choices.begin() + static_cast<std::ptrdiff_t>(index));
    if (std::ranges::none_of(choices, [this](const Choice& choice) {
            return choice.images.displaySet && IsOfNewestStudy(*choice.images.displaySet);
        }))
        choices.emplace(choices.begin()); // it has not come: no older one takes its place
    return choices;
}

// Each display set, then the radiographs that the viewports with these do not show at first. The back of a scintigram
// has its place beside the front, also before they come: what has come until then keeps its own.
Choices Dealer::CollectChoices(const DisplaySets& sets, const ViewPort& viewPort) {
    const std::size_t shownAtOnce = CountShownAtOnce(viewPort);
    Choices choices, further;
    for (auto* const set : sets) {
        choices.push_back({{set}});
        if (!HasRadiographs(*set)) {
            if (HasFrontAndBack(*set) && shownAtOnce == 1)
                choices.push_back({{set}});
            continue;
        }
        const auto sorted = SortFrames(*set, viewPort);
        const auto find = [&](std::size_t index) { return set->GetFrameList().FindFrame(*sorted.GetFrame(index)); };
        choices.back().radiograph = find(0);
        for (std::size_t index = shownAtOnce; index < sorted.GetFrameCount(); index += shownAtOnce)
            if (sorted.GetFrame(index)->GetFrameNumber() == 1 || HasScintigrams(*set))
                (HasFrontAndBack(*set) ? choices : further).push_back({{set, find(index)}, find(index)});
    }
    choices.insert(choices.end(), further.begin(), further.end());
    return choices;
}

// The same, with earlier limbs in the order of those to be read. They wait for each other, as only images tell the
// side.
Choices Dealer::GetChoices(const DisplaySets& sets, const ViewPort& viewPort) const {
    Choices choices = CollectChoices(sets, viewPort);
    if (limbsToRead.empty())
        return choices;
    const auto isComing = [this](const DMDisplaySet* set) {
        return !IsStack(*set) && !manager.HasAllImages(*set->GetSeries());
    };
    if (toCome == ImagesToCome::Expected && std::ranges::any_of(displaySets, isComing)) {
        std::erase_if(choices, [this](const Choice& choice) {
            return !IsStack(*choice.images.displaySet) && !IsToBeRead(*choice.images.displaySet);
        });
        return choices;
    }
    auto newest = displaySets;
    std::erase_if(newest, [this](const auto* set) { return !IsToBeRead(*set); });
    std::vector<std::pair<MammographyView, Limb>> newOnes;
    for (const Choice& choice : CollectChoices(newest, viewPort))
        newOnes.emplace_back(GetViewOfLimb(choice), GetLimb(choice));
    const auto findNewOne = [&](const Choice& choice) {
        const auto hasSameView = [view = GetViewOfLimb(choice)](const auto& newOne) { return newOne.first == view; };
        const auto showsSamePart = [&, limb = GetLimb(choice)](const auto& newOne) {
            return hasSameView(newOne) && newOne.second.CompareWith(limb) == Likeness::SamePart;
        };
        const auto found = std::ranges::find_if(newOnes, showsSamePart);
        return found != newOnes.end() ? found : std::ranges::find_if(newOnes, hasSameView);
    };
    const auto earlier = std::ranges::stable_partition(
        choices, [this](const Choice& choice) { return IsToBeRead(*choice.images.displaySet); });
    const auto studies = manager.GetStudies();
    std::ranges::stable_sort(earlier, {}, [&](const Choice& choice) {
        return std::tuple(GetLikeness(choice), std::ranges::find(studies, GetStudy(choice)), findNewOne(choice));
    });
    return choices;
}

// In the view that the viewport asks for, whatever their study
Choices Dealer::FindEarlierLimbs(const ViewPort& viewPort, Likeness betterThan) const {
    auto criteria = viewPort.mDisplayCriteria.GetCriteria();
    std::erase_if(criteria, IsAboutStudy);
    Choices choices = GetChoices(displaySets, viewPort);
    std::erase_if(choices, [&](const Choice& choice) {
        return IsToBeRead(*choice.images.displaySet) || CompareWithAll(limbsToRead, choice) >= betterThan ||
               !MatchCriteria(criteria, {choice.radiograph->GetImage()}, {});
    });
    return choices;
}

// The prior study may be that of a recall, with no more than a magnified part or the other breast: an older one takes
// its place then. Until all have come, nobody knows whether there is one.
void Dealer::PreferWholeBreast(Choices& choices, const ViewPort& viewPort) const {
    const MammographyView asked = FindAskedMammogram(viewPort);
    const auto isWhole = [](const Choice& choice) {
        return choice.radiograph && GetViewModifiers(*choice.radiograph->GetImage()).empty();
    };
    if (!asked.IsStandard() || std::ranges::any_of(choices, isWhole))
        return;
    const auto isComing = [this](const DMDisplaySet* set) {
        return IsMammogram(*set->GetSeries()) && !manager.HasAllImages(*set->GetSeries());
    };
    if (toCome == ImagesToCome::Expected && std::ranges::any_of(displaySets, isComing)) {
        std::erase_if(choices, [](const Choice& choice) { return choice.radiograph != nullptr; });
        return;
    }
    const auto isOfStudy = [test = GetStudyTest(viewPort)](DMDisplaySet* set) { return test({{set}}); };
    Choices earlier = CollectChoices({std::ranges::find_if(displaySets, isOfStudy), displaySets.end()}, viewPort);
    std::erase_if(earlier, [&](const Choice& choice) {
        const auto place = FindPlace(choice);
        return !place || !place->IsStandard() || place->view != asked;
    });
    PutMainImagesFirst(earlier);
    if (!earlier.empty())
        choices = {earlier.front()};
}

// Viewports ask for the latest study, but another one of its day may have to be read before.
void Dealer::PutInOrderOfReading(Choices& choices) const {
    const auto studies = manager.GetStudies();
    const auto getTurn = [&](const Choice& choice) { return std::ranges::find(studies, GetStudy(choice)); };
    if (!choices.empty())
        std::ranges::stable_partition(choices, [&, latest = getTurn(choices.front())](const Choice& choice) {
            return IsToBeRead(*choice.images.displaySet) && getTurn(choice) < latest;
        });
}

// Those of the study that is read first, so that they lie in one row, and the others below when there is room for all
void Dealer::PutFrontAndBackFirst(Choices& choices, std::size_t places) {
    const auto* const study = choices.empty() ? nullptr : GetStudy(choices.front());
    const auto isOfFirstStudy = [study](const Choice& choice) {
        return HasFrontAndBack(*choice.images.displaySet) && GetStudy(choice) == study;
    };
    const bool areOthersBelow = choices.size() <= places && std::ranges::any_of(choices, isOfFirstStudy);
    std::ranges::stable_partition(choices, [&](const Choice& choice) {
        return isOfFirstStudy(choice) || (areOthersBelow && HasFrontAndBack(*choice.images.displaySet));
    });
}

std::size_t Dealer::CountPlaces(const ViewPort& viewPort) const {
    std::ptrdiff_t count = 0;
    for (const auto& monitor : manager.GetHangingProtocol().GetMonitors())
        if (monitor.mbEnabled)
            count += std::ranges::count_if(monitor.GetViewPorts(),
                                           [&](const auto& other) { return ShareImages(other, viewPort); });
    return static_cast<std::size_t>(count);
}

void Dealer::PutMainImagesFirst(Choices& choices, MammogramOrder order) const {
    std::ranges::stable_partition(
        choices, [](const Choice& choice) { return !IsAuxiliary(*choice.images.displaySet->GetSeries()); });
    const bool isNewestOfBreast = CountNewestMammograms() > 0;
    const auto getRank = [&](const Choice& choice, const auto& place) {
        const bool isStandard = place && place->IsStandard();
        const DMDisplaySet& displaySet = *choice.images.displaySet;
        const bool isOfBreast = IsMammogram(*displaySet.GetSeries());
        const bool isShownByAnother =
            !isStandard && isOfBreast && choice.radiograph && IsShownByAnother(*choice.radiograph->GetImage());
        const bool isPreferred = order == MammogramOrder::NewestStudyFirst && !isShownByAnother &&
                                 (isNewestOfBreast ? isOfBreast && IsToBeRead(displaySet) : !isOfBreast);
        return (isPreferred ? 0 : 4) + (isStandard ? 0 : !place ? 2 : place->isRepeated ? 3 : 1);
    };
    std::ranges::stable_sort(choices, [&](const Choice& a, const Choice& b) {
        const auto place = FindPlace(a), other = FindPlace(b);
        const int rank = getRank(a, place), otherRank = getRank(b, other);
        return rank != otherRank ? rank < otherRank : place && *place < *other;
    });
}

std::optional<StandardMammograms::Place> Dealer::FindPlace(const Choice& choice) const {
    return choice.radiograph ? mammograms.FindPlace(*choice.radiograph->GetImage()) : std::nullopt;
}

// A view that only one of the breasts has leaves the place beside it to what was taken besides of the other one, or
// empty, or the others would change sides. Additional views lie side by side, the left breast on the right where that
// costs no place, and those of one breast below each other where there is room.
Choices Dealer::PairBreasts(Choices choices, std::size_t places) const {
    const auto take = [&choices](const auto& isWanted) {
        const auto found = std::ranges::find_if(choices, isWanted);
        Choice taken;
        if (found != choices.end()) {
            taken = *found;
            choices.erase(found);
        }
        return taken;
    };
    Choices linedUp;
    while (!choices.empty()) {
        const Choice choice = take([](const Choice&) { return true; });
        const auto place = FindPlace(choice);
        if (!place) {
            linedUp.push_back(choice);
            continue;
        }
        Choice beside = take([&](const Choice& other) {
            const auto otherPlace = FindPlace(other);
            return otherPlace && otherPlace->view.view == place->view.view && otherPlace->kind == place->kind &&
                   otherPlace->day == place->day;
        });
        const bool isLeft = place->view.side == "L";
        if (!beside.images.displaySet)
            beside = take([&](const Choice& other) {
                return !FindPlace(other) && GetSide(other) == (isLeft ? "R" : "L") &&
                       GetStudy(other) == GetStudy(choice);
            });
        linedUp.resize(linedUp.size() + linedUp.size() % 2); // behind a magnification, say
        linedUp.push_back(isLeft ? beside : choice);
        linedUp.push_back(isLeft ? choice : beside);
    }
    linedUp.resize(linedUp.size() + linedUp.size() % 2);
    if (linedUp.size() > places && !linedUp.back().images.displaySet)
        linedUp.pop_back();
    for (std::size_t left = 0; left + 1 < linedUp.size(); left += 2) {
        const std::string side = GetSide(linedUp[left]), otherSide = GetSide(linedUp[left + 1]);
        if (!side.empty() && side == otherSide && linedUp.size() + 2 <= places) {
            const auto gap = linedUp.begin() + static_cast<std::ptrdiff_t>(left) + (side == "L" ? 0 : 1);
            linedUp.emplace(linedUp.emplace(gap) + 2);
        } else if (side == "L" && otherSide != "L") {
            std::swap(linedUp[left], linedUp[left + 1]);
        }
    }
    return linedUp;
}

// New views of one breast lie beside their old ones. What they are not compared with follows in pairs where there is
// room, and else at least with no left breast on the left of a right one. Tiles show both breasts in one viewport.
void Dealer::LineUpBreasts(Choices& choices, const ViewPort& viewPort) const {
    if (viewPort.IsTiled())
        return;
    const std::size_t places = CountPlaces(viewPort);
    if (mammograms.AreOfBothBreasts()) {
        choices = PairBreasts(choices, places);
        return;
    }
    const auto isOther = [this](const Choice& choice) {
        const auto place = FindPlace(choice);
        return place && place->newOne != StandardMammograms::NewOne::OfSameView;
    };
    const auto others = std::ranges::find_if(choices, isOther);
    std::set<std::string> sides;
    for (const Choice& choice : choices | std::views::filter(isOther))
        sides.insert(GetSide(choice));
    Choices linedUp(choices.begin(), others);
    linedUp.resize(linedUp.size() + linedUp.size() % 2);
    std::ranges::copy(PairBreasts({others, choices.end()}, places - std::min(places, linedUp.size())),
                      std::back_inserter(linedUp));
    if (sides.size() == 2 && linedUp.size() <= places) {
        choices = std::move(linedUp);
        return;
    }
    for (std::size_t left = 0; left + 1 < choices.size(); left += 2)
        if (GetSide(choices[left]) == "L" && GetSide(choices[left + 1]) == "R" &&
            GetStudy(choices[left]) == GetStudy(choices[left + 1]))
            std::swap(choices[left], choices[left + 1]);
}

std::size_t Dealer::CountNewestMammograms() const {
    std::set<const DMDicomTreeElement*> images;
    for (const auto* const set : displaySets)
        if (IsToBeRead(*set) && IsMammogram(*set->GetSeries()))
            for (const auto& image : set->GetSeries()->GetChildren())
                images.insert(image.get());
    return images.size();
}

// As when somebody was called back for further views. Earlier ones would be compared with the wrong breast.
bool Dealer::IsOnlyOneBreastShown() const {
    if (manager.GetHangingProtocol().UsesPriorStudy())
        return false;
    std::set<std::string> sides;
    for (const auto* const set : displaySets) {
        if (!IsToBeRead(*set) || !IsMammogram(*set->GetSeries()))
            continue;
        if (!manager.HasAllImages(*set->GetSeries()))
            return false;
        for (const auto& frame : set->GetFrameList())
            sides.insert(GetMammographyView(*frame->GetImage()).side);
    }
    return sides.size() == 1 && !sides.contains("");
}

bool Dealer::AreNewestMammogramsComing() const {
    return toCome == ImagesToCome::Expected && std::ranges::any_of(displaySets, [this](const DMDisplaySet* set) {
               return IsToBeRead(*set) && IsMammogram(*set->GetSeries()) && !manager.HasAllImages(*set->GetSeries());
           });
}

// Those that have come lie where they will be in the end. Of fewer than four nobody knows yet whether they are of one
// breast.
Choices Dealer::KeepPlacesOfMammograms(const Choices& choices) const {
    constexpr std::size_t standardViews = 4;
    if (CountNewestMammograms() < standardViews)
        return {};
    Choices kept(standardViews);
    for (const auto& choice : choices)
        if (const auto place = FindPlace(choice); place && place->day == 0 && place->IsStandard())
            kept[(place->view.view == "CC" ? 0U : 2U) + (place->view.side == "L" ? 1U : 0U)] = choice;
    return kept;
}

std::string Dealer::GetSide(const Choice& choice) const {
    return choice.radiograph ? GetMammographyView(*choice.radiograph->GetImage()).side : "";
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
    const auto countSeen = [&](const Choice& choice) { return std::ranges::count(seen, GetStudy(choice), GetStudy); };
    for (Choice& choice : unseen) {
        if (!choice.images.displaySet || countSeen(choice) > 0)
            continue;
        const auto fromLast = seen | std::views::reverse;
        const auto stack = std::ranges::find_if(fromLast, [&](const Choice& other) {
            return other.images.displaySet && IsStack(*other.images.displaySet) && !other.radiograph &&
                   countSeen(other) > 1;
        });
        if (stack != fromLast.end())
            std::swap(*stack, choice);
    }
}

Dealer::StudyTest Dealer::GetStudyTest(const ViewPort& viewPort) const {
    auto criteria = manager.ResolveRecencyCriteria(viewPort.mDisplayCriteria).GetCriteria();
    std::erase_if(criteria, std::not_fn(IsAboutStudy));
    return [this, criteria = std::move(criteria)](const Choice& choice) {
        const DMDisplaySet& displaySet = *choice.images.displaySet;
        return criteria.empty() ? IsOfNewestStudy(displaySet) : MatchCriteria(criteria, {displaySet.GetSeries()}, {});
    };
}

// What would not be seen otherwise

void Dealer::ForEachViewPort(auto& deal, const auto& action) const {
    for (std::size_t monitor = 0; monitor < deal.size(); ++monitor)
        for (std::size_t position = 0; position < deal[monitor].size(); ++position)
            action(deal[monitor][position], manager.GetHangingProtocol().GetMonitor(monitor).GetViewPortAt(position));
}

ShownImages Dealer::FindShown(const Deal& deal) const {
    ShownImages shown;
    ForEachViewPort(deal, [&](const DealtImages& images, const ViewPort& viewPort) { shown.Add(images, viewPort); });
    return shown;
}

// Also those that are still to come, as far as their series tell it
std::ptrdiff_t Dealer::CountUnseenRadiographs(const Deal& deal) const {
    const auto isUnseen = [shown = FindShown(deal)](const Choice& choice) {
        const DMDisplaySet& displaySet = *choice.images.displaySet;
        return (choice.radiograph || !IsStack(displaySet)) && IsMissed(*displaySet.GetSeries()) &&
               !shown.Contains(choice);
    };
    return std::ranges::count_if(CollectChoices(displaySets, ViewPort()), isUnseen);
}

Deal Dealer::Complete(Deal deal) {
    if (toCome == ImagesToCome::Expected)
        return deal;
    ShownImages shown = FindShown(deal);
    for (const auto breast : {Breast::Same, Breast::Any})
        ForEachViewPort(deal, [&](DealtImages& images, const ViewPort& viewPort) {
            if (images.displaySet)
                return;
            images = FindStandIn(viewPort, shown, breast);
            shown.Add(images, viewPort);
        });
    return deal;
}

DealtImages Dealer::FindStandIn(const ViewPort& viewPort, const ShownImages& shown, Breast breast) {
    const StudyTest isOfStudy = GetStudyTest(viewPort);
    const MammographyView asked = FindAskedMammogram(viewPort);
    if (breast == Breast::Same && asked.side.empty())
        return {};
    const bool isPlaneMissing =
        AsksOnlyForPlane(viewPort) && std::ranges::none_of(GetShare(viewPort).choices, [&](const Choice& inPlane) {
            return inPlane.images.displaySet && isOfStudy(inPlane);
        });

    ViewPort single = viewPort;
    single.tileMatrix = {};
    Choices choices = GetChoices(manager.GetDisplaySets(DMDisplaySetManager::Reports::Excluded), single);
    PutMainImagesFirst(choices);
    std::ranges::stable_partition(choices, std::bind_front(HasDirectionOf, asked));
    const auto found = std::ranges::find_if(choices, [&](const Choice& choice) {
        const bool isWelcome = choice.radiograph ? !TakesWhatThereIs(viewPort) : isPlaneMissing;
        const bool belongsHere = isOfStudy(choice) || (viewPort.UsesPriorStudy() && IsEarlierOfSameLimb(choice));
        return (isWelcome || !isAnyFound) && !shown.Contains(choice) && belongsHere &&
               !ContradictsSide(choice, asked.side) && (breast == Breast::Any || GetSide(choice) == asked.side);
    });
    if (found == choices.end())
        return {};
    const auto fitsAsWell = [&](const Choice& other) {
        return &other != &*found && other.radiograph && GetStudy(other) == GetStudy(*found) && GetSide(other).empty() &&
               HasDirectionOf(asked, other) == HasDirectionOf(asked, *found);
    };
    const bool isGuess = GetSide(*found).empty() && IsMammogram(*found->images.displaySet->GetSeries()) &&
                         IsForOneBreast() && std::ranges::any_of(choices, fitsAsWell);
    if (isGuess)
        return {};
    const bool fitsAsAWhole =
        asked.side.empty() && found->images.displaySet->GetFrameCount() <= CountShownAtOnce(viewPort);
    return fitsAsAWhole ? DealtImages{found->images.displaySet} : found->images;
}

// With places for both, mammograms that do not tell their sides hang as in a grid.
bool Dealer::IsForOneBreast() const {
    std::set<std::string> sides;
    for (const auto& monitor : manager.GetHangingProtocol().GetMonitors())
        if (monitor.mbEnabled)
            for (const auto& viewPort : monitor.GetViewPorts())
                sides.insert(FindAskedMammogram(viewPort).side);
    return sides.size() == 1 && !sides.contains("");
}

// A mammogram that does not tell its side may be of the other breast. Standard views have a place of their own, but not
// their magnifications and repetitions.
bool Dealer::ContradictsSide(const Choice& choice, const std::string& side) const {
    if (side.empty() || !choice.radiograph)
        return false;
    const auto place = FindPlace(choice);
    const bool hasOwnPlace = place && place->IsStandard() && GetViewModifiers(*choice.radiograph->GetImage()).empty();
    const std::string shownSide = GetSide(choice);
    return shownSide.empty() ? isAnyFound
                             : (isAnyFound && hasOwnPlace) || (shownSide != side && !IsOnlyOneBreastShown());
}

Deal Dealer::DealAll() {
    Deal deal;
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
    return deal;
}

bool Dealer::HasUnlikeViewPorts() const {
    for (auto share = shares.begin(); share != shares.end(); ++share)
        if (std::any_of(share + 1, shares.end(),
                        [&](const Share& other) { return other.viewPort->AsksForSameImages(*share->viewPort); }))
            return true;
    return false;
}

// A stack may be there twice on purpose, in two windows.
std::ptrdiff_t CountStacks(const Deal& deal) {
    return std::ranges::count_if(deal | std::views::join, [](const DealtImages& images) {
        return images.displaySet && IsStack(*images.displaySet);
    });
}

} // namespace

bool TakesWhatThereIs(const ViewPort& viewPort) {
    return viewPort.mDisplayCriteria.GetNumberOfCriteria() == 1 &&
           viewPort.mDisplayCriteria.HasCriterium(tag::StudyDate) && !viewPort.UsesPriorStudy();
}

Deal DealDisplaySets(const DMDisplaySetManager& displaySets, ImagesToCome images) {
    Dealer usual(displaySets, images, UnlikeViewPorts::ShowTheSame);
    Deal deal = usual.DealAll();
    const auto unseen = usual.HasUnlikeViewPorts() ? usual.CountUnseenRadiographs(deal) : 0;
    if (unseen > 0) {
        Dealer inTurn(displaySets, images, UnlikeViewPorts::TakeTurns);
        Deal other = inTurn.DealAll();
        if (inTurn.CountUnseenRadiographs(other) < unseen && CountStacks(other) >= CountStacks(deal))
            return inTurn.Complete(std::move(other));
    }
    return usual.Complete(std::move(deal));
}
