#pragma once

#include "StudyDataModel/DMFrame.h"

#include <memory>
#include <vector>

class DMImage;

// Frames in order, owned by the list.
class DMFrameList {
public:
    DMFrameList() = default;
    DMFrameList(const DMFrameList& other);
    DMFrameList& operator=(const DMFrameList& other);
    virtual ~DMFrameList() = default;

    bool operator==(const DMFrameList& other) const; // the same frames, in any order

    // False when an equal frame is there already; the frame is then destroyed.
    virtual bool AddFrame(std::unique_ptr<DMFrame> frame);
    virtual bool AddFrameCopy(const DMFrame& frame); // equal frames may repeat
    virtual bool AddFrames(const DMFrameList& other);
    virtual std::unique_ptr<DMFrame> RemoveFrame(const DMFrame& frame); // null when there is none
    virtual void Clear();

    std::size_t GetFrameCount() const { return frames.size(); }
    bool IsEmpty() const { return frames.empty(); }
    bool HasFrames() const { return !frames.empty(); }
    DMFrame* GetFirstFrame() const;
    DMFrame* GetLastFrame() const;
    DMFrame* GetFrame(std::size_t index) const; // null beyond the end
    int IndexOf(const DMFrame& frame) const;    // of the first equal frame, -1 when there is none
    DMFrame* FindFrame(const DMFrame& frame) const;
    bool ContainsFrame(const DMFrame& frame) const;
    bool ContainsImage(const DMImage& image) const;

    auto begin() const { return frames.begin(); }
    auto end() const { return frames.end(); }

protected:
    std::vector<std::unique_ptr<DMFrame>> frames;
};
