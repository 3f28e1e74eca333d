#pragma once

#include <cstdint>
#include <string>

class DMDicomAttribute;

// Without the blanks around it. Names, dates and times are typed as they are shown, "Doe, Jane", "15-01-2004" and
// "09:12:00"; codes have capital letters only.
std::string Trim(const std::string& text);
std::string ToStoredForm(std::uint32_t tag, const std::string& typed);

// Why an archive could not keep the value, for people; empty when it can.
std::string FindFault(const DMDicomAttribute& value);
std::string FindFaultOfDate(const DMDicomAttribute& value); // of dates alone
