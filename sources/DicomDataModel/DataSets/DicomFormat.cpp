#include "DicomDataModel/DataSets/DicomFormat.h"

#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "Platform/Texts/TextCase.h"
#include "Platform/Texts/UserLanguage.h"

#include <algorithm>
#include <array>
#include <cctype>

namespace {

bool IsDigit(char character) {
    return character >= '0' && character <= '9';
}

bool IsSeparator(char character) {
    const auto byte = static_cast<unsigned char>(character);
    return std::ispunct(byte) || std::isspace(byte);
}

bool IsControl(char character) {
    return static_cast<unsigned char>(character) < ' ' || character == '\x7F';
}

std::string Print(const char* format, const std::tm& time) {
    std::array<char, 16> text;
    return {text.data(), std::strftime(text.data(), text.size(), format, &time)};
}

// Every word begins with a capital letter and goes on in small ones.
std::string CapitaliseWords(std::string_view text) {
    const std::string small = platform::ToLower(text);
    std::string result;
    for (std::size_t start = 0, end = 0; start < small.size(); start = end) {
        const auto isContinuation = [&](std::size_t byte) {
            return byte < small.size() && (small[byte] & 0xC0) == 0x80;
        };
        for (end = start + 1; isContinuation(end);)
            ++end;
        const auto character = small.substr(start, end - start);
        result += start == 0 || small[start - 1] == ' ' ? platform::ToUpper(character) : character;
    }
    return result;
}

} // namespace

std::string FormatDateWithSeparator(std::string_view value) {
    std::string date(value);
    if (date.size() == 8)
        date.insert(6, 1, DMEasyPersist::GetDateSeparator()).insert(4, 1, DMEasyPersist::GetDateSeparator());
    return date;
}

bool IsSeparatedDate(std::string_view value) {
    return value.size() == 10 && std::ranges::all_of(value.substr(0, 4), IsDigit) && IsSeparator(value[4]) &&
           std::ranges::all_of(value.substr(5, 2), IsDigit) && value[7] == value[4];
}

std::string FormatDicomDate(std::string_view value) {
    std::string digits(value);
    if (IsSeparatedDate(value))
        digits.erase(7, 1).erase(4, 1);
    return digits.size() == 8 ? ApplyDateMask(digits, DMEasyPersist::GetDateFormatMask()) : digits;
}

std::string ParseShownDate(std::string_view shown) {
    constexpr std::string_view letters = "CCYYMMDD";
    const std::string_view mask = DMEasyPersist::GetDateFormatMask();
    std::string digits;
    for (std::size_t run = 0; run < letters.size() && shown.size() == mask.size(); run += 2)
        digits += shown.substr(mask.find(letters.substr(run, 2)), 2);
    const bool isDate = digits.size() == letters.size() && std::ranges::all_of(digits, IsDigit);
    return isDate && FormatDicomDate(digits) == shown ? digits : std::string(shown);
}

std::string ApplyDateMask(std::string_view digits, std::string_view mask) {
    constexpr std::string_view letters = "CCYYMMDD";
    const std::string places = platform::ToUpper(mask);
    std::string result = places;
    for (std::size_t run = 0; run < letters.size(); run += 2) {
        const auto place = places.find(letters[run]);
        for (std::size_t i = 0; i < 2 && place != places.npos && places[place + i] == letters[run]; ++i)
            result[place + i] = digits[run + i];
    }
    return result;
}

std::string FormatTime(std::string_view value) {
    if (value.find(':') == 2 || value.size() == 3 || value.size() == 5)
        return std::string(value);
    const auto point = value.find('.');
    const auto digits = value.substr(0, point); // HHMMSS or less
    if (digits.size() < 2)
        return {};
    std::string time(digits.substr(0, 2));
    if (digits.size() < 4)
        return time + 'H';
    time.append(":").append(digits.substr(2, 2));
    if (digits.size() >= 6)
        time.append(":").append(digits.substr(4, 2));
    return time;
}

std::string FormatPersonName(std::string_view value) {
    std::string name(value);
    if (const auto family = name.find('^'); family != name.npos && platform::GetUserLanguageName() != "Spanish")
        name.replace(family, 1, ", ");
    const auto isMark = [](char character) { return character == '^' || character == '=' || IsControl(character); };
    std::ranges::replace_if(name, isMark, ' ');
    return CapitaliseWords(name);
}

std::string FormatPatient(std::string_view name, std::string_view id) {
    const std::string person = name.empty() ? "(no name)" : FormatPersonName(name);
    return id.empty() ? person : person + " (" + std::string(id) + ")";
}

std::string FormatStudy(std::string_view modalities, std::string_view date, std::string_view time) {
    constexpr std::size_t hoursAndMinutes = 4;
    std::string text;
    for (const std::string& part :
         {std::string(modalities), FormatDicomDate(date), FormatTime(time.substr(0, hoursAndMinutes))})
        if (!part.empty())
            text += (text.empty() ? "" : " ") + part;
    return text;
}

std::string PadInstanceNumber(std::string_view value) {
    std::string number(value);
    for (std::size_t i = 0; i + 1 < number.size() && number[i] == ' '; ++i)
        number[i] = '0';
    if (number.size() < 5)
        number.insert(0, 5 - number.size(), '0');
    return number;
}

bool ExpandRelativeDate(std::string& date, std::string& time, std::time_t now) {
    constexpr std::string_view days = "DAYS", hours = "HOURS";
    std::tm moment{};
    localtime_r(&now, &moment);
    const auto numberBehind = [&](std::string_view keyword) {
        return LeadingInteger(std::string_view(date).substr(std::min(keyword.size(), date.size())));
    };
    if (date.find("TODAY") != date.npos) {
        date = Print("%Y%m%d", moment);
    } else if (date.find(days) != date.npos) {
        moment.tm_mday -= numberBehind(days);
        moment.tm_isdst = -1; // the clock may have been changed since then
        if (std::mktime(&moment) != -1)
            date = Print("%Y%m%d-", moment);
    } else if (date.find(hours) != date.npos) {
        const std::time_t start = now - std::time_t(numberBehind(hours)) * 3600;
        if (!localtime_r(&start, &moment))
            return false;
        date = Print("%Y%m%d-", moment);
        time = Print("%H%M%S-", moment);
        return true;
    }
    return false;
}
