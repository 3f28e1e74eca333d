#include "samples/CharacterSet.h"

#include <array>
#include <iconv.h>
#include <memory>
#include <stdexcept>
#include <string_view>

namespace samples {

namespace {

struct Encoding {
    const char* characterSet;
    const char* iconvName;
    const char* prefix; // what designates the set at the start of each component that leaves ASCII
};

constexpr std::array encodings{
    Encoding{"ISO_IR 100", "ISO-8859-1", ""},
    Encoding{"ISO_IR 144", "ISO-8859-5", ""},
    Encoding{"ISO_IR 126", "ISO-8859-7", ""},
    Encoding{"ISO_IR 127", "ISO-8859-6", ""},
    Encoding{"ISO_IR 192", "UTF-8", ""},
    Encoding{"GB18030", "GB18030", ""},
    // These two mix ASCII with another set by escape sequences; iconv writes the Japanese ones itself.
    Encoding{"\\ISO 2022 IR 87", "ISO-2022-JP", ""},
    Encoding{"\\ISO 2022 IR 149", "EUC-KR", "\x1b$)C"},
};

const Encoding& FindEncoding(const std::string& characterSet) {
    for (const auto& encoding : encodings)
        if (encoding.characterSet == characterSet)
            return encoding;
    throw std::invalid_argument("No encoding for the character set " + characterSet);
}

std::string Convert(std::string_view text, const Encoding& encoding) {
    const std::unique_ptr<void, int (*)(iconv_t)> converter(iconv_open(encoding.iconvName, "UTF-8"), iconv_close);
    std::string result(text.size() * 4 + 16, '\0');
    char* source = const_cast<char*>(text.data()); // iconv's interface; it writes nothing there
    std::size_t sourceLeft = text.size();
    char* target = result.data();
    std::size_t targetLeft = result.size();
    if (iconv(converter.get(), &source, &sourceLeft, &target, &targetLeft) == static_cast<std::size_t>(-1) ||
        iconv(converter.get(), nullptr, nullptr, &target, &targetLeft) == static_cast<std::size_t>(-1))
        throw std::invalid_argument("The character set " + std::string(encoding.characterSet) + " lacks a letter");
    result.resize(result.size() - targetLeft);
    const bool ascii = result == text;
    return ascii ? result : encoding.prefix + result;
}

} // namespace

std::string EncodedName(const std::string& name, const std::string& characterSet) {
    const Encoding& encoding = FindEncoding(characterSet);
    std::string result;
    std::size_t start = 0;
    // Each component starts and ends in ASCII, whatever it holds.
    while (start <= name.size()) {
        const std::size_t end = std::min(name.find_first_of("^=", start), name.size());
        result += Convert(std::string_view(name).substr(start, end - start), encoding);
        if (end < name.size())
            result += name[end];
        start = end + 1;
    }
    return result;
}

} // namespace samples
