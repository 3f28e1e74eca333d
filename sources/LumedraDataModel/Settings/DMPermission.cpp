#include "LumedraDataModel/Settings/DMPermission.h"

#include "LumedraInfrastructure/Settings/RegistryKey.h"

namespace {

std::unique_ptr<DMPermission> permission;

} // namespace

DMPermission::DMPermission()
    : administrator(GetRegistryStore(platform::RegistryRoot::LocalMachine).CheckWritable() == platform::ERROR_SUCCESS) {
}

const DMPermission& GetPermission() {
    if (!permission)
        permission = std::make_unique<DMPermission>();
    return *permission;
}

void DestroyPermission() {
    permission.reset();
}
