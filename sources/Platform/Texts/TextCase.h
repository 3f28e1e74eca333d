#pragma once

#include <string>
#include <string_view>

namespace platform {

// UTF-8 text with its letters changed, in every alphabet that has cases.
std::string ToUpper(std::string_view text);
std::string ToLower(std::string_view text);

} // namespace platform
