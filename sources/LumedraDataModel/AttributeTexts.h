#pragma once

#include <string_view>

// Texts of attributes as the work list shows them.
int PriorityTextToIndex(std::string_view text); // "LOW" 0, "MED" or "MEDIUM" 1, "HIGH" 2; others 0
bool IsYesText(std::string_view text);
