#include "LumedraDataModel/MatchingProtocols.h"

#include "LumedraDataModel/BuiltInProtocols/BuiltInProtocolTable.h"
#include "LumedraDataModel/BuiltInProtocols/CreateDefaultHangingProtocols.h"
#include "LumedraDataModel/CriteriaMatching.h"
#include "LumedraDataModel/DealDisplaySets.h"
#include "LumedraDataModel/Monitors/DMMonitorManager.h"
#include "LumedraDataModel/Monitors/FitHangingProtocols.h"
#include "LumedraDataModel/RecentStudies.h"
#include "StudyDataModel/DMFrame.h"
#include "StudyDataModel/DMHangingProtocolManager.h"
#include "StudyDataModel/DMWorkList.h"

#include <functional>

namespace {

bool HasMonitors(const DMHangingProtocol& protocol, const DMMonitorManager& monitors) {
    return protocol.IsGrid() || GetShownMonitors(protocol, monitors).size() == protocol.GetNumberOfEnabledMonitors();
}

bool HasPriorStudy(const DMHangingProtocol& protocol, const std::vector<DMDicomTreeElement*>& allSeries) {
    const auto series = FindSeriesFor(protocol, allSeries);
    return std::ranges::any_of(
        series, [&](const auto* element) { return element->GetParent() != series.front()->GetParent(); });
}

std::vector<DMDicomTreeElement*> GetNewestSeries(const DMWorkList& workList) {
    auto series = workList.GetSelectedSeries();
    RemoveModalities(series, {"PR", "KO", "SR"});
    SortNewestFirst(series);
    std::erase_if(series, [newest = series.empty() ? nullptr : series.front()->GetParent()](const auto* element) {
        return element->GetParent() != newest;
    });
    return series;
}

std::ptrdiff_t CountPlacesOfNewestStudy(const DMHangingProtocol& protocol, const DMMonitorManager& monitors) {
    std::ptrdiff_t count = 0;
    for (const std::size_t monitor : GetShownMonitors(protocol, monitors))
        count += std::ranges::count(protocol.GetMonitor(monitor).GetViewPorts(), false,
                                    &DMHangingProtocolMonitorViewPort::UsesPriorStudy);
    return count;
}

// Radiographs lie side by side, all others of a series behind each other.
std::ptrdiff_t CountNeededPlaces(const std::vector<DMDicomTreeElement*>& allSeries) {
    std::size_t count = 0;
    for (const auto* series : allSeries)
        if (!IsLocalizer(*series))
            count += IsStackModality(series->GetAttributeValue(tag::Modality).value_or(""))
                         ? 1
                         : series->GetChildren().size();
    return static_cast<std::ptrdiff_t>(count);
}

const DMHangingProtocol* FindFirstMeantFor(const std::vector<DMDicomTreeElement*>& series,
                                           const std::vector<DMHangingProtocol>& matching) {
    const auto found =
        std::ranges::find_if(matching, [&](const auto& protocol) { return IsMeantFor(protocol, series); });
    if (found != matching.end())
        return &*found;
    return matching.empty() ? nullptr : &matching.front();
}

using IsSuitable = std::function<bool(const DMHangingProtocol&)>;

// Whether the user has made it himself or put it before others that would be the first.
bool IsPreferredByUser(const DMHangingProtocol& first, const std::vector<DMHangingProtocol>& matching,
                       const IsSuitable& isSuitable) {
    const auto* const builtIn = std::ranges::find_if(builtInProtocols, [&](const BuiltInProtocol& drawing) {
        return std::ranges::any_of(
            matching, [&](const auto& protocol) { return protocol.HasName(drawing.name) && isSuitable(protocol); });
    });
    return builtIn == std::end(builtInProtocols) || !first.HasName(builtIn->name);
}

bool AreRadiographs(const std::vector<DMDicomTreeElement*>& allSeries) {
    return !allSeries.empty() && HasModality(*allSeries.front(), {"CR", "DX"});
}

// One radiograph, or one stack without a localizer
bool IsSingle(const std::vector<DMDicomTreeElement*>& allSeries) {
    return allSeries.size() == 1 && CountNeededPlaces(allSeries) == 1;
}

const DMHangingProtocol* FindSmallestGrid(const std::vector<DMHangingProtocol>& matching, std::ptrdiff_t neededPlaces,
                                          const DMMonitorManager& monitors) {
    const DMHangingProtocol* smallest = nullptr;
    for (const auto& protocol : matching) {
        const auto places = CountPlacesOfNewestStudy(protocol, monitors);
        if (protocol.IsGrid() && places >= neededPlaces &&
            (!smallest || places < CountPlacesOfNewestStudy(*smallest, monitors)))
            smallest = &protocol;
    }
    return smallest;
}

} // namespace

