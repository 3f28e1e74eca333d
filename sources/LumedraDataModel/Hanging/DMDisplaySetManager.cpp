#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/Hanging/AuxiliarySeries.h"
#include "LumedraDataModel/Hanging/CriteriaMatching.h"
#include "LumedraDataModel/Hanging/RawMammogram.h"
#include "LumedraDataModel/Hanging/UnseenImages.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"
#include "StudyDataModel/Looks/DMPictorialIndexConfiguration.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

#include <set>

namespace {

bool IsMissing(const DMDicomTreeElement* element) {
    const auto* const image = dynamic_cast<const DMImage*>(element);
    return image && !image->IsLoaded() && !image->IsNoPicture() && !IsRawOfShownMammogram(*image);
}

// A series has either reports or images.
bool HasReport(const DMDisplaySet& displaySet) {
    const auto* first = displaySet.GetImage(0);
    return first ? first->IsStructuredReport() : HasModality(*displaySet.GetSeries(), {"SR"});
}

// Those that the series has a value for, as far as is known before its images have come.
std::vector<DMCriterium> GetSeriesCriteria(const DMCriteriumCollection& criteria, const DMDicomTreeElement& series) {
    auto known = criteria.GetCriteria();
    std::erase_if(known, [&](const DMCriterium& criterium) {
        return series.GetAttributeValue(criterium.mTag, Relatives::All).value_or("").empty();
    });
    return known;
}

// Null when the viewport shows nothing of the series.
DMDisplaySet* ProvideDisplaySet(DMSeriesDisplaySetContainer& container, const DMCriteriumCollection& displayCriteria,
                                const DMCriteriumCollection& resolvedCriteria) {
    const auto seriesCriteria = GetSeriesCriteria(resolvedCriteria, *container.GetSeries());
    if (!MatchCriteria(seriesCriteria, {container.GetSeries()}, {.skipEmpty = true}))
        return nullptr;
    const auto& criteria = seriesCriteria.empty() ? displayCriteria : resolvedCriteria;
    auto* displaySet = container.FindDisplaySet(criteria);
    return displaySet ? displaySet : container.CreateDisplaySet(criteria);
}

} // namespace

bool DMDisplaySetManager::BuildDisplaySets(const std::vector<std::size_t>& shownMonitors) {
    auto former = std::exchange(protocol, *hangingProtocols.GetSelectedHangingProtocol());
    const auto wanted = GetSeriesToShow();
    if (wanted.empty()) { // viewports go on with what they show
        protocol = std::move(former);
        return false;
    }
    containers.clear(); // and with them what the viewports point to
    for (auto* series : wanted)
        containers.emplace_back(series);

    auto recentStudies = GetRecentStudies();
    for (std::size_t index = 0; index < protocol.GetNumberOfMonitors(); ++index) {
        DMHangingProtocolMonitor& monitor = protocol.GetMonitor(index);
        monitor.mbEnabled = monitor.mbEnabled && std::ranges::find(shownMonitors, index) != shownMonitors.end();
        if (monitor.mbEnabled)
            for (auto& viewPort : monitor.GetViewPorts())
                BindViewPort(viewPort, recentStudies.Resolve(viewPort.mDisplayCriteria));
    }
    return true;
}

std::vector<DMDicomTreeElement*> DMDisplaySetManager::GetSeriesToShow() const {
    auto series = workList.GetSelectedSeries();
    RemoveModalities(series, {"PR", "KO"});
    SortNewestFirst(series);
    auto meant = series;
    RemoveModalities(meant, {"SR"});
    meant = FindSeriesToCompare(protocol, meant);
    std::ranges::stable_partition(series,
                                  [&](auto* element) { return std::ranges::find(meant, element) != meant.end(); });
    return series;
}

// Each series gets the display set that the viewport asks for, whether it is the first one or not.
void DMDisplaySetManager::BindViewPort(DMHangingProtocolMonitorViewPort& viewPort,
                                       const DMCriteriumCollection& resolvedCriteria) {
    if (resolvedCriteria.GetNumberOfCriteria() == 0)
        return;
    for (auto& container : containers) {
        auto* displaySet = ProvideDisplaySet(container, viewPort.mDisplayCriteria, resolvedCriteria);
        if (displaySet && !viewPort.GetDisplaySet() && !HasReport(*displaySet))
            viewPort.SetDisplaySet(displaySet);
    }
}

bool DMDisplaySetManager::AddImageToDisplaySets(DMImage* image, DisplaySets& changed) {
    if (!image)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Input image is not valid.\n");
    auto* series = image->GetParent();
    if (!series)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Parent series of image is not valid.\n");
    changed.clear();
    std::vector<DMDicomTreeElement*> shown{image};
    RemoveModalities(shown, {"PR", "KO"});
    const auto container = std::ranges::find(containers, series, &DMSeriesDisplaySetContainer::GetSeries);
    if (shown.empty() || container == containers.end())
        return false;

    auto recentStudies = GetRecentStudies();
    bool isFirstImage = false;
    const auto add = [&](DMDisplaySet& displaySet) {
        isFirstImage |= displaySet.AddImage(image);
        changed.push_back(&displaySet);
    };
    for (std::size_t i = 1; i < container->GetDisplaySetCount(); ++i) {
        auto& displaySet = *container->GetDisplaySet(i);
        displaySet.SetCriteria(recentStudies.Resolve(displaySet.GetCriteria()));
        if (MatchCriteria(displaySet.GetCriteria().GetCriteria(), {image}, {}))
            add(displaySet);
    }
    if (changed.empty())
        add(*container->GetLeftOverDisplaySet());
    return isFirstImage || pictorialIndex.ShowsAllThumbnails(series);
}

