#pragma once

#include <optional>
#include <string>

// A monitor as hanging protocols know it, and which monitor of this workstation shows it.
struct DMVirtualMonitor {
    std::string name;
    int physicalMonitorNumber = 0; // in DMMonitorManager
    // The one that is meant, but not there at the moment: the first monitor stands in for it.
    std::optional<int> absentMonitorNumber;

    bool operator==(const DMVirtualMonitor&) const = default;
};

// For those that no user has named.
inline std::string GetDefaultVirtualMonitorName(int number) {
    return "Virtual Monitor " + std::to_string(number);
}
