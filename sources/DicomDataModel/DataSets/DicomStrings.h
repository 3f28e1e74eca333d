#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// DICOM pads values with blanks to an even length: those at the end do not count. Other white space does.
std::string_view WithoutTrailingSpaces(std::string_view text);

// Every piece between separators, empty ones too: "a,,b" has three, "" has one.
std::vector<std::string> SplitString(std::string_view text, char separator);

// The values of two backslash-separated texts, each once, without blanks around them.
std::string UniteValues(std::string_view values, std::string_view others);

// One value of a backslash-separated text, counted from 0; none when the text has fewer.
std::optional<std::string> GetValueComponent(std::string_view text, unsigned index);

// A decimal number with optional blanks around it, as DS and IS hold it; none when the text is anything else.
std::optional<double> ParseNumber(std::string_view text);

// All numbers of a backslash-separated text; none when one of them cannot be read.
std::optional<std::vector<double>> ParseNumbers(std::string_view text);
