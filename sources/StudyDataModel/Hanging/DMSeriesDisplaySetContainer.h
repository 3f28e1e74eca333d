#pragma once

#include "StudyDataModel/Hanging/DMDisplaySet.h"

#include <memory>
#include <vector>

// The display sets of one opened series. The first one is for the images that no other takes. Display sets stay where
// they are when their container moves; a copy of the container has display sets of its own.
class DMSeriesDisplaySetContainer {
public:
    explicit DMSeriesDisplaySetContainer(DMDicomTreeElement* series);
    DMSeriesDisplaySetContainer(const DMSeriesDisplaySetContainer& other);
    DMSeriesDisplaySetContainer(DMSeriesDisplaySetContainer&&) = default;
    DMSeriesDisplaySetContainer& operator=(const DMSeriesDisplaySetContainer& other);
    DMSeriesDisplaySetContainer& operator=(DMSeriesDisplaySetContainer&&) = default;

    // To be called before elements of the tree below the ancestor are deleted: containers of deleted series go, the
    // others let go of deleted images.
    static void ReleaseElementsBelow(const DMDicomTreeElement& ancestor,
                                     std::vector<DMSeriesDisplaySetContainer>& containers);

    DMDicomTreeElement* GetSeries() const { return series; }
    void SetSeries(DMDicomTreeElement* element); // throws for anything else than a series

    std::size_t GetDisplaySetCount() const { return displaySets.size(); }
    // Null where there is none.
    DMDisplaySet* GetDisplaySet(std::size_t index) const {
        return index < displaySets.size() ? displaySets[index].get() : nullptr;
    }
    DMDisplaySet* GetLeftOverDisplaySet() const { return GetDisplaySet(0); }
    std::vector<DMDisplaySet*> GetAllDisplaySets() const;
    std::vector<DMDisplaySet*> GetAllFilledDisplaySets() const;
    std::vector<DMDisplaySet*> GetMatchingDisplaySets(const DMCriteriumCollection& resolvedCriteria) const;
    bool Contains(const DMDisplaySet* displaySet) const;
    // Of the series, those that were selected when it was opened. The user may select others since.
    const std::vector<DMDicomTreeElement*>& GetExpectedImages() const { return expectedImages; }
    bool HasAllImages() const; // that are expected

    // These find the first one; null when there is none.
    DMDisplaySet* FindDisplaySet(const DMCriteriumCollection& resolvedCriteria) const;

    DMDisplaySet* CreateDisplaySet(const DMCriteriumCollection& resolvedCriteria);
    bool MergeDisplaySets(); // those with the same frames become one; false when there were none

private:
    std::vector<std::shared_ptr<DMDisplaySet>> displaySets; // shared only with the weak_ptrs of views and viewports
    DMDicomTreeElement* series = nullptr;
    std::vector<DMDicomTreeElement*> expectedImages;
    mutable std::size_t knownToBeThere = 0; // of the expected images, from the first one
};
