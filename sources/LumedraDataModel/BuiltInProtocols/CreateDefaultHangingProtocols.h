#pragma once

#include "LumedraInfrastructure/Values/DMVectorManager.h"

#include <string>

class DMDicomOverlayConfiguration;
class DMHangingProtocol;
class DMHangingProtocolManager;
class DMWindowLevelManager;

inline const std::string plainGrid = "1 X 1"; // the first one for studies that no other protocol is meant for

// Adds the built-in hanging protocols; one whose name is taken is left out. Their viewports refer to the overlay
// configurations, found by name, and take copies of the window presets. The plain grids fill every usable monitor.
void CreateDefaultHangingProtocols(DMHangingProtocolManager& manager,
                                   const DMVectorManager<DMDicomOverlayConfiguration>& overlayConfigurations,
                                   const DMWindowLevelManager& presets, std::size_t usableMonitors);

// One viewport on each monitor, for studies that no protocol is meant for any more. It gets a name that is not taken.
const DMHangingProtocol& AddPlainGrid(DMHangingProtocolManager& manager, std::size_t monitors);
