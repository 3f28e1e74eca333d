#include "LumedraInfrastructure/SettingTypes/DMRegistryBoolean.h"

bool DMRegistryBoolean::Write() {
    return WriteValue(static_cast<DWORD>(setting.GetValue()));
}

bool DMRegistryBoolean::Read() {
    DWORD stored{};
    if (!ReadValue(stored))
        return false;
    setting.SetValue(stored != 0);
    return true;
}
