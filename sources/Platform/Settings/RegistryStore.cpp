#include "Platform/Settings/RegistryStore.h"

#include "Platform/Settings/FileRegistryStore.h"

#include <QStandardPaths>

#include <cstdlib>

namespace platform {

namespace {

std::filesystem::path UserFile() {
    const auto folder = QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation).toStdString();
    return std::filesystem::path(folder) / "lumedra" / "user-settings.db";
}

std::filesystem::path MachineFile() {
    const char* folder = std::getenv("LUMEDRA_SYSTEM_FOLDER");
    return std::filesystem::path(folder && *folder ? folder : "/etc/lumedra") / "machine-settings.db";
}

} // namespace

RegistryStore& RegistryStore::Of(RegistryRoot root) {
    // Never destroyed: settings are still read and written while static objects are.
    using Readers = RegistryDatabase::Readers;
    if (root == RegistryRoot::CurrentUser) {
        static auto* const user = new FileRegistryStore(UserFile(), Readers::Owner);
        return *user;
    }
    static auto* const machine = new FileRegistryStore(MachineFile(), Readers::Everybody);
    return *machine;
}

} // namespace platform
