#include "ReportListControl/ReportColumns.h"

#include <algorithm>
#include <limits>
#include <utility>

void ReportColumns::Define(int index, structSUBITEM column) {
    if (column.width < 0)
        column.width = defaultWidth;
    definitions.insert(definitions.begin() + index, std::move(column));
    for (int& definition : shown)
        definition += definition >= index;
    sortColumn += sortColumn >= index;
}

int ReportColumns::LimitWidth(int definition, int width) const {
    const auto& column = definitions[definition];
    if (width < 0)
        width = defaultWidth;
    if (column.keepsWidth)
        return width;
    width = std::max(width, column.minimumWidth);
    return column.maximumWidth > 0 ? std::min(width, column.maximumWidth) : width;
}

int ReportColumns::GetDefinition(int position) const {
    return position >= 0 && position < GetShownCount() ? shown[position] : -1;
}

int ReportColumns::GetPosition(int definition) const {
    const auto found = std::ranges::find(shown, definition);
    return found == shown.end() ? -1 : static_cast<int>(found - shown.begin());
}

int ReportColumns::Show(int definition, int position) {
    position = std::clamp(position, 0, GetShownCount());
    shown.insert(shown.begin() + position, definition);
    return position;
}

void ReportColumns::Hide(int definition) {
    std::erase(shown, definition);
    if (sortColumn == definition)
        sortColumn = -1;
}

void ReportColumns::Move(int position, int newPosition) {
    const int definition = shown[position];
    shown.erase(shown.begin() + position);
    Show(definition, newPosition);
}

int ReportColumns::GetTotalWidth() const {
    return GetLeft(GetShownCount());
}

int ReportColumns::GetLeft(int position) const {
    int left = 0;
    for (int index = 0; index < std::min(position, GetShownCount()); ++index)
        left += definitions[shown[index]].width;
    return left;
}

int ReportColumns::FindPosition(int x) const {
    int right = 0;
    for (int position = 0; x >= 0 && position < GetShownCount(); ++position) {
        right += definitions[shown[position]].width;
        if (x < right)
            return position;
    }
    return -1;
}

void ReportColumns::SetSort(int definition, bool ascending) {
    sortColumn = definition;
    sortAscending = ascending;
}
