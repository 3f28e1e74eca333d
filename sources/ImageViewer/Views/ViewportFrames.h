#pragma once

#include "StudyDataModel/Hanging/DMDisplaySetPresentation.h"

#include <map>
#include <memory>

class DMDisplaySet;
class DMDisplaySetManager;

// The frames that a viewport can show: those of its display set, in the viewport's own order, one of which is the
// current one. Display sets that it has shown before come back as they were left.
class ViewportFrames {
public:
    DMDisplaySet* GetDisplaySet() const { return displaySet.lock().get(); } // null: none, or it has gone
    DMNavigatableFrameList& GetList() { return list; }
    const DMNavigatableFrameList& GetList() const { return list; }

    // Remembers how the former one was shown. How this one was shown last; null when it is new here: then there is no
    // current frame yet.
    const DMViewPortPresentationState* ChangeDisplaySet(DMDisplaySet* set, const DMViewPortPresentationState& former);
    void TakeSingleFrame(DMDisplaySet* set, const DMFrame* frame); // nothing else of the set; null: nothing at all
    void TakeNewFrames();                                          // that have arrived since
    // When the display set has become part of another one with the same frames. False when there is none, either.
    bool FollowMergedDisplaySet(const DMDisplaySetManager& displaySets);
    void ReleaseElementsBelow(const DMDicomTreeElement& ancestor); // which are about to be deleted
    void Clear();                                                  // without reading anything

    // How the frame was shown when the viewport left it or its display set. Null when it does not remember.
    DMViewPortPresentationState* FindFormerState(const DMDisplaySet* set, const DMFrame& frame);

private:
    std::weak_ptr<DMDisplaySet> displaySet;
    std::size_t framesTaken = 0; // of the display set, in the order in which they came
    DMNavigatableFrameList list;
    std::map<std::weak_ptr<DMDisplaySet>, DMDisplaySetPresentation, std::owner_less<>> formerPresentations;
};
