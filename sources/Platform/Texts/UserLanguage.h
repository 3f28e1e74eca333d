#pragma once

#include <string>

namespace platform {

// The English name of the user's language, such as "Spanish".
std::string GetUserLanguageName();

} // namespace platform
