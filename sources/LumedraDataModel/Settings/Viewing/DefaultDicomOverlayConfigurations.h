#pragma once

#include "LumedraDataModel/Settings/Viewing/DMDicomOverlayConfigurationsSetting.h"

// Adds the built-in configurations "Patient Data Left", "Patient Data Right", "CT" and "MR", read-only, in this order.
void CreateDefaultDicomOverlayConfigurations(DMDicomOverlayConfigurationsSetting::Configurations& configurations);
