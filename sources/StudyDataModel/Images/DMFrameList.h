#pragma once

#include "StudyDataModel/Images/DMFrame.h"

#include <cstddef>
#include <memory>
#include <set>
#include <utility>
#include <vector>

// Frames in order, owned by the list. While a frame is in a list its image and number must stay as they are.
class DMFrameList {
public:
    DMFrameList() = default;
    DMFrameList(const DMFrameList& other);
    DMFrameList& operator=(const DMFrameList& other);
    virtual ~DMFrameList() = default;

    bool operator==(const DMFrameList& other) const; // the same frames, in any order

    // Null throws. False when an equal frame is there already; the new one is then destroyed.
    bool AddFrame(std::unique_ptr<DMFrame> frame);
    bool AddFrameCopy(const DMFrame& frame);                    // equal frames may repeat
    bool AddFrames(const DMFrameList& other);                   // copies, also of equal ones
    std::unique_ptr<DMFrame> RemoveFrame(const DMFrame& frame); // the first equal one; null when there is none
    void Clear();
    // To be called before elements of the tree below the ancestor are deleted: frames of such images go.
    void ReleaseElementsBelow(const DMDicomTreeElement& ancestor);

    std::size_t GetFrameCount() const { return frames.size(); }
    bool IsEmpty() const { return frames.empty(); }
    bool HasFrames() const { return !frames.empty(); }
    // Null where there is none.
    DMFrame* GetFirstFrame() const { return GetFrame(0); }
    DMFrame* GetLastFrame() const { return GetFrame(frames.size() - 1); }
    DMFrame* GetFrame(std::size_t index) const { return index < frames.size() ? frames[index].get() : nullptr; }

    int IndexOf(const DMFrame& frame) const;        // of the first equal frame; -1 when there is none
    DMFrame* FindFrame(const DMFrame& frame) const; // the list's own one
    bool ContainsFrame(const DMFrame& frame) const { return identities.contains(IdentityOf(frame)); }
    bool ContainsImage(const DMImage& image) const;

    auto begin() const { return frames.begin(); }
    auto end() const { return frames.end(); }

protected:
    using Frames = std::vector<std::unique_ptr<DMFrame>>; // no null ones

    virtual void Insert(Frames& list, std::unique_ptr<DMFrame> frame); // at the end, unless the subclass knows better
    virtual void OnFramesRemoved() {}

private:
    using Identity = std::pair<const DMImage*, int>; // what makes frames equal: image and number

    static Identity IdentityOf(const DMFrame& frame) { return {frame.GetImage(), frame.GetFrameNumber()}; }

    Frames frames;
    std::multiset<Identity> identities; // of all frames, so that none has to be searched for
};
