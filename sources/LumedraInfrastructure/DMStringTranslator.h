#pragma once

#include <string>
#include <string_view>
#include <vector>

// Shows fixed values, such as those that DICOM prescribes, as numbered texts, and finds the value of a chosen text.
class DMStringTranslator {
public:
    struct Entry {
        unsigned stringId;
        std::string_view key; // a literal
    };

    explicit DMStringTranslator(std::vector<Entry> table) : table(std::move(table)) {}

    // Empty when the table has no such entry; of several the first counts.
    std::string GetText(unsigned stringId) const;
    std::string GetTextForKey(std::string_view key) const;
    std::string GetKeyForText(std::string_view text) const;

private:
    std::vector<Entry> table;
};
