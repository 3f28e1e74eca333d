#pragma once

#include "LumedraDataModel/Monitors/DMMonitorManager.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "LumedraDataModel/Settings/Archives/DMDicomNetworkConfiguration.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileFolderList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraDataModel/Settings/Archives/DMSearchFilterList.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMPrinterList.h"
#include "LumedraDataModel/Settings/Viewing/DMDicomOverlayConfigurationList.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"
#include "StudyDataModel/Looks/DMNavigationConfiguration.h"
#include "StudyDataModel/Looks/DMPictorialIndexConfiguration.h"
#include "StudyDataModel/Looks/DMWindowLevelManager.h"

#include <set>
#include <string>
#include <vector>

class DamagedSettings;

// The part of the document that holds what the user has configured. Loaded when the program starts, and saved as soon
// as it changes. What saves throws when it cannot.
class DocumentSettings {
public:
    void Load();
    void Save(); // what is not stored yet: as much as possible, and then throws the first failure
    // With the window levels and overlay configurations, to which they refer. To be called whenever one was edited.
    void SaveHangingProtocols();
    void SetPictorialIndexConfiguration(const DMPictorialIndexConfiguration& configuration); // and saves it
    void SetNavigationConfiguration(const DMNavigationConfiguration& configuration);         // and saves it

    // Hanging protocols always have a monitor for each virtual one. These save the change, or tell the user why it
    // cannot be made. Without an existing monitor a new one is added.
    void AddOrUpdateVirtualMonitor(const DMVirtualMonitor* existing, const DMVirtualMonitor& edited);
    bool MayDeleteVirtualMonitor(const std::string& name) const;
    void DeleteVirtualMonitor(const std::string& name);
    void FollowMonitors();      // when they have come or gone
    void FollowArchives();      // when they were edited: one that is new may send images
    void SaveVirtualMonitors(); // after the user has mapped them to other monitors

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
    void SaveWindowLevels();
    void SavePictorialIndexConfiguration();
    void SaveNavigationConfiguration();
    void LoadHangingProtocols(DamagedSettings& damage);
    void FitMonitors();
    bool IsStored(const std::string& key) const;

    bool hasDefaultVirtualMonitors = false; // which nobody has changed, and which are not saved
    std::set<std::string> unstored;         // keys of lists that the start has changed, and that are saved at the end
};
