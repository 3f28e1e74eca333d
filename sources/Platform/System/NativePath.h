#pragma once

#include <filesystem>
#include <string>
#include <string_view>

// Settings, discs and other programs write paths with a drive letter and backslashes, and names in any case. Each drive
// is a folder: C: the program's own data, D: /media/cdrom, Z: the whole system, any other letter the folder of that
// name in /media. The settings can say otherwise: key "...\Drives", for the user or the machine, a text for each
// letter.
namespace platform {

// The path as this system wants it. "/" is taken as well as "\", so a native path stays as it is; so do relative ones.
std::filesystem::path NativePath(std::string_view path);

// The way back, for what the user has chosen and settings keep: "/media/cdrom/DICOM" is "D:\DICOM".
std::string DrivePath(const std::filesystem::path& path);

} // namespace platform
