#pragma once

#include <filesystem>
#include <set>
#include <string>
#include <string_view>
#include <vector>

// A regular file in the folder or below, names in any case, with all links followed. Empty when there is none, or when
// links lead away from the folder, which is given without any.
std::filesystem::path FindRegularFile(const std::filesystem::path& folder, std::string_view fileId);

// The DICOMDIR in the folder; empty when there is none.
std::filesystem::path FindDirectoryFile(const std::filesystem::path& folder);

// Patients and practices copy several discs to one stick, each into a folder, and sometimes the images alone. These are
// the uppermost folders with a DICOMDIR or images, but for what lies at the top under one of the known names, which are
// in capitals.
std::vector<std::filesystem::path> FindImageFolders(const std::filesystem::path& medium,
                                                    const std::set<std::string>& knownNames);
