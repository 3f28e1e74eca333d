#include "Platform/Texts/StringTable.h"

#include "Platform/Commands/ShownCommands.h"
#include "Platform/Texts/MissingTexts.h"

#include <algorithm>
#include <atomic>
#include <functional>

namespace platform {

namespace {

struct Entry {
    unsigned id;
    std::string_view text;
};

constexpr Entry entries[] = {
#include "../../../resources/strings.inc"
};

static_assert(std::ranges::adjacent_find(entries, std::ranges::greater_equal(), &Entry::id) == std::end(entries),
              "strings.inc is sorted by number and holds each number once");

constinit std::atomic<void (*)(unsigned)> reportMissingText = nullptr;

} // namespace

std::optional<std::string> FindString(unsigned id) {
    const auto entry = std::ranges::lower_bound(entries, id, {}, &Entry::id);
    const bool isFound = entry != std::end(entries) && entry->id == id;
    const auto text = isFound ? entry->text : FindShownCommand(id).explanation;
    return text.empty() ? std::nullopt : std::optional<std::string>(text);
}

std::string LoadString(unsigned id) {
    const auto text = FindString(id);
    if (const auto report = reportMissingText.load(); report && !text && id != 0) // which stands for no text
        report(id);
    return text.value_or("");
}

void SetMissingTextReporter(void (*reporter)(unsigned id)) {
    reportMissingText = reporter;
}

std::string FormatString(unsigned id, std::initializer_list<std::string_view> values) {
    const std::string text = LoadString(id);
    std::string filled;
    std::size_t position = 0;
    for (const std::string_view value : values) {
        const auto mark = text.find('%', position);
        if (mark == text.npos)
            break;
        filled.append(text, position, mark - position).append(value);
        position = text.find_first_of("sdx1", mark) + 1;
    }
    return filled.append(text, position);
}

} // namespace platform
