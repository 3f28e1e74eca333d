#include "LumedraDataModel/Settings/DamagedSettings.h"

#include "LumedraInfrastructure/Errors/Log.h"
#include "LumedraInfrastructure/Settings/DMRegistry.h"
#include "Platform/Dialogs/MessageBox.h"

DamagedSettings::DamagedSettings() {
    for (const auto root : {platform::RegistryRoot::CurrentUser, platform::RegistryRoot::LocalMachine})
        if (const auto damage = GetRegistryStore(root).GetDamage(); !damage.empty())
            damagedFiles += damage + "\n\n";
}

bool DamagedSettings::Load(const std::string& key, const std::function<bool()>& load) {
    bool isDamaged = false;
    try {
        if (load())
            return true;
    } catch (const DMException& exception) {
        LogException(LogLevel::Error, exception);
        isDamaged = true;
    }
    // Most lists may also be empty because the user has deleted everything.
    for (const bool perUser : {true, false}) {
        DMRegistry registry(key, {}, perUser);
        if (isDamaged ? perUser : registry.HasSubKeys()) {
            const auto keptKey = registry.SetAside();
            keptKeys.push_back(keptKey.empty() ? key : keptKey);
        }
    }
    return false;
}

void DamagedSettings::TellUser() const {
    if (!IsAny())
        return;
    std::string text = damagedFiles;
    if (keptKeys.empty())
        text += "The built-in settings have taken their place.";
    else
        text +=
            "Some settings are empty or cannot be read. The built-in ones have taken their place. What was stored is "
            "kept under these names:\n\n";
    for (const auto& key : keptKeys)
        text += "\t'" + key + "'\n";
    platform::ShowMessageBox(text);
}
