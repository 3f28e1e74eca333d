#pragma once

#include <cstdint>
#include <string>

// What went wrong, as a module, a number within it and a text. Modules: 0 DMBasicErrorCode, 1 DICOM, 2 printing and
// export, 3 remote commands, 4 orthopaedic templates.
//
// Codes are constants: they need no construction before main and stay valid while the program ends.
class DMErrorCode {
public:
    // The text must be a literal; the compiler sees to it.
    consteval DMErrorCode(int module, int code, const char* text)
        : module(static_cast<std::int16_t>(module)), code(static_cast<std::int16_t>(code)), text(text) {}

    // The text is the entry of the string table; empty when there is none.
    constexpr DMErrorCode(int module, int code, unsigned stringId)
        : module(static_cast<std::int16_t>(module)), code(static_cast<std::int16_t>(code)), stringId(stringId) {}

    constexpr int GetModule() const { return module; }
    constexpr int GetCode() const { return code; }
    std::string GetText() const;

    // The text does not count.
    constexpr bool operator==(const DMErrorCode& other) const { return module == other.module && code == other.code; }

private:
    std::int16_t module;
    std::int16_t code;
    unsigned stringId = 0;
    const char* text = "";
};
