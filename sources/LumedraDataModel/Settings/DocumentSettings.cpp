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

constexpr const char* printersKey = "Printing";
constexpr const char* windowLevelsKey = "WindowLevelManager";
constexpr const char* locationsKey = "ArchiveLocations";
constexpr const char* filtersKey = "SearchFilters";
constexpr const char* foldersKey = "PACSProfileFolders";
constexpr const char* profilesKey = "PACSProfiles";
constexpr const char* overlaysKey = "DicomOverlayConfigurations";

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

// As the viewer that a disc brings along, which may be open beside the workstation.
bool ShowsOnlyItsDisc(const DMArchiveLocationList& locations) {
    return std::ranges::all_of(locations, [](const auto& location) { return location->GetUseWorkingDirectory(); });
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
    if (!damage.Load(printersKey, [this] { return printers.LoadPrinters(); }))
        printers.CreateDefaultPrinters(damage.IsAny());
    if (!damage.Load(windowLevelsKey, [this] { return DMWindowLevelManagerSetting(windowLevelManager).Load(); }))
        CreateDefaultWindowLevels(windowLevelManager);
    if (!damage.Load(locationsKey, [this] { return archiveLocations.LoadArchiveLocations(); }))
        archiveLocations.CreateDefaultArchiveLocation(damage.IsAny());
    if (!damage.Load(filtersKey, [this] { return searchFilters.LoadSearchFilters(); }))
        searchFilters.CreateDefaultSearchFilters();
    if (!damage.Load(foldersKey, [this] { return profileFolders.LoadPACSProfileFolders(); }))
        profileFolders.CreateDefaultPACSProfileFolders();
    if (!damage.Load(profilesKey, [this] { return profileFolders.LoadPACSProfiles(); })) {
        profileFolders.CreateDefaultPACSProfiles();
        unstored.insert(profilesKey); // a search stores there which one is selected
    }
    if (archiveLocations.ReplaceBuiltInArchive())
        unstored.insert({locationsKey, profilesKey});
    if (!damage.Load(overlaysKey, [this] { return overlayConfigurations.LoadDicomOverlayConfigurations(); }))
        overlayConfigurations.CreateDefaultDicomOverlayConfigurations();
    DMPictorialIndexConfigurationSetting(pictorialIndex).Load();
    DMNavigationConfigurationSetting(navigation).Load();
    LoadLogLevel();
    if (ShowsOnlyItsDisc(archiveLocations))
        dicomNetwork.StartOnAnyPort();
    else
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

void DocumentSettings::FollowArchives() {
    if (dicomNetwork.IsOnAnyPort() && !ShowsOnlyItsDisc(archiveLocations))
        dicomNetwork.StartDicomNetwork();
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
    }
    FitMonitors();
    hangingProtocolManager.SelectHangingProtocol(0);
}

void DocumentSettings::SaveHangingProtocols() {
    DMHangingProtocolManagerSetting setting(hangingProtocolManager, overlayConfigurations, windowLevelManager);
    RequireSaved(setting.Save(), "Could not save the hanging protocols.\n");
}

void DocumentSettings::SaveWindowLevels() {
    RequireSaved(DMWindowLevelManagerSetting(windowLevelManager).Save(), "Could not save the window levels.\n");
}

void DocumentSettings::SetPictorialIndexConfiguration(const DMPictorialIndexConfiguration& configuration) {
    pictorialIndex = configuration;
    SavePictorialIndexConfiguration();
}

void DocumentSettings::SavePictorialIndexConfiguration() {
    DMPictorialIndexConfigurationSetting setting(pictorialIndex);
    RequireSaved(setting.Save(), "Could not write the settings while saving the pictorialindex configuration.\n");
}

void DocumentSettings::SetNavigationConfiguration(const DMNavigationConfiguration& configuration) {
    navigation = configuration;
    SaveNavigationConfiguration();
}

void DocumentSettings::SaveNavigationConfiguration() {
    DMNavigationConfigurationSetting setting(navigation);
    RequireSaved(setting.Save(), "Could not write the settings while saving the navigation configuration.\n");
}

// After a failure nobody knows: whoever saves several lists stops at the first one that fails.
bool DocumentSettings::IsStored(const std::string& key) const {
    return !HasSavingFailed() && !unstored.contains(key) && DMRegistry(key, {}, true).KeyExists();
}

void DocumentSettings::Save() {
    const auto unlessStored = [this](const std::string& key, const std::function<void()>& save) {
        return [=, this] {
            if (!IsStored(key))
                save();
        };
    };
    DoAll({
        unlessStored(windowLevelsKey, [this] { SaveWindowLevels(); }),
        unlessStored(overlaysKey, [this] { overlayConfigurations.SaveDicomOverlayConfigurations(); }),
        unlessStored(DMHangingProtocolManagerSetting::registryKey, [this] { SaveHangingProtocols(); }),
        unlessStored(profilesKey, [this] { profileFolders.SavePACSProfiles(); }),
        unlessStored(foldersKey, [this] { profileFolders.SavePACSProfileFolders(); }),
        unlessStored(locationsKey, [this] { archiveLocations.SaveArchiveLocations(); }),
        unlessStored(filtersKey, [this] { searchFilters.SaveSearchFilters(); }),
        unlessStored(printersKey, [this] { printers.SavePrinters(); }),
        unlessStored(DMPictorialIndexConfigurationSetting(pictorialIndex).GetName(),
                     [this] { SavePictorialIndexConfiguration(); }),
        unlessStored(DMNavigationConfigurationSetting(navigation).GetName(), [this] { SaveNavigationConfiguration(); }),
        [] {
            DMQualityControlSetting setting(GetQualityControlConfiguration());
            // For administrators to find and change; nothing here does.
            if (GetPermission().IsAdministrator() && !DMRegistry(setting.GetName(), {}, false).KeyExists())
                RequireSaved(setting.Save(), "Could not save the quality control settings.\n", false);
        },
    });
}
