#include "LumedraInfrastructure/SettingTypes/DMRegistryStringVector.h"

bool DMRegistryStringVector::Write() {
    return WriteValue(setting.GetValue());
}

bool DMRegistryStringVector::Read() {
    std::vector<std::string> stored{};
    if (!ReadValue(stored))
        return false;
    setting.SetValue(std::move(stored));
    return true;
}
