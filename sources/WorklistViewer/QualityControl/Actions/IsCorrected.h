#pragma once

#include <cstdint>
#include <string>

// Whether somebody has given the archive another value than the known one. Nothing told is no correction.
bool IsCorrected(std::uint32_t tag, const std::string& known, const std::string& present);
