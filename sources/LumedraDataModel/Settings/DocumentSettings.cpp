#include "LumedraDataModel/Settings/DocumentSettings.h"

#include "LumedraDataModel/BuiltInProtocols/CreateDefaultHangingProtocols.h"
#include "LumedraDataModel/Monitors/FitHangingProtocols.h"
#include "LumedraDataModel/Settings/DMPermission.h"
#include "LumedraDataModel/Settings/DamagedSettings.h"
#include "LumedraDataModel/Settings/HangingProtocols/DMHangingProtocolManagerSetting.h"
#include "LumedraDataModel/Settings/HangingProtocols/DMMonitorManagerSetting.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMQualityControlSetting.h"
#include "LumedraDataModel/Settings/Viewing/DMNavigationConfigurationSetting.h"
#include "LumedraDataModel/Settings/Viewing/DMPictorialIndexConfigurationSetting.h"
#include "LumedraDataModel/Settings/Viewing/DMWindowLevelManagerSetting.h"
#include "LumedraDataModel/Settings/Viewing/DefaultWindowLevels.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "LumedraInfrastructure/Settings/DMRegistry.h"
#include "LumedraInfrastructure/Settings/SingleSettings.h"
#include "Platform/Dialogs/MessageBox.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateFileReader.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateListReader.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateManager.h"

namespace {

void LoadLogLevel() {
    SetLogThreshold(static_cast<LogLevel>(ReadNumber(Setting::LogLevel)));
}

// Does them all, whatever fails, and then throws the first failure.
void DoAll(std::initializer_list<std::function<void()>> steps) {
    std::exception_ptr failure;
    for (const auto& step : steps) {
        try {
            step();
        } catch (const DMException& exception) {
            LogException(LogLevel::Error, exception);
            if (!failure)
                failure = std::current_exception();
        }
    }
    if (failure)
        std::rethrow_exception(failure);
}

void LoadOrthoTemplateList() {
    std::string file = GetTemplateDirectory();
    if (file.empty())
        return;
    if (!file.ends_with('\\'))
        file += '\\';
    DMOrthoTemplateListReader reader(file + "Template.ini", DMOrthoTemplateManager::GetInstance());
    reader.Read();
    if (!reader.GetErrorText().empty())
        platform::ShowMessageBox(reader.GetErrorText());
}

} // namespace

// Later lists refer to earlier ones.
void DocumentSettings::Load() {
    const platform::DelayedMessageBoxes untilAllIsThere;
    DamagedSettings damage;
    if (!damage.Load("Printing", [this] { return printers.LoadPrinters(); }))
        printers.CreateDefaultPrinters(damage.IsAny());
    if (!damage.Load("WindowLevelManager", [this] { return DMWindowLevelManagerSetting(windowLevelManager).Load(); }))
        CreateDefaultWindowLevels(windowLevelManager);
    if (!damage.Load("ArchiveLocations", [this] { return archiveLocations.LoadArchiveLocations(); }))
        archiveLocations.CreateDefaultArchiveLocation(damage.IsAny());
    if (!damage.Load("SearchFilters", [this] { return searchFilters.LoadSearchFilters(); }))
        searchFilters.CreateDefaultSearchFilters();
    if (!damage.Load("PACSProfileFolders", [this] { return profileFolders.LoadPACSProfileFolders(); }))
        profileFolders.CreateDefaultPACSProfileFolders();
    if (!damage.Load("PACSProfiles", [this] { return profileFolders.LoadPACSProfiles(); }))
        profileFolders.CreateDefaultPACSProfiles();
    if (!damage.Load("DicomOverlayConfigurations",
                     [this] { return overlayConfigurations.LoadDicomOverlayConfigurations(); }))
        overlayConfigurations.CreateDefaultDicomOverlayConfigurations();
    DMPictorialIndexConfigurationSetting(pictorialIndex).Load();
    DMNavigationConfigurationSetting(navigation).Load();
    LoadLogLevel();
    dicomNetwork.StartDicomNetwork();
    dicomNetwork.LoadMwlServerLocation();
    archiveLocations.EnsureSingleMasterArchiveLocation();
    profileFolders.LoadSelectedPACSProfile();
    hasDefaultVirtualMonitors = !DMMonitorManagerSetting(monitorManager).Load();
    LoadHangingProtocols(damage);
    DMQualityControlSetting(GetQualityControlConfiguration()).Load();
    LoadOrthoTemplateList();
    damage.TellUser();
}

