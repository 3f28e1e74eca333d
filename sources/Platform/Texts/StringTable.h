#pragma once

#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

// The text with this number, if there is one; a command's number has "prompt\ntool tip". Constant data: usable before
// main and from any thread.
std::optional<std::string> FindString(unsigned id);

// The text with this number; empty when there is none.
std::string LoadString(unsigned id);

// The text with the values in place of its marks (%s, %d, %1 and the like), in turn.
std::string FormatString(unsigned id, std::initializer_list<std::string_view> values);

} // namespace platform
