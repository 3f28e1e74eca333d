#pragma once

#include <filesystem>
#include <string>
#include <sys/un.h>

namespace archive {

// Orders go to a running archive through the socket "control" in its folder: one line there, and back "ok" or "no" on a
// line of its own, then what there is to tell.
std::string GiveOrder(const std::filesystem::path& folder, const std::string& order); // throws when it is refused

// For both sides.
std::filesystem::path ControlPath(const std::filesystem::path& folder);
sockaddr_un ControlAddress(const std::filesystem::path& path);
bool WriteText(int socket, const std::string& text);
std::string ReadText(int socket, bool onlyLine);

} // namespace archive
