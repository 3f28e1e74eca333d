#pragma once

#include <optional>
#include <string>
#include <string_view>

// Creates an empty file in the folder for temporary files that only this user may read, and returns its path: such
// files hold reports about patients. The name is the prefix, two random numbers and the extension. None when the folder
// refuses. The caller removes the file.
std::optional<std::string> MakeTempFileName(std::string_view prefix, std::string_view extension);
