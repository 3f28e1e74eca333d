#pragma once

#include "LumedraDataModel/DMArchiveLocationList.h"
#include "LumedraDataModel/DMDicomNetworkConfiguration.h"
#include "LumedraDataModel/DMDicomOverlayConfigurationList.h"
#include "LumedraDataModel/DMPACSProfileFolderList.h"
#include "LumedraDataModel/DMPrinterList.h"
#include "LumedraDataModel/DMSearchFilterList.h"
#include "LumedraDataModel/Monitors/DMMonitorManager.h"
#include "LumedraDataModel/Settings/DMPACSProfileManager.h"
#include "StudyDataModel/DMHangingProtocolManager.h"
#include "StudyDataModel/DMNavigationConfiguration.h"
#include "StudyDataModel/DMPictorialIndexConfiguration.h"
#include "StudyDataModel/DMWindowLevelManager.h"

#include <string>
#include <vector>

class DamagedSettings;

// The part of the document that holds what the user has configured. Loaded when the program starts; most of it is saved
// as soon as it changes, the rest at the end. What saves throws when it cannot.
class DocumentSettings {
public:
    void Load();
    void Save(); // as much as possible, and then throws the first failure
    void SaveHangingProtocols();
    void SaveWindowLevels();
    void SavePictorialIndexConfiguration();
    void SaveNavigationConfiguration();

    // Hanging protocols always have a monitor for each virtual one.
    void AddOrUpdateVirtualMonitor(const DMVirtualMonitor* existing, const DMVirtualMonitor& edited);
    bool MayDeleteVirtualMonitor(const std::string& name) const;
    void DeleteVirtualMonitor(const std::string& name);
    void SaveVirtualMonitors();
    void FollowMonitors(); // when they have come or gone

    // Whatever refers to something else comes after it.
    DMMonitorManager monitorManager;
    DMPACSProfileManager profileManager;
    DMSearchFilterList searchFilters{profileManager};
    DMArchiveLocationList archiveLocations{profileManager};
    DMPACSProfileFolderList profileFolders{profileManager, archiveLocations, searchFilters};
    DMDicomNetworkConfiguration dicomNetwork;
    DMPrinterList printers;
    DMHangingProtocolManager hangingProtocolManager;
    DMWindowLevelManager windowLevelManager{hangingProtocolManager};
    DMDicomOverlayConfigurationList overlayConfigurations{hangingProtocolManager};
    DMPictorialIndexConfiguration pictorialIndex;
    DMNavigationConfiguration navigation;

private:
    void LoadHangingProtocols(DamagedSettings& damage);
    void FitMonitors();

    bool hasDefaultVirtualMonitors = false; // which nobody has changed, and which are not saved
    bool hasBuiltInProtocols = false; // which are saved at the end
};
