#pragma once

#include <filesystem>
#include <string_view>

// A regular file in the folder or below, names in any case, with all links followed. Empty when there is none, or when
// links lead away from the folder, which is given without any.
std::filesystem::path FindRegularFile(const std::filesystem::path& folder, std::string_view fileId);

// The DICOMDIR in the folder; empty when there is none.
std::filesystem::path FindDirectoryFile(const std::filesystem::path& folder);

// Whether this program is the viewer on a disc, which is started there.
bool IsViewerOnDisc();
