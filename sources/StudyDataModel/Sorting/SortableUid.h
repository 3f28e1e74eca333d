#pragma once

#include <string>
#include <string_view>

// Devices count up the parts of their UIDs. As texts, these have the same order: that of "1.2.9" precedes "1.2.10".
std::string GetSortableUid(std::string_view uid);
