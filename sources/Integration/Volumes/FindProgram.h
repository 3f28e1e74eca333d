#pragma once

#include <optional>
#include <string>

// A program that is named in the settings. Those of other systems may lack its ".exe". None when there is no such
// program.
std::optional<std::string> FindProgram(const std::string& configured);
