#include "StudyDataModel/Images/DMNavigatableFrameList.h"

#include "LumedraInfrastructure/Errors/DMException.h"

DMNavigatableFrameList::DMNavigatableFrameList(const DMNavigatableFrameList& other)
    : DMFrameList(other), current(FindCopyOfCurrent(other)), sortMethod(other.sortMethod) {}

DMNavigatableFrameList& DMNavigatableFrameList::operator=(const DMNavigatableFrameList& other) {
    if (this == &other)
        return *this;
    DMFrameList::operator=(other);
    current = FindCopyOfCurrent(other);
    sortMethod = other.sortMethod;
    return *this;
}

DMFrame* DMNavigatableFrameList::FindCopyOfCurrent(const DMNavigatableFrameList& other) const {
    return GetFrame(other.current ? other.GetCurrentIndex() : 0);
}

// There must be a current frame.
std::size_t DMNavigatableFrameList::GetCurrentIndex() const {
    return static_cast<std::size_t>(std::ranges::find(*this, current, &std::unique_ptr<DMFrame>::get) - begin());
}

void DMNavigatableFrameList::SetCurrentFrame(const DMFrame& frame) {
    auto* own = FindFrame(frame);
    if (!own)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Invalid frame.\n");
    current = own;
}

bool DMNavigatableFrameList::GoToFirst() {
    current = GetFirstFrame();
    return current;
}

bool DMNavigatableFrameList::GoToLast() {
    current = GetLastFrame();
    return current;
}

bool DMNavigatableFrameList::GoToNext() {
    return current && GoToIndex(GetCurrentIndex() + 1);
}

bool DMNavigatableFrameList::GoToPrevious() {
    return current && !IsAtFirst() && GoToIndex(GetCurrentIndex() - 1);
}

bool DMNavigatableFrameList::GoToIndex(std::size_t index) {
    auto* frame = GetFrame(index);
    if (!frame || frame == current)
        return false;
    current = frame;
    return true;
}

void DMNavigatableFrameList::SetSortMethod(std::shared_ptr<const DMSortMethod> method) {
    if (!method)
        throw DMException(DMBasicErrorCode::POINTER_INVALID,
                          "Invalid pointer to DMSortMethod in DMNavigatableFrameList::SetSortMethod.\n");
    sortMethod = std::move(method);
}

void DMNavigatableFrameList::Insert(Frames& list, std::unique_ptr<DMFrame> frame) {
    if (sortMethod)
        sortMethod->Insert(list, std::move(frame));
    else
        DMFrameList::Insert(list, std::move(frame));
}

void DMNavigatableFrameList::OnFramesRemoved() {
    if (current && std::ranges::find(*this, current, &std::unique_ptr<DMFrame>::get) == end())
        GoToFirst();
}
