#pragma once

#include <cstdint>

// Numbers as settings hold them.
using BYTE = std::uint8_t;
using DWORD = std::uint32_t;
