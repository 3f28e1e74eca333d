#include "StudyDataModel/Sorting/SortableUid.h"

#include <algorithm>

// Of two numbers the longer one is larger.
std::string GetSortableUid(std::string_view uid) {
    std::string sortable;
    while (!uid.empty()) {
        const std::string_view part = uid.substr(0, uid.find('.'));
        sortable += static_cast<char>('0' + part.size());
        sortable += part;
        uid.remove_prefix(std::min(uid.size(), part.size() + 1));
    }
    return sortable;
}