void DocumentSettings::LoadHangingProtocols(DamagedSettings& damage) {
    DMHangingProtocolManagerSetting setting(hangingProtocolManager, overlayConfigurations, windowLevelManager);
    const auto load = [&] {
        if (!DMRegistry(setting.registryKey, {}, true).KeyExists())
            return false;
        setting.Load();
        RemoveUnnamedHangingProtocols(hangingProtocolManager);
        if (hangingProtocolManager.GetCount() == 0) // nothing could be viewed
            throw DMException(DMBasicErrorCode::OBJECT_INVALID, "There are no stored hanging protocols.\n");
        return true;
    };
    if (!damage.Load(DMHangingProtocolManagerSetting::registryKey, load)) {
        hangingProtocolManager.RemoveAllHangingProtocols();
        CreateDefaultHangingProtocols(hangingProtocolManager, overlayConfigurations, windowLevelManager,
                                      monitorManager.GetMonitorCount());
        hasBuiltInProtocols = true;
    }
    FitMonitors();
    hangingProtocolManager.SelectHangingProtocol(0);
}

void DocumentSettings::SaveHangingProtocols() {
    RequireSaved(
        DMHangingProtocolManagerSetting(hangingProtocolManager, overlayConfigurations, windowLevelManager).Save(),
        "Could not save the hanging protocols.\n");
}

void DocumentSettings::SaveWindowLevels() {
    RequireSaved(DMWindowLevelManagerSetting(windowLevelManager).Save(), "Could not save the window levels.\n");
}

void DocumentSettings::SetPictorialIndexConfiguration(const DMPictorialIndexConfiguration& configuration) {
    pictorialIndex = configuration;
    SavePictorialIndexConfiguration();
}

void DocumentSettings::SavePictorialIndexConfiguration() {
    RequireSaved(DMPictorialIndexConfigurationSetting(pictorialIndex).Save(),
                 "Could not write the settings while saving the pictorialindex configuration.\n");
}

void DocumentSettings::SetNavigationConfiguration(const DMNavigationConfiguration& configuration) {
    navigation = configuration;
    SaveNavigationConfiguration();
}

void DocumentSettings::SaveNavigationConfiguration() {
    RequireSaved(DMNavigationConfigurationSetting(navigation).Save(),
                 "Could not write the settings while saving the navigation configuration.\n");
}

void DocumentSettings::Save() {
    DoAll({
        [this] { SaveWindowLevels(); },
        [this] { overlayConfigurations.SaveDicomOverlayConfigurations(); },
        [this] {
            if (hasBuiltInProtocols) // others were saved as soon as they were edited
                SaveHangingProtocols();
        },
        [this] { profileFolders.SavePACSProfiles(); },
        [this] { profileFolders.SavePACSProfileFolders(); },
        [this] { archiveLocations.SaveArchiveLocations(); },
        [this] { searchFilters.SaveSearchFilters(); },
        [this] { printers.SavePrinters(); },
        [this] { SavePictorialIndexConfiguration(); },
        [this] { SaveNavigationConfiguration(); },
        [] {
            DMQualityControlSetting setting(GetQualityControlConfiguration());
            // For administrators to find and change; nothing here does.
            if (GetPermission().IsAdministrator() && !DMRegistry(setting.GetName(), {}, false).KeyExists())
                RequireSaved(setting.Save(), "Could not save the quality control settings.\n", false);
        },
    });
}
