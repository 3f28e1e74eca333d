#pragma once

#include "StudyDataModel/Hanging/DMHangingProtocolMonitor.h"

#include <cstdint>
#include <vector>

// How the images of a study are laid out over the monitors, and for which studies this is meant. A monitor that does
// not exist throws.
class DMHangingProtocol : public DMNamedObject {
public:
    using Monitors = std::vector<DMHangingProtocolMonitor>;

    // An empty name becomes "UnNamedHangingProtocol".
    explicit DMHangingProtocol(std::string name = {}) : DMHangingProtocol({}, std::move(name)) {}
    DMHangingProtocol(Monitors monitors, std::string name);

    const Monitors& GetMonitors() const { return mMonitorVector; }
    Monitors& GetMonitors() { return mMonitorVector; }
    std::size_t GetNumberOfMonitors() const { return mMonitorVector.size(); }
    std::size_t GetNumberOfEnabledMonitors() const;
    // For all studies, and for the same images on all monitors, so that it can do with any number of them.
    bool IsGrid() const;
    DMHangingProtocolMonitor& GetMonitor(std::size_t index);
    const DMHangingProtocolMonitor& GetMonitor(std::size_t index) const;
    void AddMonitor(const DMHangingProtocolMonitor& monitor) { mMonitorVector.push_back(monitor); }
    void RemoveMonitor(std::size_t index);

    // Of any viewport, also on monitors that are not enabled.
    bool HasViewPortWithoutDisplayCriteria() const;
    bool UsesPriorStudy() const;

    DMCriteriumCollection mMatchingCriteria;
    bool mbEnabled = true;
    bool mbShowReportViewer = true;
    std::int32_t mReportViewerMonitorNumber = 0;

private:
    Monitors mMonitorVector;
};
