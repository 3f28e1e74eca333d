#pragma once

#include <string>

namespace samples {

// A person's name, given in UTF-8, as bytes in the Specific Character Set. Throws when the set lacks a letter.
std::string EncodedName(const std::string& name, const std::string& characterSet);

} // namespace samples
