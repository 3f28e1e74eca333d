#include "LumedraDataModel/DealDisplaySets.h"

#include "LumedraDataModel/DMDisplaySetManager.h"
#include "StudyDataModel/DMHangingProtocol.h"
#include "StudyDataModel/DMNavigatableFrameList.h"

namespace {

using ViewPort = DMHangingProtocolMonitorViewPort;

// Viewports that would all show the same, and what they share out instead.
struct Share {
    const ViewPort* viewPort; // the first of them
    std::vector<DealtImages> images;
    std::size_t taken = 0;
};

// An image of an older study must not pass for one of the newest.
bool IsOlderThanExpected(const DMDisplaySet& displaySet, const ViewPort& viewPort, const DMDisplaySetManager& manager) {
    const auto& criteria = viewPort.mDisplayCriteria;
    const auto& newest = *manager.GetAllDisplaySets(DMDisplaySetManager::Reports::Included).front();
    return !criteria.HasCriterium(tag::StudyDate) && !criteria.HasCriterium(tag::SeriesDate) &&
           displaySet.GetSeries()->GetParent() != newest.GetSeries()->GetParent();
}

// Stacks and movies stay together.
bool HasRadiographs(const DMDisplaySet& displaySet) {
    const auto& frames = displaySet.GetFrameList();
    return !frames.IsEmpty() && !frames.GetFirstFrame()->IsStackModality();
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

// What the viewport that has the display set does not show at first.
void AddFurtherRadiographs(DMDisplaySet& displaySet, const ViewPort& viewPort, std::vector<DealtImages>& images) {
    if (!HasRadiographs(displaySet))
        return;
    const auto& frames = displaySet.GetFrameList();
    const auto sorted = SortFrames(displaySet, viewPort);
    const std::size_t shownAtOnce = CountShownAtOnce(viewPort);
    for (std::size_t index = shownAtOnce; index < sorted.GetFrameCount(); index += shownAtOnce)
        if (sorted.GetFrame(index)->GetFrameNumber() == 1)
            images.push_back({&displaySet, frames.FindFrame(*sorted.GetFrame(index))});
}

// It names no images of its own, as in plain grids.
bool TakesWhatThereIs(const ViewPort& viewPort) {
    return viewPort.mDisplayCriteria.GetNumberOfCriteria() == 1 &&
           viewPort.mDisplayCriteria.HasCriterium(tag::StudyDate) && !viewPort.UsesPriorStudy();
}

std::vector<DealtImages> FindImages(const ViewPort& viewPort, const DMDisplaySetManager& manager, ImagesToCome toCome) {
    const auto isInVain = [&](const auto* displaySet) {
        return displaySet->GetFrameCount() == 0 &&
               (toCome == ImagesToCome::None || manager.HasAllImages(*displaySet->GetSeries()));
    };
    std::vector<DealtImages> images;
    const auto add = [&](const std::vector<DMDisplaySet*>& displaySets) {
        for (auto* displaySet : displaySets)
            images.push_back({displaySet});
        for (auto* displaySet : displaySets)
            AddFurtherRadiographs(*displaySet, viewPort, images);
    };
    auto displaySets = manager.GetDisplaySetsFor(viewPort);
    std::erase_if(displaySets, isInVain);
    if (!displaySets.empty() && IsOlderThanExpected(*displaySets.front(), viewPort, manager))
        images.emplace_back();
    add(displaySets);
    if (images.empty() || !TakesWhatThereIs(viewPort))
        return images;

    // The user has chosen older studies along with the newest: they get the room that is left.
    auto others = manager.GetAllDisplaySets(DMDisplaySetManager::Reports::Excluded);
    std::erase_if(others, [&](const auto* other) {
        return isInVain(other) || std::ranges::any_of(displaySets, [=](const auto* displaySet) {
                   return displaySet->GetSeries() == other->GetSeries();
               });
    });
    add(others);
    std::ranges::stable_partition(images, [](const DealtImages& dealt) { // the stacks lie side by side
        return !dealt.displaySet || !IsLocalizer(*dealt.displaySet->GetSeries());
    });
    return images;
}

template <class Action>
void ForEachViewPort(Deal& deal, const DMHangingProtocol& protocol, const Action& action) {
    for (std::size_t monitor = 0; monitor < deal.size(); ++monitor)
        for (std::size_t position = 0; position < deal[monitor].size(); ++position)
            action(deal[monitor][position], protocol.GetMonitor(monitor).GetViewPortAt(position));
}

// As localizers do, in the newest study
bool AsksOnlyForPlane(const ViewPort& viewPort) {
    const auto& criteria = viewPort.mDisplayCriteria;
    const std::size_t others = criteria.HasCriterium(tag::StudyDate) ? 1 : 0;
    return criteria.HasCriterium(tag::ImagePlane) && criteria.GetNumberOfCriteria() == 1 + others &&
           !viewPort.UsesPriorStudy();
}

// A plane that the newest study does not have leaves its room to a stack that would not be seen otherwise.
void FillEmptyPlanes(Deal& deal, const DMHangingProtocol& protocol, const DMDisplaySetManager& manager) {
    const auto displaySets = manager.GetDisplaySets(DMDisplaySetManager::Reports::Excluded);
    const auto isLeft = [&](const DMDisplaySet* displaySet) {
        const auto* const series = displaySet->GetSeries();
        const auto isDealt = [=](const DealtImages& images) {
            return images.displaySet && images.displaySet->GetSeries() == series;
        };
        return series->GetParent() == displaySets.front()->GetSeries()->GetParent() &&
               displaySet->GetFrameList().GetFirstFrame()->IsStackModality() &&
               std::ranges::none_of(deal, [&](const auto& monitor) { return std::ranges::any_of(monitor, isDealt); });
    };
    ForEachViewPort(deal, protocol, [&](DealtImages& images, const ViewPort& viewPort) {
        if (images.displaySet || !AsksOnlyForPlane(viewPort))
            return;
        const auto next = std::ranges::find_if(displaySets, isLeft);
        images.displaySet = next == displaySets.end() ? nullptr : *next;
    });
}

bool IsEmpty(const Deal& deal) {
    return std::ranges::all_of(
        deal, [](const auto& monitor) { return std::ranges::none_of(monitor, &DealtImages::displaySet); });
}

// In the order of the series, whatever the viewports ask for.
void DealNewestStudy(Deal& deal, const DMDisplaySetManager& manager) {
    const auto displaySets = manager.GetDisplaySets(DMDisplaySetManager::Reports::Excluded);
    auto next = displaySets.begin();
    const auto isLeft = [&] {
        return next != displaySets.end() &&
               (*next)->GetSeries()->GetParent() == displaySets.front()->GetSeries()->GetParent();
    };
    for (auto& monitor : deal)
        for (DealtImages& images : monitor)
            images.displaySet = isLeft() ? *next++ : nullptr;
}

void AddShownRadiographs(const DealtImages& images, const ViewPort& viewPort, DMFrameList& shown) {
    if (!images.displaySet || !HasRadiographs(*images.displaySet))
        return;
    const auto sorted = SortFrames(*images.displaySet, viewPort);
    const auto first = images.firstFrame ? static_cast<std::size_t>(sorted.IndexOf(*images.firstFrame)) : 0;
    const std::size_t end = std::min(first + CountShownAtOnce(viewPort), sorted.GetFrameCount());
    for (std::size_t index = first; index < end; ++index)
        shown.AddFrameCopy(*sorted.GetFrame(index));
}

// A view that the newest study does not have leaves its room to a radiograph that would not be seen otherwise: of two
// shoulders from the front, none is lateral.
void FillWithUnseenRadiographs(Deal& deal, const DMHangingProtocol& protocol, const DMDisplaySetManager& manager) {
    const auto displaySets = manager.GetDisplaySets(DMDisplaySetManager::Reports::Excluded);
    DMFrameList shown;
    const auto findUnseen = [&](const ViewPort& viewPort) -> DealtImages {
        for (auto* displaySet : displaySets)
            if (HasRadiographs(*displaySet) &&
                displaySet->GetSeries()->GetParent() == displaySets.front()->GetSeries()->GetParent())
                for (const auto& frame : SortFrames(*displaySet, viewPort))
                    if (frame->GetFrameNumber() == 1 && !shown.ContainsFrame(*frame))
                        return {displaySet, displaySet->GetFrameList().FindFrame(*frame)};
        return {};
    };
    ForEachViewPort(deal, protocol, [&](const DealtImages& images, const ViewPort& viewPort) {
        AddShownRadiographs(images, viewPort, shown);
    });
    ForEachViewPort(deal, protocol, [&](DealtImages& images, const ViewPort& viewPort) {
        if (images.displaySet || viewPort.UsesPriorStudy())
            return;
        images = findUnseen(viewPort);
        AddShownRadiographs(images, viewPort, shown);
    });
}

} // namespace

// Its type is known only when it has come, so a few images beside many count.
bool IsLocalizer(const DMDicomTreeElement& series) {
    constexpr std::size_t mostImages = 3;
    const auto getModality = [](const DMDicomTreeElement& element) {
        return element.GetAttributeValue(tag::Modality).value_or("");
    };
    const std::string modality = getModality(series);
    return (modality == "CT" || modality == "MR") && series.GetChildren().size() <= mostImages &&
           std::ranges::any_of(series.GetParent()->GetChildren(), [&](const auto& other) {
               return getModality(*other) == modality && other->GetChildren().size() > mostImages;
           });
}

Deal DealDisplaySets(const DMHangingProtocol& protocol, const DMDisplaySetManager& displaySets, ImagesToCome images) {
    std::vector<Share> shares;
    const auto dealNext = [&](const ViewPort& viewPort) {
        auto share = std::ranges::find_if(shares, [&](const auto& other) { return other.viewPort->IsLike(viewPort); });
        if (share == shares.end())
            share = shares.insert(share, {&viewPort, FindImages(viewPort, displaySets, images)});
        return share->taken < share->images.size() ? share->images[share->taken++] : DealtImages();
    };
    Deal deal;
    for (const auto& monitor : protocol.GetMonitors()) {
        auto& dealt = deal.emplace_back();
        if (monitor.mbEnabled)
            std::ranges::transform(monitor.GetViewPorts(), std::back_inserter(dealt), dealNext);
    }
    if (images == ImagesToCome::Expected)
        return deal;
    if (IsEmpty(deal))
        DealNewestStudy(deal, displaySets);
    else
        FillEmptyPlanes(deal, protocol, displaySets);
    FillWithUnseenRadiographs(deal, protocol, displaySets);
    return deal;
}
