#pragma once

#include "Platform/System/Types.h"

#include <source_location>
#include <string>
#include <string_view>

// Single values of the settings. Writing answers false when the registry refused; reading answers false and leaves the
// output as it was when there is no such value, so that callers keep their defaults.
class DMEasyPersist {
public:
    static bool WriteString(const std::string& subKey, const std::string& name, const std::string& value, bool perUser);
    static bool ReadString(const std::string& subKey, const std::string& name, std::string& value, bool perUser);
    static bool WriteDWORD(const std::string& subKey, const std::string& name, DWORD value, bool perUser);
    static bool ReadDWORD(const std::string& subKey, const std::string& name, DWORD& value, bool perUser);

    // Of the user's settings. True when it existed and is gone. A key with keys below it is not deleted.
    static bool DeleteKey(const std::string& subKey, const std::string& name);
    static bool DeleteValue(const std::string& subKey, const std::string& name);

    // The user's way of writing dates, as "DD-MM-CCYY", "MM/DD/CCYY" or "CCYY-MM-DD", and the mark between the numbers.
    static const char* GetDateFormatMask();
    static char GetDateSeparator();
};

// The same for a short date format such as "dd.MM.yyyy".
std::string DateFormatMaskFor(std::string_view shortDateFormat);

// What follows a write that failed with this result: a user who may not change the setting is told so, any other
// failure is thrown with the message.
void TellRefusedWrite(int result, const std::string& message,
                      std::source_location where = std::source_location::current());

// Throws the message, and why the settings could not be written, unless they have been saved.
void RequireSaved(bool isSaved, const std::string& message, bool perUser = true,
                  std::source_location where = std::source_location::current());
bool HasSavingFailed(); // once since the program started: something is not stored as the user wants it

// Texts of the whole machine, below a base path of the caller's choice that ends in a backslash. A missing text leaves
// the value as it was. Failures to write are told as above.
void ReadMachineString(const std::string& name, const std::string& subKey, const std::string& basePath,
                       std::string& value);
void WriteMachineString(const std::string& name, const std::string& subKey, const std::string& basePath,
                        const std::string& value);
