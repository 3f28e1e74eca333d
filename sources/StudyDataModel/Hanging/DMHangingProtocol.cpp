#include "StudyDataModel/Hanging/DMHangingProtocol.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

DMHangingProtocol::DMHangingProtocol(Monitors monitors, std::string name)
    : DMNamedObject(name.empty() ? platform::LoadString(text::UnnamedHangingProtocol) : std::move(name)),
      mMonitorVector(std::move(monitors)) {}

std::size_t DMHangingProtocol::GetNumberOfEnabledMonitors() const {
    return static_cast<std::size_t>(std::ranges::count(mMonitorVector, true, &DMHangingProtocolMonitor::mbEnabled));
}

bool DMHangingProtocol::IsGrid() const {
    const auto first = std::ranges::find(mMonitorVector, true, &DMHangingProtocolMonitor::mbEnabled);
    return mMatchingCriteria.GetNumberOfCriteria() == 0 && first != mMonitorVector.end() &&
           std::all_of(first, mMonitorVector.end(),
                       [&](const auto& monitor) { return !monitor.mbEnabled || monitor.AsksForSameImages(*first); });
}

const DMHangingProtocolMonitor& DMHangingProtocol::GetMonitor(std::size_t index) const {
    if (index >= mMonitorVector.size())
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "HP Monitor index too large.\n");
    return mMonitorVector[index];
}

DMHangingProtocolMonitor& DMHangingProtocol::GetMonitor(std::size_t index) {
    return const_cast<DMHangingProtocolMonitor&>(std::as_const(*this).GetMonitor(index));
}

void DMHangingProtocol::RemoveMonitor(std::size_t index) {
    GetMonitor(index); // throws when there is none
    mMonitorVector.erase(mMonitorVector.begin() + static_cast<std::ptrdiff_t>(index));
    const auto removed = static_cast<std::int32_t>(index);
    if (mReportViewerMonitorNumber == removed)
        mReportViewerMonitorNumber = 0;
    else if (mReportViewerMonitorNumber > removed)
        --mReportViewerMonitorNumber;
}

bool DMHangingProtocol::HasViewPortWithoutDisplayCriteria() const {
    return std::ranges::any_of(mMonitorVector, &DMHangingProtocolMonitor::HasViewPortWithoutDisplayCriteria);
}

bool DMHangingProtocol::UsesPriorStudy() const {
    return std::ranges::any_of(mMonitorVector, &DMHangingProtocolMonitor::UsesPriorStudy);
}
