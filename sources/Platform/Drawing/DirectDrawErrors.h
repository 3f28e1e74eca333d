#pragma once

#include <cstdint>
#include <string>

namespace platform {

using DirectDrawResult = std::uint32_t;

constexpr DirectDrawResult DD_OK = 0;
constexpr DirectDrawResult DDERR_OUTOFVIDEOMEMORY = 0x8876017C;
constexpr DirectDrawResult DDERR_SURFACELOST = 0x887601C2;

// For the log; empty for an unknown result
std::string GetDirectDrawErrorText(DirectDrawResult result);

} // namespace platform
