#pragma once

#include "archive/Archive.h"

namespace archive {

// Carries out an order: one line of words, as the settings file, the command line and the control socket take them. A
// word with blanks stands in double quotes. Answers what there is to tell; throws std::exception when it is refused.
std::string CarryOutOrder(Archive& archive, const std::string& line);

extern const char* const ordersHelp;

} // namespace archive
