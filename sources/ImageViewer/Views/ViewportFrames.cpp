#include "ImageViewer/Views/ViewportFrames.h"

#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "StudyDataModel/Hanging/DMDisplaySet.h"

const DMViewPortPresentationState* ViewportFrames::ChangeDisplaySet(DMDisplaySet* set,
                                                                    const DMViewPortPresentationState& former) {
    if (const auto left = displaySet.lock(); left && list.HasFrames()) {
        formerPresentations[left] = DMDisplaySetPresentation(former, list);
        formerPresentations[left].GetPresentationState().DetachOverlays(); // their images may go meanwhile
    }
    std::erase_if(formerPresentations, [](const auto& entry) { return entry.first.expired(); });

    displaySet = set ? set->weak_from_this() : std::weak_ptr<DMDisplaySet>();
    framesTaken = 0;
    const auto known = set ? formerPresentations.find(displaySet) : formerPresentations.end();
    if (known == formerPresentations.end())
        list.Clear();
    else
        list = known->second.GetFrameList();
    TakeNewFrames();
    return known == formerPresentations.end() ? nullptr : &known->second.GetPresentationState();
}

void ViewportFrames::TakeSingleFrame(DMDisplaySet* set, const DMFrame* frame) {
    displaySet = frame ? set->weak_from_this() : std::weak_ptr<DMDisplaySet>();
    list.Clear();
    if (!frame)
        return;
    list.AddFrame(std::make_unique<DMFrame>(*frame));
    list.GoToFirst();
}

void ViewportFrames::TakeNewFrames() {
    const DMDisplaySet* const set = GetDisplaySet();
    for (; set && framesTaken < set->GetFrameCount(); ++framesTaken) // the list refuses those that it has
        list.AddFrame(std::make_unique<DMFrame>(*set->GetFrameList().GetFrame(framesTaken)));
}

bool ViewportFrames::FollowMergedDisplaySet(const DMDisplaySetManager& displaySets) {
    if (list.IsEmpty() || displaySets.ContainsDisplaySet(GetDisplaySet()))
        return true;
    const auto filled = displaySets.GetDisplaySets(DMDisplaySetManager::Reports::Included);
    const auto merged = std::ranges::find_if(filled, [this](const auto* set) { return set->GetFrameList() == list; });
    if (merged == filled.end())
        return false;
    displaySet = (*merged)->weak_from_this();
    framesTaken = list.GetFrameCount();
    return true;
}

void ViewportFrames::ReleaseElementsBelow(const DMDicomTreeElement& ancestor) {
    list.ReleaseElementsBelow(ancestor);
    for (auto& [set, presentation] : formerPresentations)
        presentation.GetFrameList().ReleaseElementsBelow(ancestor);
    framesTaken = 0;
}

void ViewportFrames::Clear() {
    displaySet.reset();
    list.Clear();
    formerPresentations.clear();
}

DMViewPortPresentationState* ViewportFrames::FindFormerState(const DMDisplaySet* set, const DMFrame& frame) {
    const auto findOwn = [&](const DMFrameList& frames) {
        const DMFrame* const kept = frames.FindFrame(frame);
        return kept ? kept->GetOwnPresentationState() : nullptr;
    };
    if (set == GetDisplaySet())
        return findOwn(list);
    const auto former =
        std::ranges::find_if(formerPresentations, [&](const auto& entry) { return entry.first.lock().get() == set; });
    if (former == formerPresentations.end())
        return nullptr;
    auto* const own = findOwn(former->second.GetFrameList());
    return own ? own : &former->second.GetPresentationState();
}
