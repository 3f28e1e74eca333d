#pragma once

#include <optional>
#include <string>
#include <string_view>

class DcmItem;

// Text between UTF-8, in which the program holds it, and the character sets of data sets, named as in Specific
// Character Set (0008,0005).

// Never fails: bytes that do not fit the declared set are read as UTF-8 if they are valid as such, else as Latin-1.
std::string ToUtf8(std::string_view bytes, const std::string& characterSet);

// None when the set cannot hold the text.
std::optional<std::string> FromUtf8(std::string_view text, const std::string& characterSet);

// What the item declares, or the nearest item or data set around it; empty for the default repertoire.
std::string GetCharacterSet(DcmItem& item);

// Rewrites all texts of the item, those in its sequences too, and declares the new set.
void ConvertCharacterSet(DcmItem& item, const std::string& characterSet);
