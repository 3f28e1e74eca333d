#include "LumedraInfrastructure/DMStringTranslator.h"

#include "Platform/StringTable.h"

std::string DMStringTranslator::GetText(unsigned stringId) const {
    const auto found = std::ranges::find(table, stringId, &Entry::stringId);
    return found != table.end() ? platform::LoadString(stringId) : std::string();
}

std::string DMStringTranslator::GetTextForKey(std::string_view key) const {
    const auto found = std::ranges::find(table, key, &Entry::key);
    return found != table.end() ? platform::LoadString(found->stringId) : std::string();
}

std::string DMStringTranslator::GetKeyForText(std::string_view text) const {
    const auto found = std::ranges::find_if(
        table, [text](const Entry& entry) { return platform::LoadString(entry.stringId) == text; });
    return found != table.end() ? std::string(found->key) : std::string();
}
