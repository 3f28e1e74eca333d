#pragma once

#include "LumedraDataModel/Queries/RecentStudies.h"
#include "StudyDataModel/Hanging/DMHangingProtocol.h"
#include "StudyDataModel/Hanging/DMSeriesDisplaySetContainer.h"

#include <vector>

class DMHangingProtocolManager;
class DMHangingProtocolMonitorViewPort;
class DMPictorialIndexConfiguration;
class DMWorkList;

// The display sets of all opened series. The viewports of a hanging protocol show them; whoever else has kept one asks
// first whether it is still there.
//
// Lists begin with the series for which the protocol is meant, those of the newest study first, by their numbers;
// reports come last. For each series they are in the order of its display sets.
class DMDisplaySetManager {
public:
    using DisplaySets = std::vector<DMDisplaySet*>;

    enum class Reports { Included, Excluded }; // display sets with structured reports

    DMDisplaySetManager(const DMWorkList& workList, const DMHangingProtocolManager& hangingProtocols,
                        const DMPictorialIndexConfiguration& pictorialIndex)
        : workList(workList), hangingProtocols(hangingProtocols), pictorialIndex(pictorialIndex) {}

    // Makes new display sets for the selected series, as the viewports on these monitors of the selected protocol ask
    // for, and gives each viewport the first one that fits. They get their images later. False when there is no series
    // to show; then all stays as it was.
    bool BuildDisplaySets(const std::vector<std::size_t>& shownMonitors);
    // The one for which they were made; monitors that were not shown are disabled. The user may have selected another
    // since, for what he will open next.
    const DMHangingProtocol& GetHangingProtocol() const { return protocol; }

    // Files a loaded image into the display sets to which it belongs; the list then holds these. True when one of them
    // was empty, or when the series shows thumbnails of all its images.
    bool AddImageToDisplaySets(DMImage* image, DisplaySets& changed);
    // What was selected when they were made. The user may have selected others since, for what he will open next.
    std::vector<DMDicomTreeElement*> GetStudies() const;
    std::vector<DMDicomTreeElement*> GetExpectedImages(const DMDicomTreeElement& series) const;
    std::vector<DMDicomTreeElement*> GetExpectedImages() const; // of all opened series
    bool HasAllImages(const DMDicomTreeElement& series) const;  // that are expected
    bool MergeDisplaySets(); // those of a series with the same frames become one; false when there were none

    // To be called before elements of the work list below the ancestor are deleted.
    void ReleaseElementsBelow(const DMDicomTreeElement& ancestor) {
        DMSeriesDisplaySetContainer::ReleaseElementsBelow(ancestor, containers);
    }

    bool ContainsDisplaySet(const DMDisplaySet* displaySet) const;
    DisplaySets GetAllDisplaySets(Reports reports) const;
    DisplaySets GetDisplaySets(Reports reports) const; // those with frames
    DisplaySets GetUnloadedDisplaySets() const;        // one for each series of which no image has come
    DisplaySets GetReportDisplaySets() const;          // once for each report
    static void RemoveReportDisplaySets(DisplaySets& displaySets);

    // What a viewport may show, or else the one that was chosen for it.
    DisplaySets GetDisplaySetsFor(const DMHangingProtocolMonitorViewPort& viewPort) const;
    // Criteria are those of a viewport, resolved. Null when nothing is found.
    DisplaySets GetMatchingDisplaySets(const DMCriteriumCollection& criteria, Reports reports) const;
    DMCriteriumCollection ResolveRecencyCriteria(const DMCriteriumCollection& criteria) const;

    // Those of which no viewport has shown anything, but for what nobody misses
    DisplaySets GetMissedDisplaySets() const;
    std::size_t CountMissingExpectedImages(const DMDicomTreeElement& series) const; // still to come, or not to be had
    bool AreSelectedImagesLoaded() const; // all but presentation states and key objects; false when there are none

private:
    RecentStudies GetRecentStudies() const;
    std::vector<DMDicomTreeElement*> GetSeriesToShow() const;
    void BindViewPort(DMHangingProtocolMonitorViewPort& viewPort, const DMCriteriumCollection& resolvedCriteria);
    template <class Getter>
    DisplaySets Collect(Reports reports, Getter getter) const;

    const DMWorkList& workList;
    const DMHangingProtocolManager& hangingProtocols;
    const DMPictorialIndexConfiguration& pictorialIndex;
    DMHangingProtocol protocol;
    std::vector<DMSeriesDisplaySetContainer> containers; // one for each opened series
};
