#pragma once

#include <ctime>
#include <string>
#include <string_view>

// How stored values are shown to the user. None of these fails: what they cannot read they return as it is.

std::string FormatDateWithSeparator(std::string_view value); // 20040115 -> 2004-01-15, with the user's separator
std::string FormatDicomDate(std::string_view value);         // in the user's order too; also takes 2004-01-15
std::string ParseShownDate(std::string_view shown);          // back to 20040115
std::string FormatTime(std::string_view value);              // 143015.123 -> 14:30:15
std::string FormatPersonName(std::string_view value);        // DOE^JOHN -> Doe, John; other writings follow
std::string FormatPatient(std::string_view name, std::string_view id); // Doe, John (4711)
std::string FormatStudy(std::string_view modalities, std::string_view date,
                        std::string_view time);        // CT 2004-01-15 14:30
std::string PadInstanceNumber(std::string_view value); // 7 -> 00007

// A date of the form CCYY?MM?DD with twice the same separator.
bool IsSeparatedDate(std::string_view value);
// The eight digits CCYYMMDD in the places of a mask such as "DD.MM.CCYY".
std::string ApplyDateMask(std::string_view digits, std::string_view mask);

// Replaces "TODAY", "DAYS7" (the last seven days) and "HOURS12" by dates as queries take them. True when a time was set
// as well.
bool ExpandRelativeDate(std::string& date, std::string& time, std::time_t now = std::time(nullptr));
