#pragma once

#include <filesystem>

// Burns a disc with what the folder holds. On a machine without a recorder the user chooses a folder, which gets the
// disc as an image. False, with a message, when there is no whole disc.
bool WriteDisc(const std::filesystem::path& folder);

// The file that the last disc has become; empty when it was burned.
std::filesystem::path GetWrittenImage();

// Has WriteDisc end soon, from another thread; the disc is lost then.
void StopWritingDisc();
