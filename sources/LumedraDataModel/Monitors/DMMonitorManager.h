#pragma once

#include "LumedraDataModel/Monitors/DMVirtualMonitor.h"
#include "Platform/Windows/Monitors.h"

#include <string_view>
#include <vector>

// The monitors of this workstation, numbered in a fixed order, and the virtual monitors that stand for them in hanging
// protocols: monitor k of every protocol is shown where virtual monitor k says. What does not exist throws.
class DMMonitorManager {
public:
    DMMonitorManager();  // the monitors stay those of this moment
    void FindMonitors(); // anew; virtual monitors whose monitor has come back are shown there again

    const std::vector<platform::Monitor>& GetMonitors() const { return monitors; }
    std::size_t GetMonitorCount() const { return monitors.size(); }
    const platform::Monitor& GetMonitor(std::size_t index) const;
    std::size_t GetMonitorIndex(const RECT& rect) const; // the primary monitor's when it lies on none
    static RECT GetPrimaryWorkArea();                    // empty when there is no monitor
    static void ShowMonitorInformation();

    // Names are unique and compared exactly.
    const std::vector<DMVirtualMonitor>& GetVirtualMonitors() const { return virtualMonitors; }
    const DMVirtualMonitor& GetVirtualMonitor(std::size_t index) const;
    int IndexOfVirtualMonitor(std::string_view name) const;                  // -1 when there is none
    const DMVirtualMonitor* FindVirtualMonitor(std::string_view name) const; // null when there is none
    void AddVirtualMonitor(const DMVirtualMonitor& monitor);                 // does nothing when the name is taken
    void RemoveVirtualMonitor(std::string_view name);                        // does nothing when there is none
    bool ReplaceVirtualMonitor(std::string_view name, const DMVirtualMonitor& replacement); // false when there is none
    void PlaceVirtualMonitors(); // where they are meant to be, as far as it is there
    // One for each monitor from left to right, however they are plugged in, and for those that are not there as far as
    // hanging protocols have so many. There are no others then.
    void CreateDefaultVirtualMonitors(std::size_t monitorsOfProtocols);
    std::vector<std::string> DescribeVirtualMonitors() const;

private:
    std::optional<int> FindPlace(const DMVirtualMonitor& monitor) const;

    std::vector<platform::Monitor> monitors;
    std::vector<DMVirtualMonitor> virtualMonitors;
};