std::vector<DMHangingProtocol> FindMatchingProtocols(const DMWorkList& workList, DMHangingProtocolManager& protocols,
                                                     const DMMonitorManager& monitors) {
    auto series = workList.GetSelectedSeries();
    RemoveModalities(series, {"PR", "KO"});
    if (series.empty())
        return {};
    RemoveModalities(series, {"SR"});
    std::vector<DMHangingProtocol> matching;
    for (const auto& protocol : protocols.GetHangingProtocols())
        if (HasMonitors(*protocol, monitors) && IsMeantFor(*protocol, series) &&
            (!protocol->UsesPriorStudy() || HasPriorStudy(*protocol, series)))
            matching.push_back(*protocol);
    if (matching.empty())
        matching.push_back(AddPlainGrid(protocols, monitors.GetVirtualMonitors().size()));
    return matching;
}

const DMHangingProtocol* ChooseProtocol(const std::vector<DMHangingProtocol>& matching, const DMWorkList& workList,
                                        const DMMonitorManager& monitors) {
    const auto series = GetNewestSeries(workList);
    const auto* const usual = FindFirstMeantFor(series, matching);
    if (!usual ||
        IsPreferredByUser(*usual, matching, [&](const auto& protocol) { return IsMeantFor(protocol, series); }))
        return usual;
    const auto needed = CountNeededPlaces(series), places = CountPlacesOfNewestStudy(*usual, monitors);
    const auto* const grid = FindSmallestGrid(matching, needed, monitors);
    const auto placesInGrid = grid ? CountPlacesOfNewestStudy(*grid, monitors) : places;
    const bool hidesRadiographs = needed > places && AreRadiographs(series);
    return (IsSingle(series) && placesInGrid < places) || (hidesRadiographs && placesInGrid > places) ? grid : usual;
}

bool HasStudyToCompare(const DMWorkList& workList) {
    const auto newest = GetNewestSeries(workList);
    const auto getModality = [](const DMDicomTreeElement& series) { return series.GetAttributeValue(tag::Modality); };
    return !newest.empty() && std::ranges::any_of(workList.GetSelectedSeries(), [&](const auto* series) {
        return series->GetParent() != newest.front()->GetParent() &&
               getModality(*series) == getModality(*newest.front());
    });
}

const DMHangingProtocol* ChooseProtocolWithPrior(const std::vector<DMHangingProtocol>& matching,
                                                 const DMWorkList& workList, const DMMonitorManager& monitors) {
    if (workList.GetSelectedStudies().size() < 2)
        return ChooseProtocol(matching, workList, monitors);
    const auto newest = GetNewestSeries(workList);
    const auto* const usual = FindFirstMeantFor(newest, matching);
    if (!usual || usual->UsesPriorStudy())
        return usual;
    const auto needed = CountNeededPlaces(newest);
    const auto places = AreRadiographs(newest) ? needed : CountPlacesOfNewestStudy(*usual, monitors);
    const auto compares = [&](const DMHangingProtocol& protocol) {
        return protocol.UsesPriorStudy() && CountPlacesOfNewestStudy(protocol, monitors) >= places;
    };
    const auto found = std::ranges::find_if(matching, compares);
    // Those for a single radiograph are for frontal views, and which one it is nobody knows yet.
    if (found != matching.end() && (!IsSingle(newest) || IsPreferredByUser(*found, matching, compares)))
        return &*found;

    // Grids go on with earlier studies where they have room.
    const auto* const grid = FindSmallestGrid(matching, needed + 1, monitors);
    return grid ? grid : ChooseProtocol(matching, workList, monitors);
}
