#pragma once

#include <cstdint>
#include <optional>
#include <string>

// The value representations that the program shows, compares and writes. Tables hold the numbers.
enum class DMValueRepresentation : std::uint8_t {
    CS = 0,
    DA = 1,
    DT = 2,
    DS = 3,
    IS = 4,
    LO = 5,
    LT = 6,
    UT = 7,
    PN = 8,
    SH = 9,
    SL = 10,
    SS = 11,
    ST = 12,
    TM = 13,
    UI = 14,
    UL = 15,
    US = 16,
    SQ = 17,
    AS = 18,
    AE = 19,
    FL = 20,
    FD = 21
};

// Held as text in a data set: all but the binary numbers and sequences.
bool IsStringRepresentation(DMValueRepresentation representation);
// Compared by value: DS, IS and the binary numbers.
bool IsNumericRepresentation(DMValueRepresentation representation);

// The toolkit's data dictionary, which the whole process shares. It knows the workstation's private attributes from the
// start. Any thread may use it.
namespace DMDicomDictionary {

// Does nothing when the dictionary has the tag already.
void AddDicomTag(std::uint32_t tag, DMValueRepresentation representation, const std::string& name);

// None for a tag that the dictionary lacks, and for one with another representation than those above.
std::optional<DMValueRepresentation> FindValueRepresentation(std::uint32_t tag);
// Throws TAG_ERROR in these cases.
DMValueRepresentation GetValueRepresentation(std::uint32_t tag);

// The dictionary's name of the tag.
std::string GetTagName(std::uint32_t tag);

} // namespace DMDicomDictionary
