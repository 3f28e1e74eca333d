#pragma once

#include <filesystem>

namespace test {

// Gives this process, and all that it starts, a network with nothing but loopback and an empty home with settings of
// its own. Call it first in main, before any thread exists.
void EnterSandbox();

// A folder for the files of this process; removed at its end.
const std::filesystem::path& SandboxFolder();

} // namespace test
