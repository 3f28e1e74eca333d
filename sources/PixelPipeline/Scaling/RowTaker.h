#pragma once

#include <cstdint>
#include <functional>

// Gets the samples of one row of a picture after the other. Several threads call it at the same time, each for rows of
// its own.
using RowTaker = std::function<void(int row, const std::uint8_t* samples)>;
