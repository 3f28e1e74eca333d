#include "StudyDataModel/Images/DMFrameList.h"

#include "LumedraInfrastructure/Errors/DMException.h"

#include <limits>

DMFrameList::DMFrameList(const DMFrameList& other) : identities(other.identities) {
    frames.reserve(other.frames.size());
    for (const auto& frame : other.frames)
        frames.push_back(std::make_unique<DMFrame>(*frame));
}

DMFrameList& DMFrameList::operator=(const DMFrameList& other) {
    DMFrameList copy(other);
    frames.swap(copy.frames);
    identities.swap(copy.identities);
    return *this;
}

bool DMFrameList::operator==(const DMFrameList& other) const {
    return GetFrameCount() == other.GetFrameCount() &&
           std::ranges::all_of(identities, [&](const auto& identity) { return other.identities.contains(identity); });
}

bool DMFrameList::AddFrame(std::unique_ptr<DMFrame> frame) {
    if (!frame)
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Invalid frame.\n");
    if (ContainsFrame(*frame))
        return false;
    const auto identity = IdentityOf(*frame);
    Insert(frames, std::move(frame));
    identities.insert(identity);
    return true;
}

bool DMFrameList::AddFrameCopy(const DMFrame& frame) {
    Insert(frames, std::make_unique<DMFrame>(frame));
    identities.insert(IdentityOf(frame));
    return true;
}

void DMFrameList::Insert(Frames& list, std::unique_ptr<DMFrame> frame) {
    list.push_back(std::move(frame));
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
    identities.erase(identities.find(IdentityOf(frame)));
    auto removed = std::move(frames[static_cast<std::size_t>(index)]);
    frames.erase(frames.begin() + index);
    OnFramesRemoved();
    return removed;
}

void DMFrameList::Clear() {
    frames.clear();
    identities.clear();
    OnFramesRemoved();
}

void DMFrameList::ReleaseElementsBelow(const DMDicomTreeElement& ancestor) {
    const auto isBelow = [&](const DMImage* image) { return image && image->IsDescendantOf(ancestor); };
    std::erase_if(frames, [&](const auto& frame) { return isBelow(frame->GetImage()); });
    std::erase_if(identities, [&](const auto& identity) { return isBelow(identity.first); });
    OnFramesRemoved();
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
    const auto found = identities.lower_bound({&image, std::numeric_limits<int>::min()});
    return found != identities.end() && found->first == &image;
}
