#include "LumedraDataModel/MatchingProtocols.h"

#include "LumedraDataModel/BuiltInProtocols/CreateDefaultHangingProtocols.h"
#include "LumedraDataModel/CriteriaMatching.h"
#include "LumedraDataModel/DealDisplaySets.h"
#include "LumedraDataModel/Monitors/DMMonitorManager.h"
#include "LumedraDataModel/Monitors/FitHangingProtocols.h"
#include "LumedraDataModel/RecentStudies.h"
#include "StudyDataModel/DMFrame.h"
#include "StudyDataModel/DMHangingProtocolManager.h"
#include "StudyDataModel/DMWorkList.h"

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

const DMHangingProtocol* ChooseProtocol(const std::vector<DMHangingProtocol>& matching, const DMWorkList& workList) {
    const auto series = GetNewestSeries(workList);
    const auto found =
        std::ranges::find_if(matching, [&](const auto& protocol) { return IsMeantFor(protocol, series); });
    if (found != matching.end())
        return &*found;
    return matching.empty() ? nullptr : &matching.front();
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
    const auto* const usual = ChooseProtocol(matching, workList);
    if (!usual || usual->UsesPriorStudy() || workList.GetSelectedStudies().size() < 2)
        return usual;
    const auto usualPlaces = CountPlacesOfNewestStudy(*usual, monitors);
    const auto compares = [&](const DMHangingProtocol& protocol) {
        return protocol.UsesPriorStudy() && CountPlacesOfNewestStudy(protocol, monitors) >= usualPlaces;
    };
    if (const auto found = std::ranges::find_if(matching, compares); found != matching.end())
        return &*found;

    // Grids go on with earlier studies where they have room.
    const auto needed = CountNeededPlaces(GetNewestSeries(workList));
    const DMHangingProtocol* smallest = nullptr;
    for (const auto& protocol : matching) {
        const auto places = CountPlacesOfNewestStudy(protocol, monitors);
        if (protocol.IsGrid() && places > needed &&
            (!smallest || places < CountPlacesOfNewestStudy(*smallest, monitors)))
            smallest = &protocol;
    }
    return smallest ? smallest : usual;
}
