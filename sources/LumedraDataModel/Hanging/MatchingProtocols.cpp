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
#include <map>
#include <ranges>
#include <set>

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

// To the images; without any it is hung alone.
bool IsSupplement(const DMDicomTreeElement* series) {
    return IsWorkedOutFromImages(*series) || HasExaminationRecord(*series);
}

std::vector<DMDicomTreeElement*> GetSeriesWithPictures(const DMWorkList& workList) {
    auto series = workList.GetSelectedSeries();
    RemoveModalities(series, {"PR", "KO", "SR"});
    if (!std::ranges::all_of(series, IsSupplement))
        std::erase_if(series, IsSupplement);
    SortForReading(series, workList);
    return series;
}

std::vector<DMDicomTreeElement*> GetNewestSeries(const DMWorkList& workList) {
    auto series = GetSeriesWithPictures(workList);
    std::erase_if(series, [newest = series.empty() ? nullptr : series.front()->GetParent()](const auto* element) {
        return element->GetParent() != newest;
    });
    return series;
}

// All studies of that day, such as mammograms and the ultrasound that followed them, are there to be read.
std::vector<DMDicomTreeElement*> GetSeriesOfNewestDay(const DMWorkList& workList) {
    auto series = GetSeriesWithPictures(workList);
    const auto getDate = [](const DMDicomTreeElement& element) {
        return element.GetParent()->GetAttributeValue(tag::StudyDate, Relatives::All).value_or("");
    };
    std::erase_if(series, [&, date = series.empty() ? "" : getDate(*series.front()),
                           newest = series.empty() ? nullptr : series.front()->GetParent()](const auto* element) {
        return element->GetParent() != newest && (date.empty() || getDate(*element) != date);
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

constexpr std::ptrdiff_t standardViews = 4;

// Radiographs and scintigrams lie side by side, all others of a series behind each other. Mammograms of a study need
// room for the standard views, and each has the other breast beside it.
std::ptrdiff_t CountNeededPlaces(const std::vector<DMDicomTreeElement*>& allSeries) {
    std::ptrdiff_t count = 0;
    std::map<const DMDicomTreeElement*, std::ptrdiff_t> mammograms; // by their studies
    for (const auto* series : allSeries)
        if (IsMammogram(*series))
            mammograms[series->GetParent()] += std::ssize(series->GetChildren());
        else if (!IsAuxiliary(*series))
            count += IsStackModality(series->GetAttributeValue(tag::Modality).value_or(""))
                         ? std::max<std::ptrdiff_t>(CountScintigrams(*series), 1)
                         : std::ssize(series->GetChildren());
    for (const auto& [study, images] : mammograms)
        count += images < 3 ? images : standardViews;
    return std::max<std::ptrdiff_t>(count, 1); // a page about the dose may be all there is
}

// Or scintigrams from several sides, of which none is left out either
bool HasRadiographs(const std::vector<DMDicomTreeElement*>& allSeries) {
    std::size_t scintigrams = 0; // each may have a series of its own
    for (const auto* const series : allSeries) {
        if (HasModality(*series, {"CR", "DX"}))
            return true;
        scintigrams += CountScintigrams(*series);
    }
    return scintigrams > 1;
}

// Radiographs with radiographs and mammograms with mammograms, whatever kind of detector has made them.
bool AreComparable(const DMDicomTreeElement& series, const DMDicomTreeElement& other) {
    if (IsMammogram(series) || IsMammogram(other))
        return IsMammogram(series) && IsMammogram(other);
    return series.GetAttributeValue(tag::Modality) == other.GetAttributeValue(tag::Modality) ||
           (HasModality(series, {"CR", "DX"}) && HasModality(other, {"CR", "DX"}));
}

bool IsComparable(const DMDicomTreeElement& series, const std::vector<DMDicomTreeElement*>& others) {
    return std::ranges::any_of(others, [&](const auto* other) { return AreComparable(series, *other); });
}

// The latest study of an earlier day that the newest one is compared with; null when none is selected.
const DMDicomTreeElement* FindLatestPrior(const DMWorkList& workList) {
    const auto newest = GetNewestSeries(workList), ofDay = GetSeriesOfNewestDay(workList),
               all = GetSeriesWithPictures(workList);
    const auto found = std::ranges::find_if(all, [&](const auto* series) {
        return std::ranges::find(ofDay, series) == ofDay.end() &&
               std::ranges::any_of(newest, [&](const auto* newSeries) {
                   return AreComparable(*series, *newSeries) && AreOfOneBodyPart(*series, *newSeries);
               });
    });
    return found == all.end() ? nullptr : (*found)->GetParent();
}

bool HasMammograms(const std::vector<DMDicomTreeElement*>& allSeries) {
    return std::ranges::any_of(allSeries, [](const auto* series) { return IsMammogram(*series); });
}

// As when somebody was called back on the day of the screening, or when each knee has an order of its own: the other
// side may be in the other study.
bool HasRadiographsInSeveralStudies(const std::vector<DMDicomTreeElement*>& allSeries) {
    std::set<const DMDicomTreeElement*> studies;
    for (auto* const series : allSeries)
        if (HasRadiographs({series}) || IsMammogram(*series))
            studies.insert(series->GetParent());
    return studies.size() > 1;
}

// A single radiograph or stack has the first monitor for itself, and of several radiographs none is left out. Two
// mammograms may be of any of the views that have a place. Only a grid shows more than one study of the newest day.
bool Fits(const DMHangingProtocol& protocol, const DMWorkList& workList, const DMMonitorManager& monitors) {
    const auto newest = GetNewestSeries(workList);
    const auto needed = CountNeededPlaces(newest), places = CountPlacesOfNewestStudy(protocol, monitors);
    if (newest.size() == 1 && needed == 1)
        return !protocol.UsesPriorStudy() && places == 1;
    const bool isOfBreast = HasMammograms(newest);
    if ((isOfBreast || HasRadiographs(newest)) && !protocol.IsGrid() &&
        HasRadiographsInSeveralStudies(GetSeriesOfNewestDay(workList)))
        return false;
    return places >= (isOfBreast ? std::max(needed, standardViews) : needed) || !HasRadiographs(newest);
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
    return [all = GetSeriesWithPictures(workList), newest = GetNewestSeries(workList),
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
    return builtIn == std::end(builtInProtocols) || !first.HasName(builtIn->name);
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

// The smallest plain one with so many places; null without any.
const DMHangingProtocol* FindGrid(const std::vector<DMHangingProtocol>& matching, std::ptrdiff_t neededPlaces,
                                  const DMMonitorManager& monitors) {
    const auto isPlain = [](const auto& protocol) { return protocol.IsGrid() && !HasOwnLook(protocol); };
    const bool isAnyPlain = std::ranges::any_of(matching, isPlain); // unless the user wants them all in another way
    const DMHangingProtocol* smallest = nullptr;
    for (const auto& protocol : matching) {
        const auto places = CountPlacesOfNewestStudy(protocol, monitors);
        if ((isAnyPlain ? isPlain(protocol) : protocol.IsGrid()) && places >= neededPlaces &&
            (!smallest || places < CountPlacesOfNewestStudy(*smallest, monitors)))
            smallest = &protocol;
    }
    return smallest;
}

// The smallest plain one with so many places, or else the largest; null without any.
const DMHangingProtocol* FindRoomyGrid(const std::vector<DMHangingProtocol>& matching, std::ptrdiff_t wantedPlaces,
                                       const DMMonitorManager& monitors) {
    const DMHangingProtocol* grid = nullptr;
    for (auto places = wantedPlaces; !grid && places > 0; --places)
        grid = FindGrid(matching, places, monitors);
    return grid;
}

// Whether a grid for the newest study has no place for radiographs of another one of its day.
bool HidesRadiographsOfDay(const DMHangingProtocol& protocol, const std::vector<DMDicomTreeElement*>& seriesOfDay,
                           const DMMonitorManager& monitors) {
    return protocol.IsGrid() && (HasRadiographs(seriesOfDay) || HasMammograms(seriesOfDay)) &&
           CountPlacesOfNewestStudy(protocol, monitors) < CountNeededPlaces(seriesOfDay);
}

// The first suitable protocol, if the newest study fits into it or the user has put it first. Radiographs may fit into
// a later one. Else it is the smallest grid with so many places, or the largest where none has.
const DMHangingProtocol* FindProtocol(const std::vector<DMHangingProtocol>& matching, const IsSuitable& isSuitable,
                                      const DMWorkList& workList, std::ptrdiff_t placesInGrid,
                                      const DMMonitorManager& monitors) {
    const auto found = std::ranges::find_if(matching, isSuitable);
    const auto* const first = found == matching.end() ? nullptr : &*found;
    if (first && !HidesRadiographsOfDay(*first, GetSeriesOfNewestDay(workList), monitors) &&
        (Fits(*first, workList, monitors) || IsPutFirstByUser(*first, matching, isSuitable)))
        return first;
    if (HasRadiographs(GetNewestSeries(workList)))
        for (const auto& protocol : matching)
            if (!protocol.IsGrid() && !HasOwnLook(protocol) && isSuitable(protocol) &&
                Fits(protocol, workList, monitors))
                return &protocol;
    const auto* const grid = FindRoomyGrid(matching, placesInGrid, monitors);
    return grid ? grid : first;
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
    const auto* const found = FindProtocol(matching, GetSuitability(workList), workList,
                                           CountNeededPlaces(GetSeriesOfNewestDay(workList)), monitors);
    return found || matching.empty() ? found : &matching.front();
}

bool HasStudyToCompare(const DMWorkList& workList) {
    const auto newest = GetNewestSeries(workList);
    return std::ranges::any_of(workList.GetSelectedSeries(), [&](const auto* series) {
        return !newest.empty() && series->GetParent() != newest.front()->GetParent() && IsComparable(*series, newest);
    });
}

bool AreStudiesOfOneKind(const DMWorkList& workList) {
    const auto newest = GetNewestSeries(workList);
    return !newest.empty() && std::ranges::all_of(workList.GetSelectedStudies(), [&](const auto* study) {
        return std::ranges::any_of(study->GetChildren(),
                                   [&](const auto& series) { return IsComparable(*series, newest); });
    });
}

const DMHangingProtocol* ChooseProtocolWithPrior(const std::vector<DMHangingProtocol>& matching,
                                                 const DMWorkList& workList, const DMMonitorManager& monitors) {
    const auto* const usual = ChooseProtocol(matching, workList, monitors);
    if (!usual || usual->UsesPriorStudy() || workList.GetSelectedStudies().size() < 2)
        return usual;
    // Protocols with earlier mammograms have no more than one view, while a grid has all of them side by side.
    const bool isOfBreast = HasMammograms(GetNewestSeries(workList));
    const auto compares = [&, isSuitable = GetSuitability(workList),
                           usualPlaces = CountPlacesOfNewestStudy(*usual, monitors)](const auto& protocol) {
        return !isOfBreast && protocol.UsesPriorStudy() && isSuitable(protocol) &&
               CountPlacesOfNewestStudy(protocol, monitors) >= usualPlaces;
    };
    // Earlier series get as much room as those of the newest day where a grid has it, else at least one place. In the
    // largest grid a stack makes way for them, but never a mammogram.
    const auto newPlaces = CountNeededPlaces(GetSeriesOfNewestDay(workList)),
               wanted = std::min(2 * newPlaces, CountNeededPlaces(GetSeriesWithPictures(workList)));
    if (isOfBreast && !FindGrid(matching, newPlaces + 1, monitors))
        return usual;
    const auto places = FindGrid(matching, wanted, monitors) ? wanted : newPlaces + 1;
    const auto* const found = FindProtocol(matching, compares, workList, places, monitors);
    return found ? found : usual;
}

const DMHangingProtocol* ChooseGrid(const std::vector<DMHangingProtocol>& matching, const DMWorkList& workList,
                                    const DMMonitorManager& monitors) {
    const auto* const grid = FindGrid(matching, CountNeededPlaces(GetNewestSeries(workList)), monitors);
    return grid ? grid : FindGrid(matching, 1, monitors);
}

const DMHangingProtocol* ChooseGridForAll(const std::vector<DMHangingProtocol>& matching, const DMWorkList& workList,
                                          const DMMonitorManager& monitors) {
    return FindRoomyGrid(matching, CountNeededPlaces(GetSeriesWithPictures(workList)), monitors);
}
