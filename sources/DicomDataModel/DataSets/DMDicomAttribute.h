#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// One value of a patient, study, series or image, as text in the form in which the archive keeps it.
class DMDicomAttribute {
public:
    explicit DMDicomAttribute(std::uint32_t tag, std::string value = {}) : tag(tag), value(std::move(value)) {}

    std::uint32_t GetTag() const { return tag; }
    bool HasTag(std::uint32_t other) const { return tag == other; }

    const std::string& GetValue() const { return value; }
    void SetValue(std::string text) { value = std::move(text); }

    // The value as the user reads it: "Doe, John", "2004-01-15", "14:30:15". Throws for a tag unknown to the
    // dictionary.
    std::string GetDisplayValue() const;

    // -1, 0 or 1 as the value is less than, equal to or greater than the text: numbers by their value, everything else
    // byte by byte as displayed.
    int Compare(std::string_view text) const;
    bool HasSameValue(std::string_view text) const { return Compare(text) == 0; }

    bool operator==(const DMDicomAttribute& other) const;

private:
    std::uint32_t tag;
    std::string value;
};
