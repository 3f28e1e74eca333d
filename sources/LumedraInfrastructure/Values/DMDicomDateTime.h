#pragma once

#include <compare>
#include <cstdint>
#include <string>

// A DICOM date and time that can be ordered. Marks between the numbers count for nothing; what is missing counts as 0.
class DMDicomDateTime {
public:
    DMDicomDateTime(std::string date, std::string time); // as YYYYMMDD and HHMMSS.FF

    const std::string& GetDate() const { return date; }
    const std::string& GetTime() const { return time; }

    bool operator==(const DMDicomDateTime& other) const { return value == other.value; }
    auto operator<=>(const DMDicomDateTime& other) const { return value <=> other.value; }

private:
    std::string date;
    std::string time;
    std::int64_t value; // the digits YYYYMMDDHHMMSSFF
};
