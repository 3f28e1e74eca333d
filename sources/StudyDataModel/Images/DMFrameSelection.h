#pragma once

#include "StudyDataModel/Images/DMFrameList.h"

#include <map>
#include <utility>
#include <vector>

enum class SelectAction { Select = 0, Deselect = 1, Toggle = 2 };

// The frames that the user has marked in all viewers, in the order in which he did. Equal frames of several viewports
// are one selected frame.
class DMFrameSelection {
public:
    void Clear();
    int GetCount() const { return static_cast<int>(framesByNumber.size()); }
    // Else several are only where the user has clicked last in each viewport.
    bool HasGroup() const { return isGroup && GetCount() > 1; }

    // A click: the frame alone remains selected in its list, or it changes sides. The latter begins a group with the
    // frame that was clicked last.
    void SelectFrame(const DMFrame& frame, SelectAction action, const DMFrameList& frames);
    // A click with Shift: the frames from the last selected one to this remain selected in the list.
    void ExtendSelection(const DMFrame& frame, const DMFrameList& frames);
    void SelectFrames(SelectAction action, const DMFrameList& frames); // all of them
    void DeselectFrame(const DMFrame& frame);

    bool IsSelected(const DMFrame& frame) const { return numbersByFrame.contains(KeyOf(frame)); }
    bool AreAllSelected(const DMFrameList& frames) const;
    std::vector<DMImage*> GetSelectedImages() const; // an image once for each selected frame
    std::vector<DMFrame> GetSelectedFrames() const;

    // To be called before elements of the tree below the ancestor are deleted.
    void ReleaseElementsBelow(const DMDicomTreeElement& ancestor);

private:
    using Key = std::pair<DMImage*, int>; // image and number of the frame

    static Key KeyOf(const DMFrame& frame) { return {frame.GetImage(), frame.GetFrameNumber()}; }
    void Append(const DMFrame& frame);
    void DeselectAllButLast();

    std::map<Key, int> numbersByFrame;
    std::map<int, Key> framesByNumber; // in the order of selection
    int lastNumber = 0;
    bool isGroup = false; // marked one after the other, or in one go
};
