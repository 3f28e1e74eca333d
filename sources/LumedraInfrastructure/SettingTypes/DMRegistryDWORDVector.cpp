#include "LumedraInfrastructure/SettingTypes/DMRegistryDWORDVector.h"

#include "LumedraInfrastructure/SettingTypes/DMRegistryDWORD.h"

bool DMRegistryDWORDVector::Write() {
    auto count = static_cast<DWORD>(values.size());
    bool isComplete = DMRegistryDWORD(GetSubKey(), "Number Of " + valueName, count, perUser).Write();
    for (std::size_t index = 0; index < values.size(); ++index)
        isComplete &= DMRegistryDWORD(GetElementKey(index), "Tag", values[index], perUser).Write();
    return isComplete;
}

bool DMRegistryDWORDVector::Read() {
    DWORD count = 0;
    if (!DMRegistryDWORD(GetSubKey(), "Number Of " + valueName, count, perUser).Read())
        return false;
    for (DWORD index = 0; index < count; ++index) {
        DWORD value = 0;
        if (!DMRegistryDWORD(GetElementKey(index), "Tag", value, perUser).Read())
            return false;
        values.push_back(value);
    }
    return true;
}
