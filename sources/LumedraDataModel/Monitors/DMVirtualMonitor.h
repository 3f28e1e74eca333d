#pragma once

#include <optional>
#include <string>
#include <tuple>

// A monitor as hanging protocols know it, and which monitor of this workstation shows it.
struct DMVirtualMonitor {
    std::string name;
    int physicalMonitorNumber = 0; // in DMMonitorManager
    // The one that is meant, but not there at the moment: the first monitor stands in for it.
    std::optional<int> absentMonitorNumber;
    std::string monitorName; // of the one that is meant: its number changes when others are switched off

    bool operator==(const DMVirtualMonitor& other) const {
        return std::tie(name, physicalMonitorNumber, absentMonitorNumber) ==
               std::tie(other.name, other.physicalMonitorNumber, other.absentMonitorNumber);
    }
};

// For those that no user has named.
inline std::string GetDefaultVirtualMonitorName(int number) {
    return "Virtual Monitor " + std::to_string(number);
}
