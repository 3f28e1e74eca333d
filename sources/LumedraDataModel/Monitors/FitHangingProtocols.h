#pragma once

class DMHangingProtocolManager;
class DMMonitorManager;

// Protocols without a name are damaged: they are removed, and the user is told.
void RemoveUnnamedHangingProtocols(DMHangingProtocolManager& protocols);

// Gives every hanging protocol a monitor for each virtual monitor. New ones show nothing until the user enables them.
// When a protocol has more monitors, virtual monitors are added.
void FitHangingProtocolsToVirtualMonitors(DMHangingProtocolManager& protocols, DMMonitorManager& monitors);
