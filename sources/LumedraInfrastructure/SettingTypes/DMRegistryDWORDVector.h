#pragma once

#include "LumedraInfrastructure/Settings/DMRegistry.h"
#include "Platform/System/Types.h"

#include <vector>

// Stores a list of numbers: "Number Of <name>" holds their count, and each lies as "Tag" in a sub-key named by its
// index.
class DMRegistryDWORDVector : public DMRegistry {
public:
    // The values must outlive the persister.
    DMRegistryDWORDVector(std::string subKey, std::string valueName, std::vector<DWORD>& values, bool perUser)
        : DMRegistry(std::move(subKey), std::move(valueName), perUser), values(values) {}

    bool Write() override; // true when all were written
    bool Read() override;  // appends to the values; ends with false at the first that is missing

private:
    std::string GetElementKey(std::size_t index) const { return GetSubKey() + '\\' + std::to_string(index); }

    std::vector<DWORD>& values;
};
