#pragma once

#include <optional>
#include <string>
#include <string_view>

// Text between UTF-8, in which the program holds it, and the character sets of DICOM. A set is named as in Specific
// Character Set (0008,0005); several names, parted by backslashes, are sets between which the text switches.

// Never fails: what does not fit the named set is taken for UTF-8 when it is valid as such, else for Latin-1.
std::string DecodeText(std::string_view bytes, std::string_view characterSet);

// None when the set cannot hold the text, or is one that nothing is written in.
std::optional<std::string> EncodeText(std::string_view utf8, std::string_view characterSet);
