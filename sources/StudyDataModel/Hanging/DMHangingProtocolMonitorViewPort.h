#pragma once

#include "StudyDataModel/Hanging/DMCriteriumCollection.h"
#include "StudyDataModel/Hanging/DMTileMatrix.h"
#include "StudyDataModel/Looks/DMViewPortPresentationState.h"

#include <memory>

class DMDisplaySet;

// One viewport of a hanging protocol: which images it shows, and how. Editors, views and settings read and write the
// members as they are.
class DMHangingProtocolMonitorViewPort : public DMNamedObject {
public:
    // Without criteria it shows the most recent study.
    explicit DMHangingProtocolMonitorViewPort(DMCriteriumCollection displayCriteria = DMCriteriumCollection(),
                                              const DMViewPortPresentationState& state = DMViewPortPresentationState());

    bool IsTiled() const { return tileMatrix != DMTileMatrix(); }
    bool HasDisplayCriteria() const { return mDisplayCriteria.GetNumberOfCriteria() > 0; }
    bool UsesPriorStudy() const; // asks for another study than the most recent one
    bool AsksForSameImages(const DMHangingProtocolMonitorViewPort& other) const;
    bool IsLike(const DMHangingProtocolMonitorViewPort& other) const; // the same images in the same window
    bool IsForLocalizer() const;                                      // and marks the slices of the others in it
    // The newest study comes before earlier ones, its slices before the localizer.
    bool IsReadBefore(const DMHangingProtocolMonitorViewPort& other) const;

    // What the document chose for the viewport. Null when it has not, or when that display set is gone.
    DMDisplaySet* GetDisplaySet() const { return displaySet.lock().get(); }
    void SetDisplaySet(DMDisplaySet* set);

    DMCriteriumCollection mDisplayCriteria;
    DMViewPortPresentationState mViewPortPresentationState;
    DMTileMatrix tileMatrix;

private:
    std::weak_ptr<DMDisplaySet> displaySet;
};
