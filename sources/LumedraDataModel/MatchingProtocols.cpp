#include "LumedraDataModel/MatchingProtocols.h"

#include "LumedraDataModel/CriteriaMatching.h"
#include "LumedraDataModel/Monitors/DMMonitorManager.h"
#include "LumedraDataModel/RecentStudies.h"
#include "StudyDataModel/DMHangingProtocolManager.h"
#include "StudyDataModel/DMWorkList.h"

namespace {

bool HasPriorStudy(const DMHangingProtocol& protocol, const std::vector<DMDicomTreeElement*>& allSeries) {
    const auto series = FindSeriesFor(protocol, allSeries);
    return std::ranges::any_of(
        series, [&](const auto* element) { return element->GetParent() != series.front()->GetParent(); });
}

} // namespace

std::vector<DMHangingProtocol> FindMatchingProtocols(const DMWorkList& workList,
                                                     const DMHangingProtocolManager& protocols,
                                                     const DMMonitorManager& monitors) {
    auto series = workList.GetSelectedSeries();
    RemoveModalities(series, {"PR", "KO"});
    if (series.empty())
        return {};
    RemoveModalities(series, {"SR"});
    std::vector<DMHangingProtocol> matching;
    for (const auto& protocol : protocols.GetHangingProtocols())
        if (protocol->GetNumberOfEnabledMonitors() <= monitors.GetMonitorCount() && IsMeantFor(*protocol, series) &&
            (!protocol->UsesPriorStudy() || HasPriorStudy(*protocol, series)))
            matching.push_back(*protocol);
    return matching;
}

const DMHangingProtocol* ChooseProtocol(const std::vector<DMHangingProtocol>& matching, const DMWorkList& workList) {
    auto series = workList.GetSelectedSeries();
    RemoveModalities(series, {"PR", "KO", "SR"});
    SortNewestFirst(series);
    std::erase_if(series, [newest = series.empty() ? nullptr : series.front()->GetParent()](const auto* element) {
        return element->GetParent() != newest;
    });
    const auto found =
        std::ranges::find_if(matching, [&](const auto& protocol) { return IsMeantFor(protocol, series); });
    if (found != matching.end())
        return &*found;
    return matching.empty() ? nullptr : &matching.front();
}
