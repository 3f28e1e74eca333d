#pragma once

#include "StudyDataModel/Hanging/DMCriteriumCollection.h"
#include "StudyDataModel/Images/DMFrameList.h"

#include <memory>
#include <string>
#include <vector>

// The frames of one series that belong together in a viewport, in the order in which their images came. It belongs to
// the container of its series, which may delete it at any time: whoever wants to come back to it keeps a weak_ptr, from
// weak_from_this.
class DMDisplaySet : public std::enable_shared_from_this<DMDisplaySet> {
public:
    explicit DMDisplaySet(DMDicomTreeElement* series); // for whatever no other display set takes: without criteria
    // Images are chosen by the resolved criteria: those of the viewport with "MostRecent" and the like turned into
    // dates.
    DMDisplaySet(DMCriteriumCollection resolvedCriteria, DMDicomTreeElement* series);

    const DMFrameList& GetFrameList() const { return frames; }
    DMFrameList& GetFrameList() { return frames; }
    std::size_t GetFrameCount() const { return frames.GetFrameCount(); }
    bool FramesEqual(const DMDisplaySet& other) const { return frames == other.frames; } // in any order

    DMImage* GetImage(std::size_t frameIndex) const; // null when there is none
    bool AddImage(DMImage* image); // all its frames, also when they are there already; true for the first image
    bool ContainsImage(const DMImage* image) const;

    const DMCriteriumCollection& GetCriteria() const { return criteria.front(); } // resolved
    void SetCriteria(const DMCriteriumCollection& resolvedCriteria) { criteria.front() = resolvedCriteria; }
    // Followed by those of the display sets that were merged into this one.
    const std::vector<DMCriteriumCollection>& GetCriteriaVector() const { return criteria; }
    void AddCriteria(const DMCriteriumCollection& mergedCriteria) { criteria.push_back(mergedCriteria); }

    DMDicomTreeElement* GetSeries() const; // throws when there is none
    void SetSeries(DMDicomTreeElement* element) { series = element; }
    bool IsLeftOver() const { return leftOver; }
    void SetLeftOver(bool value) { leftOver = value; }

    std::string GetDescription() const; // date and time of the study

private:
    std::vector<DMCriteriumCollection> criteria; // one at least
    DMFrameList frames;
    bool leftOver = false;
    DMDicomTreeElement* series;
};
