#pragma once

#include <optional>
#include <string>

namespace platform {

// The text with this number, if there is one. Constant data: usable before main and from any thread.
std::optional<std::string> FindString(unsigned id);

// The text with this number; empty when there is none.
std::string LoadString(unsigned id);

} // namespace platform
