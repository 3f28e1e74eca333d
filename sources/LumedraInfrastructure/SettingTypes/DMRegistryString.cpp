#include "LumedraInfrastructure/SettingTypes/DMRegistryString.h"

bool DMRegistryString::Write() {
    return WriteValue(setting.GetValue());
}

bool DMRegistryString::Read() {
    std::string stored{};
    if (!ReadValue(stored))
        return false;
    setting.SetValue(std::move(stored));
    return true;
}