std::vector<DMDicomTreeElement*> DMDisplaySetManager::GetStudies() const {
    std::vector<DMDicomTreeElement*> studies;
    for (const auto& container : containers)
        if (auto* const study = container.GetSeries()->GetParent(); std::ranges::find(studies, study) == studies.end())
            studies.push_back(study);
    return studies;
}

std::vector<DMDicomTreeElement*> DMDisplaySetManager::GetExpectedImages(const DMDicomTreeElement& series) const {
    const auto container = std::ranges::find(containers, &series, &DMSeriesDisplaySetContainer::GetSeries);
    return container == containers.end() ? std::vector<DMDicomTreeElement*>() : container->GetExpectedImages();
}

std::vector<DMDicomTreeElement*> DMDisplaySetManager::GetExpectedImages() const {
    std::vector<DMDicomTreeElement*> images;
    for (const auto& container : containers)
        std::ranges::copy(container.GetExpectedImages(), std::back_inserter(images));
    return images;
}

bool DMDisplaySetManager::HasAllImages(const DMDicomTreeElement& series) const {
    const auto container = std::ranges::find(containers, &series, &DMSeriesDisplaySetContainer::GetSeries);
    return container != containers.end() && container->HasAllImages();
}

bool DMDisplaySetManager::MergeDisplaySets() {
    bool isAnyMerged = false;
    for (auto& container : containers)
        isAnyMerged |= container.MergeDisplaySets();
    return isAnyMerged;
}

bool DMDisplaySetManager::ContainsDisplaySet(const DMDisplaySet* displaySet) const {
    return std::ranges::any_of(containers, [=](const auto& container) { return container.Contains(displaySet); });
}

template <class Getter>
DMDisplaySetManager::DisplaySets DMDisplaySetManager::Collect(Reports reports, Getter getter) const {
    DisplaySets displaySets;
    for (const auto& container : containers)
        std::ranges::copy(getter(container), std::back_inserter(displaySets));
    if (reports == Reports::Excluded)
        RemoveReportDisplaySets(displaySets);
    return displaySets;
}

DMDisplaySetManager::DisplaySets DMDisplaySetManager::GetAllDisplaySets(Reports reports) const {
    return Collect(reports, [](const auto& container) { return container.GetAllDisplaySets(); });
}

DMDisplaySetManager::DisplaySets DMDisplaySetManager::GetDisplaySets(Reports reports) const {
    return Collect(reports, [](const auto& container) { return container.GetAllFilledDisplaySets(); });
}

std::size_t DMDisplaySetManager::CountMissingExpectedImages(const DMDicomTreeElement& series) const {
    return static_cast<std::size_t>(std::ranges::count_if(GetExpectedImages(series), IsMissing));
}

DMDisplaySetManager::DisplaySets DMDisplaySetManager::GetUnloadedDisplaySets() const {
    DisplaySets unloaded;
    for (const auto& container : containers)
        if (container.GetAllFilledDisplaySets().empty() &&
            std::ranges::any_of(container.GetExpectedImages(), IsMissing))
            unloaded.push_back(container.GetLeftOverDisplaySet());
    return unloaded;
}

DMDisplaySetManager::DisplaySets DMDisplaySetManager::GetMatchingDisplaySets(const DMCriteriumCollection& criteria,
                                                                             Reports reports) const {
    return Collect(reports, [&](const auto& container) { return container.GetMatchingDisplaySets(criteria); });
}

DMDisplaySetManager::DisplaySets
DMDisplaySetManager::GetDisplaySetsFor(const DMHangingProtocolMonitorViewPort& viewPort) const {
    auto matching = GetMatchingDisplaySets(ResolveRecencyCriteria(viewPort.mDisplayCriteria), Reports::Excluded);
    if (matching.empty() && viewPort.GetDisplaySet())
        matching.push_back(viewPort.GetDisplaySet());
    return matching;
}

DMDisplaySetManager::DisplaySets DMDisplaySetManager::GetReportDisplaySets() const {
    DisplaySets reportSets;
    for (auto* displaySet : GetAllDisplaySets(Reports::Included)) {
        std::set<const DMImage*> reports;
        for (const auto& frame : displaySet->GetFrameList())
            if (frame->GetImage()->IsStructuredReport() && !frame->GetImage()->IsMammoTechnicianReport())
                reports.insert(frame->GetImage());
        reportSets.insert(reportSets.end(), reports.size(), displaySet);
    }
    return reportSets;
}

void DMDisplaySetManager::RemoveReportDisplaySets(DisplaySets& displaySets) {
    std::erase_if(displaySets, [](const auto* displaySet) { return !displaySet || HasReport(*displaySet); });
}

DMCriteriumCollection DMDisplaySetManager::ResolveRecencyCriteria(const DMCriteriumCollection& criteria) const {
    return GetRecentStudies().Resolve(criteria);
}

RecentStudies DMDisplaySetManager::GetRecentStudies() const {
    std::vector<DMDicomTreeElement*> opened;
    std::ranges::transform(containers, std::back_inserter(opened), &DMSeriesDisplaySetContainer::GetSeries);
    return {std::move(opened), protocol};
}

DMDisplaySetManager::DisplaySets DMDisplaySetManager::GetMissedDisplaySets() const {
    auto missed = GetDisplaySets(Reports::Excluded);
    std::erase_if(missed, [](const auto* set) { return IsAnySeen(*set->GetSeries()) || !IsMissed(*set->GetSeries()); });
    return missed;
}

bool DMDisplaySetManager::AreSelectedImagesLoaded() const {
    auto images = workList.GetSelectedImageElements();
    RemoveModalities(images, {"PR", "KO"});
    return !images.empty() && std::ranges::none_of(images, IsMissing);
}
