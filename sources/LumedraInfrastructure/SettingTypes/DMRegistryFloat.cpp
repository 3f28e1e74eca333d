#include "LumedraInfrastructure/SettingTypes/DMRegistryFloat.h"

bool DMRegistryFloat::Write() {
    return WriteValue(setting.GetText());
}

bool DMRegistryFloat::Read() {
    std::string text;
    if (!ReadValue(text))
        return false;
    setting.SetText(text);
    return true;
}
