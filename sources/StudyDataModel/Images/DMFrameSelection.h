#pragma once

#include "StudyDataModel/Images/DMNavigatableFrameList.h"

#include <map>
#include <memory>
#include <set>
#include <utility>
#include <vector>

class DMDisplaySet;

enum class SelectAction { Select = 0, Deselect = 1 };

// The frames that the user has marked in all viewers, in the order in which he did. Equal frames of several viewports
// are one selected frame.
class DMFrameSelection {
public:
    void Clear();
    int GetCount() const { return static_cast<int>(framesByNumber.size()); }

    void SelectFrame(const DMFrame& frame); // alone: a click in one viewport takes back those in all others
    void ToggleFrame(const DMFrame& frame);
    // A click with Shift: the frames from the last selected one to this remain selected in the list.
    void ExtendSelection(const DMFrame& frame, const DMFrameList& frames);
    void SelectFrames(SelectAction action, const DMFrameList& frames); // all of them
    // These and all that are still to come to their display set, in the order of the list.
    void SelectAll(const DMNavigatableFrameList& frames, const std::weak_ptr<const DMDisplaySet>& displaySet);
    bool OnImageAdded(DMImage& image, const std::weak_ptr<const DMDisplaySet>& displaySet); // true: it is selected
    // Another hanging protocol makes new display sets. The one with the images of a stack that was selected as a whole
    // gets those that are still to come to it.
    void FollowStack(const DMDisplaySet& displaySet);
    void DeselectFrame(const DMFrame& frame);
    void KeepOnly(const std::vector<DMDicomTreeElement*>& images); // of what is selected

    bool IsSelected(const DMFrame& frame) const { return numbersByFrame.contains(KeyOf(frame)); }
    bool AreAllSelected(const DMFrameList& frames) const;
    std::vector<DMImage*> GetSelectedImages() const; // an image once for each selected frame
    std::vector<DMFrame> GetSelectedFrames() const;
    std::set<const DMDicomTreeElement*> GetSeriesOfSelectAll() const;

    // To be called before elements of the tree below the ancestor are deleted.
    void ReleaseElementsBelow(const DMDicomTreeElement& ancestor);

private:
    using Key = std::pair<DMImage*, int>; // image and number of the frame

    static Key KeyOf(const DMFrame& frame) { return {frame.GetImage(), frame.GetFrameNumber()}; }
    void Append(const DMFrame& frame);

    std::map<Key, int> numbersByFrame;
    std::map<int, Key> framesByNumber; // in the order of selection
    int lastNumber = 0;
    std::map<std::weak_ptr<const DMDisplaySet>, DMNavigatableFrameList, std::owner_less<>> growingLists;
};
