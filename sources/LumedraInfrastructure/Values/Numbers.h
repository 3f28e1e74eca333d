#pragma once

#include <string>
#include <string_view>

// Numbers as settings and interfaces write them: with a full stop, whatever the language of the desktop.

std::string FormatNumber(double value, int decimals = 6);
// With the decimals that it takes to read the same value again; none for a whole number.
std::string FormatExactly(double value);

// The number at the beginning of the text, after blanks; 0 when there is none.
double LeadingNumber(std::string_view text);
int LeadingInteger(std::string_view text);
