#include "Support/OrdinaryUser.h"

#include "Support/Sandbox.h"

namespace test {

namespace {

void AllowWriting(std::filesystem::perm_options change) {
    std::filesystem::permissions(SandboxFolder() / "system", std::filesystem::perms::owner_write, change);
}

} // namespace

OrdinaryUser::OrdinaryUser() {
    AllowWriting(std::filesystem::perm_options::remove);
}

OrdinaryUser::~OrdinaryUser() {
    AllowWriting(std::filesystem::perm_options::add);
}

} // namespace test
