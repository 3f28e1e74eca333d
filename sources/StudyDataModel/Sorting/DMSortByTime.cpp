#include "StudyDataModel/Sorting/DMSortByTime.h"

#include "LumedraInfrastructure/Values/Numbers.h"

DMSortMethod::Value DMSortByTime::ReadValue(const DMFrame& frame) const {
    std::string text = ReadText(frame);
    if (text.empty())
        return {};
    const bool hasDate = attribute.valueRepresentation != DMValueRepresentation::TM;
    const bool hasTime = attribute.valueRepresentation != DMValueRepresentation::DA;
    // Marks as in 2004.01.15 or 14:30:15.
    std::erase_if(text, [=](char c) { return hasTime ? c == ':' || c == ' ' : c < '0' || c > '9'; });

    std::size_t position = 0;
    const auto readNumber = [&](std::size_t digits) {
        const std::size_t start = std::min(position, text.size());
        position += digits;
        return LeadingInteger(std::string_view(text).substr(start, digits));
    };
    DateTime value{};
    auto& [year, month, day, hour, minute, second, fraction] = value;
    if (hasDate) {
        year = readNumber(4);
        month = readNumber(2);
        day = readNumber(2);
    }
    if (hasTime) {
        hour = readNumber(2);
        minute = readNumber(2);
        second = readNumber(2);
        if (const auto point = text.rfind('.'); point != text.npos)
            fraction = static_cast<int>(LeadingNumber("0" + text.substr(point)) * 1e6); // of a second, in millionths
    }
    return value;
}
