#pragma once

#include "Platform/Settings/RegistryStore.h"
#include "Platform/System/Types.h"

#include <span>
#include <string>
#include <vector>

// Settings that stand alone, each a line of one table with its default and what it does. Most have no dialog: the
// program lumedra-settings shows the table to those who set up a department.
enum class Setting {
    LogLevel,
    ShowDisclaimer,
    HideHipOrientationWarning,
    HidePolyethyleneOrientationWarning,
    HideMetalOrientationWarning,
    ClickTogglesSelection,
    SaveOrientation,
    ExportFolder,
    TemplateFolder,
    TemplateCipherKey,
    TemplateCipherVector,
    ShowReview,
    TerareconAddress,
    TerareconLogin,
    TerareconPassword,
    DiscRecorder,
    Count
};

struct SettingDefinition {
    enum class Owner { User, Machine, UserOrMachine }; // what the user has stored comes first

    Setting setting;
    Owner owner;
    const char* key; // below DMRegistry::defaultBasePath
    const char* name;
    platform::RegistryType type; // String or Dword
    const char* initial;         // its value while none is stored
    const char* purpose;
    const char* allowed = ".*"; // values, as a regular expression
    bool isSecret = false;
    bool isFolder = false;
};

const SettingDefinition& GetDefinition(Setting setting);
std::span<const SettingDefinition> GetSettingDefinitions();
std::vector<platform::RegistryRoot> GetRoots(const SettingDefinition& definition); // the one that counts first first

std::string ReadText(Setting setting);
DWORD ReadNumber(Setting setting);
// False when it could not be stored.
bool WriteText(Setting setting, const std::string& value);
bool WriteNumber(Setting setting, DWORD value);
