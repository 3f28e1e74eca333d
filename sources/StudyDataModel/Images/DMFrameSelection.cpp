#include "StudyDataModel/Images/DMFrameSelection.h"

#include "StudyDataModel/Hanging/DMDisplaySet.h"

void DMFrameSelection::Clear() {
    numbersByFrame.clear();
    framesByNumber.clear();
    growingLists.clear();
}

void DMFrameSelection::SelectFrame(const DMFrame& frame) {
    Clear();
    Append(frame);
}

void DMFrameSelection::ToggleFrame(const DMFrame& frame) {
    if (IsSelected(frame))
        DeselectFrame(frame);
    else
        Append(frame);
}

void DMFrameSelection::ExtendSelection(const DMFrame& frame, const DMFrameList& frames) {
    if (framesByNumber.empty() || framesByNumber.rbegin()->second == KeyOf(frame))
        return;
    const auto find = [&](const Key& key) {
        return std::ranges::find_if(frames, [&](const auto& other) { return KeyOf(*other) == key; });
    };
    const auto anchor = find(framesByNumber.rbegin()->second);
    if (anchor == frames.end())
        return;
    const auto [first, last] = std::minmax({anchor, find(KeyOf(frame))});
    SelectFrames(SelectAction::Deselect, frames);
    std::erase_if(growingLists, [&](const auto& growing) { return growing.second.ContainsFrame(frame); });
    for (auto place = first; place != frames.end() && place <= last; ++place)
        Append(**place);
}

void DMFrameSelection::SelectFrames(SelectAction action, const DMFrameList& frames) {
    for (const auto& frame : frames)
        if (action == SelectAction::Deselect)
            DeselectFrame(*frame);
        else if (!IsSelected(*frame))
            Append(*frame);
}

void DMFrameSelection::SelectAll(const DMNavigatableFrameList& frames,
                                 const std::weak_ptr<const DMDisplaySet>& displaySet) {
    SelectFrames(SelectAction::Select, frames);
    growingLists[displaySet] = frames;
}

bool DMFrameSelection::OnImageAdded(DMImage& image, const std::weak_ptr<const DMDisplaySet>& displaySet) {
    const auto growing = growingLists.find(displaySet);
    if (growing == growingLists.end())
        return false;
    DMNavigatableFrameList& frames = growing->second;
    frames.AddFrames(*image.GetFrameList());
    const auto isNew = [&](const auto& frame) { return frame->GetImage() == &image; };
    for (auto place = std::ranges::find_if(frames, isNew); place != frames.end(); ++place)
        if (isNew(*place) || IsSelected(**place)) // those behind it stay behind it
            Append(**place);
    return true;
}

void DMFrameSelection::FollowStack(const DMDisplaySet& displaySet) {
    const DMFrameList& frames = displaySet.GetFrameList();
    const auto former = std::ranges::find_if(
        growingLists, [&](const auto& growing) { return growing.first.expired() && growing.second == frames; });
    if (former == growingLists.end() || frames.IsEmpty() || !frames.GetFirstFrame()->IsStackModality())
        return;
    auto followed = growingLists.extract(former);
    followed.key() = displaySet.weak_from_this();
    growingLists.insert(std::move(followed));
}

void DMFrameSelection::DeselectFrame(const DMFrame& frame) {
    if (const auto found = numbersByFrame.find(KeyOf(frame)); found != numbersByFrame.end()) {
        framesByNumber.erase(found->second);
        numbersByFrame.erase(found);
    }
}

void DMFrameSelection::KeepOnly(const std::vector<DMDicomTreeElement*>& images) {
    const std::set<const DMDicomTreeElement*> kept(images.begin(), images.end());
    std::erase_if(numbersByFrame, [&](const auto& entry) { return !kept.contains(entry.first.first); });
    std::erase_if(framesByNumber, [&](const auto& entry) { return !kept.contains(entry.second.first); });
    std::erase_if(growingLists, [&](const auto& growing) {
        return std::ranges::none_of(growing.second, [&](const auto& frame) { return IsSelected(*frame); });
    });
}

void DMFrameSelection::Append(const DMFrame& frame) {
    DeselectFrame(frame);
    numbersByFrame.emplace(KeyOf(frame), ++lastNumber);
    framesByNumber.emplace(lastNumber, KeyOf(frame));
}

bool DMFrameSelection::AreAllSelected(const DMFrameList& frames) const {
    return std::ranges::all_of(frames, [&](const auto& frame) { return IsSelected(*frame); });
}

std::vector<DMImage*> DMFrameSelection::GetSelectedImages() const {
    std::vector<DMImage*> images;
    for (const auto& [number, frame] : framesByNumber)
        images.push_back(frame.first);
    return images;
}

std::vector<DMFrame> DMFrameSelection::GetSelectedFrames() const {
    std::vector<DMFrame> frames;
    for (const auto& [order, frame] : framesByNumber)
        frames.emplace_back(frame.first, frame.second);
    return frames;
}

std::set<const DMDicomTreeElement*> DMFrameSelection::GetSeriesOfSelectAll() const {
    std::set<const DMDicomTreeElement*> series;
    for (const auto& [displaySet, frames] : growingLists)
        if (frames.HasFrames())
            series.insert(frames.GetFirstFrame()->GetImage()->GetParent());
    return series;
}

void DMFrameSelection::ReleaseElementsBelow(const DMDicomTreeElement& ancestor) {
    for (auto& [displaySet, frames] : growingLists)
        frames.ReleaseElementsBelow(ancestor);
    const auto isBelow = [&](const Key& frame) { return frame.first && frame.first->IsDescendantOf(ancestor); };
    std::erase_if(numbersByFrame, [&](const auto& entry) { return isBelow(entry.first); });
    std::erase_if(framesByNumber, [&](const auto& entry) { return isBelow(entry.second); });
}
