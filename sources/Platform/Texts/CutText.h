#pragma once

#include <cstddef>
#include <string_view>

namespace platform {

// The beginning of UTF-8 text in at most this many bytes, without half a character at its end.
std::string_view CutText(std::string_view text, std::size_t maximalBytes);

} // namespace platform
