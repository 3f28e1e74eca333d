#pragma once

#include "StudyDataModel/DMFrame.h"

#include <cstddef>
#include <memory>
#include <vector>

// Frames in order, owned by the list.
class DMFrameList {
public:
    DMFrameList() = default;
    DMFrameList(const DMFrameList& other);
    DMFrameList& operator=(const DMFrameList& other);
    virtual ~DMFrameList() = default;

    bool operator==(const DMFrameList& other) const; // the same frames, in any order

    // Null throws. False when an equal frame is there already; the new one is then destroyed.
    virtual bool AddFrame(std::unique_ptr<DMFrame> frame);
    virtual bool AddFrameCopy(const DMFrame& frame);                    // equal frames may repeat
    virtual std::unique_ptr<DMFrame> RemoveFrame(const DMFrame& frame); // the first equal one; null when there is none
    virtual void Clear() { frames.clear(); }
    bool AddFrames(const DMFrameList& other); // copies, through AddFrameCopy

    std::size_t GetFrameCount() const { return frames.size(); }
    bool IsEmpty() const { return frames.empty(); }
    bool HasFrames() const { return !frames.empty(); }
    // Null where there is none.
    DMFrame* GetFirstFrame() const { return GetFrame(0); }
    DMFrame* GetLastFrame() const { return GetFrame(frames.size() - 1); }
    DMFrame* GetFrame(std::size_t index) const { return index < frames.size() ? frames[index].get() : nullptr; }

    int IndexOf(const DMFrame& frame) const;        // of the first equal frame; -1 when there is none
    DMFrame* FindFrame(const DMFrame& frame) const; // the list's own one
    bool ContainsFrame(const DMFrame& frame) const { return IndexOf(frame) >= 0; }
    bool ContainsImage(const DMImage& image) const;

    auto begin() const { return frames.begin(); }
    auto end() const { return frames.end(); }

protected:
    std::vector<std::unique_ptr<DMFrame>> frames; // no null ones
};
