#pragma once

#include <cstddef>
#include <vector>

class DMHangingProtocol;
class DMHangingProtocolManager;
class DMMonitorManager;

// Protocols without a name are damaged: they are removed, and the user is told.
void RemoveUnnamedHangingProtocols(DMHangingProtocolManager& protocols);

// The numbers of a protocol's monitors that are shown: those that are enabled and have a monitor of this workstation
// for themselves. Of several that share one, that is the first.
std::vector<std::size_t> GetShownMonitors(const DMHangingProtocol& protocol, const DMMonitorManager& monitors);

std::size_t CountMonitors(const DMHangingProtocolManager& protocols); // of the one that has most

// Gives every hanging protocol a monitor for each virtual monitor. New ones show nothing until the user enables them,
// but grids that fill all others fill them, too. When a protocol has more monitors, virtual monitors are added.
void FitHangingProtocolsToVirtualMonitors(DMHangingProtocolManager& protocols, DMMonitorManager& monitors);
