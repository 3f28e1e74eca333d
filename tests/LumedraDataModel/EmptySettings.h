#pragma once

#include "LumedraDataModel/Settings/DMPermission.h"
#include "LumedraInfrastructure/Settings/RegistryKey.h"

// Every test begins, and ends, with nothing stored.
class EmptySettings {
public:
    EmptySettings() { Clear(); }
    ~EmptySettings() { Clear(); }
    EmptySettings(const EmptySettings&) = delete;
    EmptySettings& operator=(const EmptySettings&) = delete;

private:
    static void Clear() {
        DestroyPermission();
        for (const auto root : {platform::RegistryRoot::CurrentUser, platform::RegistryRoot::LocalMachine})
            GetRegistryStore(root).DeleteTree("Software");
    }
};
