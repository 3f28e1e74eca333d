#include "LumedraInfrastructure/Values/DMDicomDateTime.h"

namespace {

// The first eight digits of the text, filled up with zeros.
std::int64_t EightDigits(std::string_view text) {
    std::int64_t number = 0;
    int count = 0;
    for (const char character : text)
        if (character >= '0' && character <= '9' && count < 8) {
            number = number * 10 + (character - '0');
            ++count;
        }
    for (; count < 8; ++count)
        number *= 10;
    return number;
}

} // namespace

DMDicomDateTime::DMDicomDateTime(std::string date, std::string time)
    : date(std::move(date)),
      time(std::move(time)),
      value(EightDigits(this->date) * 100000000 + EightDigits(this->time)) {}
