#pragma once

#include "StudyDataModel/Images/DMFrameList.h"
#include "StudyDataModel/Sorting/DMSortMethod.h"

#include <memory>

// The frames through which a viewport steps, one of which is the current one. With a sort method, frames that are added
// find their place by it.
class DMNavigatableFrameList : public DMFrameList {
public:
    DMNavigatableFrameList() = default;
    // The copy of the other's current frame becomes the current one; the first frame when there was none.
    DMNavigatableFrameList(const DMNavigatableFrameList& other);
    DMNavigatableFrameList& operator=(const DMNavigatableFrameList& other);

    DMFrame* GetCurrentFrame() const { return current; } // null until one was chosen
    void SetCurrentFrame(const DMFrame& frame);          // the list's equal one; throws when there is none
    std::size_t GetCurrentIndex() const;                 // only when there is a current frame

    // False when there is nowhere to go.
    bool GoToFirst();
    bool GoToLast();
    bool GoToNext();
    bool GoToPrevious();
    bool GoToIndex(std::size_t index);
    bool IsAtFirst() const { return current && current == GetFirstFrame(); }
    bool IsAtLast() const { return current && current == GetLastFrame(); }

    void SetSortMethod(std::shared_ptr<const DMSortMethod> method); // frames that are there stay where they are

protected:
    void Insert(Frames& list, std::unique_ptr<DMFrame> frame) override;
    void OnFramesRemoved() override; // after the current frame comes the first one

private:
    DMFrame* FindCopyOfCurrent(const DMNavigatableFrameList& other) const;

    DMFrame* current = nullptr; // one of the list's
    std::shared_ptr<const DMSortMethod> sortMethod;
};
