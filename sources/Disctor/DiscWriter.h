#pragma once

#include <string>

class DiscSession;

// On a machine without a recorder the user chooses a folder, which gets the disc as an image. False when there is no
// whole disc.
bool WriteDisc(const DiscSession& session);

// "The CD of Doe, John (4711) has been written.", with its file if it is an image, or lines with the reason why it
// could not be. Each disc is told once.
std::string DescribeLastDisc();

// Has WriteDisc end soon, from another thread; the disc is lost then.
void StopWritingDisc();
