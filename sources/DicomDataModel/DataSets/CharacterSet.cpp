#include "DicomDataModel/DataSets/CharacterSet.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <iconv.h>

namespace {

constexpr char escape = '\x1b';

std::optional<std::string> Convert(std::string_view text, const char* to, const char* from) {
    const iconv_t converter = iconv_open(to, from);
    if (converter == reinterpret_cast<iconv_t>(-1))
        return std::nullopt;
    std::string result;
    std::array<char, 256> buffer;
    char* input = const_cast<char*>(text.data()); // only read
    std::size_t left = text.size();
    bool good = true;
    while (good && left > 0) {
        char* output = buffer.data();
        std::size_t room = buffer.size();
        good = iconv(converter, &input, &left, &output, &room) != static_cast<std::size_t>(-1) || errno == E2BIG;
        result.append(buffer.data(), output);
    }
    iconv_close(converter);
    return good ? std::optional(std::move(result)) : std::nullopt;
}

// A set of characters for the bytes from 0x80 on. The lower half is ASCII.
struct UpperHalf {
    std::string_view name;     // the end of its names: "ISO_IR 100" and "ISO 2022 IR 100" are the same
    std::string_view sequence; // after an escape character, switches to the set
    const char* encoding;
};

constexpr UpperHalf upperHalves[] = {
    {"100", "-A", "ISO-8859-1"}, {"101", "-B", "ISO-8859-2"},  {"109", "-C", "ISO-8859-3"}, {"110", "-D", "ISO-8859-4"},
    {"144", "-L", "ISO-8859-5"}, {"127", "-G", "ISO-8859-6"},  {"126", "-F", "ISO-8859-7"}, {"138", "-H", "ISO-8859-8"},
    {"148", "-M", "ISO-8859-9"}, {"203", "-b", "ISO-8859-15"}, {"166", "-T", "TIS-620"},    {"13", ")I", "SHIFT_JIS"},
    {"149", "$)C", "EUC-KR"},    {"58", "$)A", "EUC-CN"},
};

constexpr const UpperHalf& latin1 = upperHalves[0];

// A set for the bytes below 0x80.
struct LowerHalf {
    std::string_view sequence;
    bool isJapanese; // two bytes a character
};

constexpr LowerHalf lowerHalves[] = {{"(B", false}, {"(J", false}, {"$B", true}, {"$@", true}, {"$(D", true}};

// Encodings that take the whole text as it is.
struct WholeEncoding {
    std::string_view name;
    const char* encoding;
};
constexpr WholeEncoding wholeEncodings[] = {{"ISO_IR 192", "UTF-8"}, {"GB18030", "GB18030"}, {"GBK", "GBK"}};

bool IsAscii(std::string_view text) {
    return std::ranges::all_of(text, [](char character) { return character >= 0 && character != escape; });
}

std::string_view FirstName(std::string_view characterSet) {
    const auto name = characterSet.substr(0, characterSet.find('\\'));
    return name.substr(0, name.find_last_not_of(' ') + 1);
}

const char* FindWholeEncoding(std::string_view characterSet) {
    const auto* found = std::ranges::find(wholeEncodings, FirstName(characterSet), &WholeEncoding::name);
    return found == std::end(wholeEncodings) ? nullptr : found->encoding;
}

const UpperHalf* FindUpperHalf(std::string_view characterSet) {
    const auto name = FirstName(characterSet);
    const auto number = name.substr(name.find_last_not_of("0123456789") + 1);
    const auto* found = std::ranges::find(upperHalves, number, &UpperHalf::name);
    return found == std::end(upperHalves) ? nullptr : found;
}

// Reads text that may switch between sets by escape sequences.
class SwitchingDecoder {
public:
    explicit SwitchingDecoder(const UpperHalf* first) : first(first), upper(first) {}

    std::optional<std::string> Decode(std::string_view text) {
        std::string result;
        while (!text.empty()) {
            if (text.front() == escape) {
                if (!TakeSequence(text))
                    return std::nullopt;
                continue;
            }
            const auto run = TakeRun(text);
            const auto decoded = run.front() < 0 ? DecodeUpper(run) : DecodeLower(run);
            if (!decoded)
                return std::nullopt;
            result += *decoded;
        }
        return result;
    }

private:
    bool TakeSequence(std::string_view& text) {
        text.remove_prefix(1);
        const auto isNext = [&](std::string_view sequence) { return text.starts_with(sequence); };
        if (const auto* found = std::ranges::find_if(upperHalves, isNext, &UpperHalf::sequence);
            found != std::end(upperHalves)) {
            upper = found;
            text.remove_prefix(found->sequence.size());
            return true;
        }
        const auto* found = std::ranges::find_if(lowerHalves, isNext, &LowerHalf::sequence);
        if (found == std::end(lowerHalves))
            return false;
        lower = found;
        text.remove_prefix(found->sequence.size());
        return true;
    }

    // The bytes of the same half up to the next sequence.
    static std::string_view TakeRun(std::string_view& text) {
        const bool isUpper = text.front() < 0;
        const auto end = std::ranges::find_if(
            text, [=](char character) { return character == escape || (character < 0) != isUpper; });
        const auto run = text.substr(0, static_cast<std::size_t>(end - text.begin()));
        text.remove_prefix(run.size());
        return run;
    }

    std::optional<std::string> DecodeUpper(std::string_view run) const {
        return upper ? Convert(run, "UTF-8", upper->encoding) : std::nullopt;
    }

    std::optional<std::string> DecodeLower(std::string_view run) {
        if (lower->isJapanese)
            return Convert(escape + std::string(lower->sequence) + std::string(run), "UTF-8", "ISO-2022-JP-2");
        // Behind a delimiter the first set is in force again.
        if (first && run.find_first_of("\\^=\t\n\f\r") != run.npos)
            upper = first;
        return std::string(run);
    }

    const UpperHalf* first;
    const UpperHalf* upper;
    const LowerHalf* lower = lowerHalves;
};

} // namespace

std::string DecodeText(std::string_view bytes, std::string_view characterSet) {
    if (IsAscii(bytes))
        return std::string(bytes);
    const char* encoding = FindWholeEncoding(characterSet);
    const auto* upper = FindUpperHalf(characterSet);
    std::optional<std::string> text;
    const bool switches = bytes.find(escape) != bytes.npos;
    if (upper == &latin1 && !switches) // which is often declared for UTF-8, and no name looks like that by chance
        text = Convert(bytes, "UTF-8", "UTF-8");
    if (!text)
        text = encoding ? Convert(bytes, "UTF-8", encoding) : SwitchingDecoder(upper).Decode(bytes);
    if (!text)
        text = Convert(bytes, "UTF-8", "UTF-8");
    if (!text)
        text = Convert(bytes, "UTF-8", "ISO-8859-1");
    return text.value_or("");
}

std::optional<std::string> EncodeText(std::string_view utf8, std::string_view characterSet) {
    if (IsAscii(utf8))
        return std::string(utf8);
    if (const char* encoding = FindWholeEncoding(characterSet))
        return Convert(utf8, encoding, "UTF-8");
    const auto* upper = FindUpperHalf(characterSet);
    // The others would need sequences in the text.
    const bool isPlain = upper && upper->sequence.starts_with('-');
    return isPlain ? Convert(utf8, upper->encoding, "UTF-8") : std::nullopt;
}
