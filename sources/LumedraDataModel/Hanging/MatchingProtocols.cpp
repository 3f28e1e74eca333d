#include "LumedraDataModel/Hanging/MatchingProtocols.h"

#include "LumedraDataModel/BuiltInProtocols/BuiltInProtocolTable.h"
#include "LumedraDataModel/BuiltInProtocols/CreateDefaultHangingProtocols.h"
#include "LumedraDataModel/Hanging/AuxiliarySeries.h"
#include "LumedraDataModel/Hanging/CriteriaMatching.h"
#include "LumedraDataModel/Hanging/MammographyView.h"
#include "LumedraDataModel/Monitors/DMMonitorManager.h"
#include "LumedraDataModel/Monitors/FitHangingProtocols.h"
#include "LumedraDataModel/Queries/RecentStudies.h"
#include "Platform/Texts/TextCase.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"
#include "StudyDataModel/Images/DMFrame.h"
#include "StudyDataModel/Looks/DMDicomOverlayConfiguration.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

#include <array>
#include <functional>
#include <ranges>

std::string GetBodyPart(const DMDicomTreeElement& element) {
    return platform::ToUpper(element.GetAttributeValue(tag::BodyPartExamined, Relatives::All).value_or(""));
}

bool AreOfOneBodyPart(const DMDicomTreeElement& element, const DMDicomTreeElement& other) {
    const auto bodyPart = GetBodyPart(element), otherBodyPart = GetBodyPart(other);
    return bodyPart.empty() || otherBodyPart.empty() || bodyPart == otherBodyPart;
}

