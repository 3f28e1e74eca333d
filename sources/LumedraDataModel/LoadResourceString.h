#pragma once

#include <string>

// The text with this number. Where there is none, a blank keeps its place.
std::string LoadResourceString(unsigned stringId);
