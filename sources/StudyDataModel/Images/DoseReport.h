#pragma once

#include <string_view>

// Of how much radiation the patient got. Nearly every CT has one, which nobody reads the images for.
bool IsDoseReport(std::string_view storageClass);
