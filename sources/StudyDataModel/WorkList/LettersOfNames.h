#pragma once

#include <string>

// An archive may leave out in which character set its answers are. What an image has told about a name holds when the
// name comes again in the next answers. From any thread.
void RememberCharacterSet(const std::string& misreadName, const std::string& characterSet);
std::string FindCharacterSet(const std::string& misreadName); // empty when no image has told it yet
