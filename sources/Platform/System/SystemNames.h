#pragma once

#include <string>

namespace platform {

std::string GetUserName();     // the login name
std::string GetComputerName(); // the host name of this computer

} // namespace platform
