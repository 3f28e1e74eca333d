#pragma once

#include <filesystem>
#include <string>

struct DiscListing;

// Burns a disc with what the folder holds. On a machine without a recorder the user chooses a folder, which gets the
// disc as an image. False, with a message, when there is no whole disc.
bool WriteDisc(const std::filesystem::path& folder, const DiscListing& listing);

// "The CD of Doe, John (4711) has been written.", with its file if it is an image: the last one
std::string DescribeWrittenDisc();

// Has WriteDisc end soon, from another thread; the disc is lost then.
void StopWritingDisc();
