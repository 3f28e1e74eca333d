#pragma once

#include "LumedraDataModel/Monitors/DMMonitorManager.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "LumedraDataModel/Settings/Archives/DMDicomNetworkConfiguration.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileFolderList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraDataModel/Settings/Archives/DMSearchFilterList.h"
#include "LumedraDataModel/Settings/HangingProtocols/DMMonitorManagerSetting.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMPrinterList.h"
#include "LumedraDataModel/Settings/SharedLists.h"
#include "LumedraDataModel/Settings/StoredValues.h"
#include "LumedraDataModel/Settings/Viewing/DMDicomOverlayConfigurationList.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"
#include "StudyDataModel/Looks/DMNavigationConfiguration.h"
#include "StudyDataModel/Looks/DMPictorialIndexConfiguration.h"
#include "StudyDataModel/Looks/DMWindowLevelManager.h"

#include <functional>
#include <map>
#include <set>
#include <string>
#include <vector>

class DamagedSettings;

// The part of the document that holds what the user has configured. Loaded when the program starts; most of it is saved
// as soon as it changes, the rest at the end. What saves throws when it cannot.
class DocumentSettings {
public:
    void Load();
    void Save(); // as much as possible, and then throws the first failure
    // With the window levels and overlay configurations, to which they refer. To be called whenever one was edited.
    void SaveHangingProtocols();
    void SetPictorialIndexConfiguration(const DMPictorialIndexConfiguration& configuration); // and saves it
    void SetNavigationConfiguration(const DMNavigationConfiguration& configuration);         // and saves it

    // Hanging protocols always have a monitor for each virtual one. These save the change, or tell the user why it
    // cannot be made. Without an existing monitor a new one is added.
    void AddOrUpdateVirtualMonitor(const DMVirtualMonitor* existing, const DMVirtualMonitor& edited);
    bool MayDeleteVirtualMonitor(const std::string& name) const;
    void DeleteVirtualMonitor(const std::string& name);
    // Whether another administrator has changed them meanwhile. Then they are taken in as he has stored them.
    bool TakeOthersVirtualMonitors();
    void FollowMonitors(); // when they have come or gone
    void FollowArchives(); // when they were edited: one that is new may send images
    // After the user has mapped virtual monitors to others. What ordinary users change lasts until the program ends.
    void SaveVirtualMonitors();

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
    void RequireStored(const std::string& key, bool isStored, const std::string& message); // else throws
    bool IsToBeStored(const DMSetting& userSetting) const;
    void SaveUnlessStored(const std::string& list, const std::function<void()>& save);

    SharedLists storedHanging{{
        {"WindowLevelManager", "NumberOf_m_vManagedObjects", "m_vManagedObjects", "Name", "mWindowLevelPreset"},
        {"DicomOverlayConfigurations", "numberOfDicomOverlayConfigurations", "", "configurationName",
         "mpDicomOverlayConfiguration"},
        {"HangingProtocolManager", "NumberOf_mHangingProtocolVector", "mHangingProtocolVector", "Name", ""},
    }};
    SeenMachineSettings seenVirtualMonitors{DMMonitorManagerSetting(monitorManager).GetName()};
    std::map<std::string, StoredValues> storedAtStart; // by the keys of lists
    bool hasDefaultVirtualMonitors = false;            // which nobody has changed, and which are not saved
    bool hasBuiltInProtocols = false;                  // which are saved at the end
    std::set<std::string> unstored;                    // keys of changes that could not be, and are tried at the end
};
