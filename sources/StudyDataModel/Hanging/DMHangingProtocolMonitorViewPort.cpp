#include "StudyDataModel/Hanging/DMHangingProtocolMonitorViewPort.h"

#include "StudyDataModel/Hanging/DMDisplaySet.h"

namespace {

const std::string& MostRecent() {
    static const std::string name = GetRecencyNames().front();
    return name;
}

} // namespace

DMHangingProtocolMonitorViewPort::DMHangingProtocolMonitorViewPort(DMCriteriumCollection displayCriteria,
                                                                   const DMViewPortPresentationState& state)
    : mDisplayCriteria(std::move(displayCriteria)), mViewPortPresentationState(state) {
    if (!HasDisplayCriteria())
        mDisplayCriteria.AddCriterium(DMCriterium(tag::StudyDate, CriteriumOperator::IsEqual, {MostRecent()}));
}

bool DMHangingProtocolMonitorViewPort::UsesPriorStudy() const {
    const auto* studyDate = mDisplayCriteria.GetCriterium(tag::StudyDate);
    return studyDate && !studyDate->TextContainsValue(MostRecent(), false);
}

bool DMHangingProtocolMonitorViewPort::AsksForSameImages(const DMHangingProtocolMonitorViewPort& other) const {
    return mDisplayCriteria.GetCriteria() == other.mDisplayCriteria.GetCriteria();
}

bool DMHangingProtocolMonitorViewPort::IsLike(const DMHangingProtocolMonitorViewPort& other) const {
    const auto &state = mViewPortPresentationState, &otherState = other.mViewPortPresentationState;
    return AsksForSameImages(other) && tileMatrix == other.tileMatrix &&
           state.GetWindowLevel() == otherState.GetWindowLevel() &&
           state.GetWindowLevelPreset() == otherState.GetWindowLevelPreset();
}

bool DMHangingProtocolMonitorViewPort::IsForLocalizer() const {
    return mViewPortPresentationState.IsOverlayShown(OverlayType::ScoutLines);
}

bool DMHangingProtocolMonitorViewPort::IsReadBefore(const DMHangingProtocolMonitorViewPort& other) const {
    const auto getRank = [](const auto& viewPort) {
        return std::pair(viewPort.UsesPriorStudy(), viewPort.IsForLocalizer());
    };
    return getRank(*this) < getRank(other);
}

void DMHangingProtocolMonitorViewPort::SetDisplaySet(DMDisplaySet* set) {
    displaySet = set ? set->weak_from_this() : std::weak_ptr<DMDisplaySet>();
}
