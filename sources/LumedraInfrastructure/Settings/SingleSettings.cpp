#include "LumedraInfrastructure/Settings/SingleSettings.h"

#include "LumedraInfrastructure/Settings/DMEasyPersist.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>

namespace {

using enum SettingDefinition::Owner;
using enum platform::RegistryType;

constexpr SettingDefinition definitions[] = {
    {Setting::LogLevel, User, "LogLevel", "LogLevel", Dword, "1",
     "What the log tells: 1 errors, 2 warnings, 3 what happens, 4 everything, with names of patients.", "[0-4]"},
    {Setting::ShowDisclaimer, User, "Settings", "Disclaimer", Dword, "1", "1: the disclaimer comes at each start.",
     "[01]"},
    {Setting::HideHipOrientationWarning, User, "Ortho", "DisableOrientationWarning", Dword, "0",
     "1: hip measurements start without a word on how the image has to lie.", "[01]"},
    {Setting::HidePolyethyleneOrientationWarning, User, "Ortho", "DisableAllPolyCupWearWarning", Dword, "0",
     "1: the same for the wear of polyethylene cups.", "[01]"},
    {Setting::HideMetalOrientationWarning, User, "Ortho", "DisableMetalCupWearWarning", Dword, "0",
     "1: the same for the wear of metal cups.", "[01]"},
    {Setting::ClickTogglesSelection, User, "WorklistSettings", "WLSelectionToggleBehaviour", Dword, "0",
     "1: a click in the work list adds a study to the selection, or takes it out.", "[01]"},
    {Setting::SaveOrientation, User, "SaveSpatialTransformationsToArchive", "SaveSpatialTransformationsToArchive",
     Dword, "0", "1: the archive keeps how radiographs were turned.", "[01]"},
    {Setting::ExportFolder, User, "Files", "ExportPath", String, "", "The folder that is offered for exported images.",
     ".*", false, true},
    {Setting::TemplateFolder, Machine, "Ortho", "Template Directory", String, "",
     "The folder with the templates of prostheses. Without it there are none.", ".*", false, true},
    {Setting::TemplateCipherKey, Machine, "Ortho", "Template Key", String, "43695365865c92a3",
     "The key of enciphered templates: 16 hexadecimal digits.", "[0-9a-fA-F]{16}", true},
    {Setting::TemplateCipherVector, Machine, "Ortho", "Template Vector", String, "9d5421ceef9a51b7",
     "Their initial vector, likewise.", "[0-9a-fA-F]{16}", true},
    {Setting::ShowReview, Machine, "Review", "ShowReview", String, "N",
     "Y: the program Review can be started for the studies on the screen.", "[YN]"},
    {Setting::TerareconAddress, Machine, "Terarecon Server", "Address", String, "127.0.0.1",
     "The server of the 3-D viewer Terarecon. It counts until the viewer's dialog has parameters."},
    {Setting::TerareconLogin, Machine, "Terarecon Server", "Login", String, "plover", "The name for this server."},
    {Setting::TerareconPassword, Machine, "Terarecon Server", "Password", String, "plover",
     "The password for this server.", ".*", true},
    {Setting::DiscRecorder, UserOrMachine, "Disctor", "Recorder", String, "",
     "The device that writes discs, such as /dev/sr1. Without it the first one that is found."},
};

constexpr bool IsComplete() {
    std::size_t index = 0;
    for (const auto& definition : definitions)
        if (definition.setting != static_cast<Setting>(index++))
            return false;
    return index == static_cast<std::size_t>(Setting::Count);
}
static_assert(IsComplete(), "a line for each setting, in their order");

constexpr bool HavePlacesOfTheirOwn() {
    return std::ranges::all_of(definitions, [](const SettingDefinition& one) {
        return std::ranges::count_if(definitions, [&](const SettingDefinition& other) {
                   return std::string_view(one.key) == other.key && std::string_view(one.name) == other.name;
               }) == 1;
    });
}
static_assert(HavePlacesOfTheirOwn(), "settings with the same key and name would change each other");

bool IsOfUser(platform::RegistryRoot root) {
    return root == platform::RegistryRoot::CurrentUser;
}

} // namespace

const SettingDefinition& GetDefinition(Setting setting) {
    return definitions[static_cast<std::size_t>(setting)];
}

std::span<const SettingDefinition> GetSettingDefinitions() {
    return definitions;
}

std::vector<platform::RegistryRoot> GetRoots(const SettingDefinition& definition) {
    using enum platform::RegistryRoot;
    if (definition.owner == UserOrMachine)
        return {CurrentUser, LocalMachine};
    return {definition.owner == User ? CurrentUser : LocalMachine};
}

std::string ReadText(Setting setting) {
    const SettingDefinition& definition = GetDefinition(setting);
    std::string value = definition.initial;
    for (const auto root : GetRoots(definition))
        if (DMEasyPersist::ReadString(definition.key, definition.name, value, IsOfUser(root)) && !value.empty())
            break;
    return value;
}

DWORD ReadNumber(Setting setting) {
    const SettingDefinition& definition = GetDefinition(setting);
    DWORD value = static_cast<DWORD>(std::atol(definition.initial));
    for (const auto root : GetRoots(definition))
        if (DMEasyPersist::ReadDWORD(definition.key, definition.name, value, IsOfUser(root)))
            break;
    return value;
}

bool WriteText(Setting setting, const std::string& value) {
    const SettingDefinition& definition = GetDefinition(setting);
    return DMEasyPersist::WriteString(definition.key, definition.name, value, IsOfUser(GetRoots(definition).front()));
}

bool WriteNumber(Setting setting, DWORD value) {
    const SettingDefinition& definition = GetDefinition(setting);
    return DMEasyPersist::WriteDWORD(definition.key, definition.name, value, IsOfUser(GetRoots(definition).front()));
}
