#pragma once

#include <string>
#include <vector>

// What there was to tell when the program ended, and nobody to read it: the user reads it when he starts it again.
void KeepMissedMessages(const std::vector<std::string>& messages);
void ShowMissedMessages(); // until he has read them
