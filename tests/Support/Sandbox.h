#pragma once

#include <filesystem>

namespace test {

// Every test program, and all that it starts, has a network with nothing but loopback and an empty home with settings
// of its own, from before its static objects are made. This is the folder for its files; it is removed at the end.
const std::filesystem::path& SandboxFolder();

// False where the system refuses it: the tests then take turns in the one that is there.
bool HasOwnNetwork();

} // namespace test