namespace {

bool HasPriorStudy(const DMHangingProtocol& protocol, const std::vector<DMDicomTreeElement*>& allSeries) {
    const auto series = FindSeriesFor(protocol, allSeries);
    return std::ranges::any_of(
        series, [&](const auto* element) { return element->GetParent() != series.front()->GetParent(); });
}

std::vector<DMDicomTreeElement*> GetSeriesWithPictures(const DMWorkList& workList) {
    auto series = workList.GetSelectedSeries();
    RemoveModalities(series, {"PR", "KO", "SR"});
    const auto isSupplement = [](const auto* each) { return IsSupplement(*each) && !IsMissed(*each); };
    if (!std::ranges::all_of(series, isSupplement)) // without any images it is hung alone
        std::erase_if(series, isSupplement);
    SortNewestFirst(series);
    return series;
}

// Of the newest study or, for there may be several to be read, of its day
enum class Newest { Study, Day };

std::vector<DMDicomTreeElement*> GetNewestSeries(const DMWorkList& workList, Newest newest) {
    auto series = GetSeriesWithPictures(workList);
    const auto getDate = [](const DMDicomTreeElement& element) {
        return element.GetParent()->GetAttributeValue(tag::StudyDate, Relatives::All).value_or("");
    };
    if (!series.empty())
        std::erase_if(series, [&, &first = *series.front(), date = getDate(*series.front())](const auto* element) {
            return element->GetParent() != first.GetParent() &&
                   (newest == Newest::Study || date.empty() || getDate(*element) != date);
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

bool IsStack(const DMDicomTreeElement& series) {
    return IsStackModality(series.GetAttributeValue(tag::Modality).value_or(""));
}

// Radiographs lie side by side.
std::ptrdiff_t CountRadiographs(const std::vector<DMDicomTreeElement*>& allSeries) {
    std::ptrdiff_t count = 0;
    for (const auto* const series : allSeries)
        if (!IsStack(*series) && !IsAuxiliary(*series))
            count += std::ssize(series->GetChildren());
    return count;
}

std::ptrdiff_t CountNeededPlaces(const std::vector<DMDicomTreeElement*>& allSeries) {
    const auto isStack = [](const auto* series) { return IsStack(*series) && !IsAuxiliary(*series); };
    return std::max<std::ptrdiff_t>(CountRadiographs(allSeries) + std::ranges::count_if(allSeries, isStack), 1);
}

// Radiographs with radiographs and mammograms with mammograms, whatever kind of detector has made them.
bool AreComparable(const DMDicomTreeElement& series, const DMDicomTreeElement& other) {
    if (IsMammogram(series) || IsMammogram(other))
        return IsMammogram(series) && IsMammogram(other);
    return series.GetAttributeValue(tag::Modality) == other.GetAttributeValue(tag::Modality) ||
           (HasModality(series, {"CR", "DX"}) && HasModality(other, {"CR", "DX"}));
}

// The latest study of an earlier day that the newest ones are compared with; null when none is selected.
const DMDicomTreeElement* FindLatestPrior(const DMWorkList& workList) {
    const auto ofDay = GetNewestSeries(workList, Newest::Day), all = GetSeriesWithPictures(workList);
    const auto found = std::ranges::find_if(all, [&](const auto* series) {
        return std::ranges::find(ofDay, series) == ofDay.end() &&
               std::ranges::any_of(ofDay, [&](const auto* newSeries) {
                   return AreComparable(*series, *newSeries) && AreOfOneBodyPart(*series, *newSeries);
               });
    });
    return found == all.end() ? nullptr : (*found)->GetParent();
}

// Two mammograms may be of any of the views that have a place.
bool HasRoomFor(const std::vector<DMDicomTreeElement*>& newest, const DMHangingProtocol& protocol,
                const DMMonitorManager& monitors) {
    constexpr std::ptrdiff_t usualViews = 4;
    const bool hasMammograms = std::ranges::any_of(newest, [](const auto* series) { return IsMammogram(*series); });
    return CountPlacesOfNewestStudy(protocol, monitors) >=
           std::max(CountRadiographs(newest), hasMammograms ? usualViews : 0);
}

using IsSuitable = std::function<bool(const DMHangingProtocol&)>;

// Whether the protocol has this study in the place of the prior one.
bool ShowsPrior(const DMHangingProtocol& protocol, const DMDicomTreeElement& study,
                const std::vector<DMDicomTreeElement*>& newestFirst) {
    const auto shown = FindSeriesToCompare(protocol, newestFirst);
    const auto prior = std::ranges::find_if(
        shown, [&](const auto* series) { return series->GetParent() != newestFirst.front()->GetParent(); });
    return prior != shown.end() && (*prior)->GetParent() == &study;
}

// Whether a protocol is meant for the newest study alone, since that is the one to be read. In the place of a prior
// study it has the latest to compare: another one would pass for it.
IsSuitable GetSuitability(const DMWorkList& workList) {
    return [all = GetSeriesWithPictures(workList), newest = GetNewestSeries(workList, Newest::Study),
            prior = FindLatestPrior(workList)](const DMHangingProtocol& protocol) {
        return IsMeantFor(protocol, newest) &&
               (!protocol.UsesPriorStudy() || !prior || ShowsPrior(protocol, *prior, all));
    };
}

// Else it is the one that comes first as they are built in.
bool IsPutFirstByUser(const DMHangingProtocol& first, const std::vector<DMHangingProtocol>& matching,
                      const IsSuitable& isSuitable) {
    const auto* const builtIn = std::ranges::find_if(builtInProtocols, [&](const BuiltInProtocol& drawing) {
        return std::ranges::any_of(
            matching, [&](const auto& protocol) { return protocol.HasName(drawing.name) && isSuitable(protocol); });
    });
    return !first.HasName(builtIn == std::end(builtInProtocols) ? std::string_view(plainGrid) : builtIn->name);
}

// The usual texts of all protocols do.
bool TellsWhoseImageItIs(const DMDicomOverlayConfiguration& texts) {
    return std::ranges::all_of(std::array{tag::PatientName, tag::PatientID, tag::StudyDate}, [&](auto tag) {
        return std::ranges::find(texts.GetItems(), tag, &DMDicomOverlayData::dicomTag) != texts.GetItems().end();
    });
}

bool HasOwnLook(const DMHangingProtocolMonitorViewPort& viewPort) {
    const DMViewPortPresentationState& state = viewPort.mViewPortPresentationState;
    const Look &look = state.GetLook(), plain;
    const auto* const texts = state.GetDicomOverlayConfiguration();
    const DMImageSortingData &order = state.GetImageSortingData(), usualOrder;
    return viewPort.IsTiled() || !state.IsFitToWindow() || state.IsAnimated() || look.window != plain.window ||
           look.invert || look.transformation.IsMirrored() || look.transformation.GetAngle() != 0 ||
           look.shownOverlays != plain.shownOverlays || (texts && !TellsWhoseImageItIs(*texts)) ||
           order.mSortAttribute != usualOrder.mSortAttribute || order.mSortDirection != usualOrder.mSortDirection;
}

// Such as one for the lungs, or for a conference, without names and measurements: nobody wants to see all images so.
bool HasOwnLook(const DMHangingProtocol& protocol) {
    return std::ranges::any_of(protocol.GetMonitors(), [](const auto& monitor) {
        return monitor.mbEnabled &&
               std::ranges::any_of(monitor.GetViewPorts(), [](const auto& viewPort) { return HasOwnLook(viewPort); });
    });
}

// The smallest one with so many places, or else the largest; null without any. One with a look of its own only counts
// when the user wants them all like that.
const DMHangingProtocol* FindGrid(const std::vector<DMHangingProtocol>& matching, std::ptrdiff_t neededPlaces,
                                  const DMMonitorManager& monitors) {
    const auto isPlain = [](const auto& protocol) { return protocol.IsGrid() && !HasOwnLook(protocol); };
    const bool isAnyPlain = std::ranges::any_of(matching, isPlain);
    const DMHangingProtocol* best = nullptr;
    for (std::ptrdiff_t bestPlaces = 0; const auto& protocol : matching) {
        const auto places = CountPlacesOfNewestStudy(protocol, monitors);
        const bool isBetter =
            bestPlaces < neededPlaces ? places > bestPlaces : places >= neededPlaces && places < bestPlaces;
        if (isBetter && (isAnyPlain ? isPlain(protocol) : protocol.IsGrid())) {
            best = &protocol;
            bestPlaces = places;
        }
    }
    return best;
}

} // namespace

// Who changes a grid on one monitor does not think of others, where it takes whatever there is: those are not missed
// when they are not there.
bool HasMonitors(const DMHangingProtocol& protocol, const DMMonitorManager& monitors) {
    const auto shown = GetShownMonitors(protocol, monitors);
    if (protocol.IsGrid() || shown.size() == protocol.GetNumberOfEnabledMonitors())
        return true;
    const DMHangingProtocolMonitor ofGrid(true, 1, 1, true);
    const auto isMissed = [&](std::size_t index) {
        const auto& monitor = protocol.GetMonitor(index);
        return monitor.mbEnabled && !monitor.AsksForSameImages(ofGrid) &&
               std::ranges::find(shown, index) == shown.end();
    };
    return protocol.mMatchingCriteria.GetNumberOfCriteria() == 0 && !shown.empty() &&
           std::ranges::none_of(std::views::iota(std::size_t{}, protocol.GetNumberOfMonitors()), isMissed);
}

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
    const IsSuitable isSuitable = GetSuitability(workList);
    const auto first = std::ranges::find_if(matching, isSuitable);
    if (first != matching.end() && IsPutFirstByUser(*first, matching, isSuitable))
        return &*first;
    const auto newest = GetNewestSeries(workList, Newest::Study), ofDay = GetNewestSeries(workList, Newest::Day);
    const auto needed = CountNeededPlaces(ofDay);
    const bool hasPrior = FindLatestPrior(workList) != nullptr;
    const bool isSingle = needed == 1 && newest.size() == 1;
    if (!isSingle && newest.size() == ofDay.size())
        for (const auto& protocol : matching)
            if (isSuitable(protocol) && protocol.UsesPriorStudy() == hasPrior && HasRoomFor(newest, protocol, monitors))
                return &protocol;
    const auto* const grid = FindGrid(matching, hasPrior ? 2 * needed : needed, monitors);
    return grid || matching.empty() ? grid : &matching.front();
}

bool AreStudiesOfOneKind(const DMWorkList& workList) {
    const auto newest = GetNewestSeries(workList, Newest::Study);
    return !newest.empty() && std::ranges::all_of(workList.GetSelectedStudies(), [&](const auto* study) {
        return std::ranges::any_of(study->GetChildren(), [&](const auto& series) {
            return std::ranges::any_of(newest, [&](const auto* other) { return AreComparable(*series, *other); });
        });
    });
}

const DMHangingProtocol* ChooseGrid(const std::vector<DMHangingProtocol>& matching, const DMWorkList& workList,
                                    const DMMonitorManager& monitors) {
    return FindGrid(matching, CountNeededPlaces(GetSeriesWithPictures(workList)), monitors);
}
