#pragma once

#include <cstdint>

namespace tag {

inline constexpr std::uint32_t DiffusionBValue = 0x00189087; // in seconds per square millimetre
inline constexpr std::uint32_t MRDiffusionSequence = 0x00189117;

} // namespace tag
