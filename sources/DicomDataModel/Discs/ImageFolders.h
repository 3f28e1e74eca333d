#pragma once

#include <filesystem>
#include <string_view>
#include <vector>

class DicomDirectory;

// A regular file in the folder or below, names in any case, with all links followed. Empty when there is none, or when
// links lead away from the folder, which is given without any.
std::filesystem::path FindRegularFile(const std::filesystem::path& folder, std::string_view fileId);

// The DICOMDIR in the folder; empty when there is none.
std::filesystem::path FindDirectoryFile(const std::filesystem::path& folder);

// Whether this program is the viewer on a disc, which is started there.
bool IsViewerOnDisc();

// Patients and practices copy several discs to one stick, each into a folder or all into the same, and sometimes the
// images alone. These are the folders with images that the directory of the shown disc does not list, and with other
// discs that have such images. Without a shown disc nothing is listed.
std::vector<std::filesystem::path> FindImageFolders(const std::filesystem::path& medium,
                                                    const std::filesystem::path& shownDisc = {},
                                                    const DicomDirectory* shown = nullptr);
