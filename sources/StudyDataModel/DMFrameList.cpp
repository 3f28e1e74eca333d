#include "StudyDataModel/DMFrameList.h"

#include "LumedraInfrastructure/DMException.h"

DMFrameList::DMFrameList(const DMFrameList& other) {
    AddFrames(other);
}

DMFrameList& DMFrameList::operator=(const DMFrameList& other) {
    if (this != &other) {
        Clear();
        AddFrames(other);
    }
    return *this;
}

bool DMFrameList::operator==(const DMFrameList& other) const {
    return GetFrameCount() == other.GetFrameCount() &&
           std::ranges::all_of(frames, [&](const auto& frame) { return other.ContainsFrame(*frame); });
}

bool DMFrameList::AddFrame(std::unique_ptr<DMFrame> frame) {
    if (!frame)
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Invalid frame.\n");
    if (ContainsFrame(*frame))
        return false;
    frames.push_back(std::move(frame));
    return true;
}

bool DMFrameList::AddFrameCopy(const DMFrame& frame) {
    frames.push_back(std::make_unique<DMFrame>(frame));
    return true;
}

bool DMFrameList::AddFrames(const DMFrameList& other) {
    for (const auto& frame : other.frames)
        AddFrameCopy(*frame);
    return true;
}

std::unique_ptr<DMFrame> DMFrameList::RemoveFrame(const DMFrame& frame) {
    const int index = IndexOf(frame);
    if (index < 0)
        return nullptr;
    auto removed = std::move(frames[static_cast<std::size_t>(index)]);
    frames.erase(frames.begin() + index);
    return removed;
}

int DMFrameList::IndexOf(const DMFrame& frame) const {
    const auto found = std::ranges::find_if(frames, [&](const auto& own) { return *own == frame; });
    return found == frames.end() ? -1 : static_cast<int>(found - frames.begin());
}

DMFrame* DMFrameList::FindFrame(const DMFrame& frame) const {
    const int index = IndexOf(frame);
    return index < 0 ? nullptr : frames[static_cast<std::size_t>(index)].get();
}

bool DMFrameList::ContainsImage(const DMImage& image) const {
    return std::ranges::any_of(frames, [&](const auto& frame) { return frame->GetImage() == &image; });
}
