#include "Platform/StringTable.h"

#include <algorithm>
#include <functional>
#include <string_view>

namespace platform {

namespace {

struct Entry {
    unsigned id;
    std::string_view text;
};

constexpr Entry entries[] = {
#include "../../resources/strings.inc"
};

static_assert(std::ranges::adjacent_find(entries, std::ranges::greater_equal(), &Entry::id) == std::end(entries),
              "strings.inc is sorted by number and holds each number once");

} // namespace

std::optional<std::string> FindString(unsigned id) {
    const auto entry = std::ranges::lower_bound(entries, id, {}, &Entry::id);
    if (entry == std::end(entries) || entry->id != id)
        return std::nullopt;
    return std::string(entry->text);
}

std::string LoadString(unsigned id) {
    return FindString(id).value_or("");
}

} // namespace platform
