#include "ReportListControl/CReportCtrl.h"
#include "ReportListControl/CReportHeaderCtrl.h"

#include <QScrollBar>

#include <algorithm>
#include <utility>

// The order of the rows, also when the list is emptied and filled anew.

CReportCtrl::SortKey CReportCtrl::GetSortKey(int item, int definition) const {
    const ReportCell cell = rows.GetCell(item, definition);
    return cell.HasText() ? SortKey{cell.GetSortText()} : SortKey{{}, cell.check, cell.image};
}

void CReportCtrl::SetSort(int definition, bool ascending) {
    columns.SetSort(definition, ascending);
    header->update();
}

bool CReportCtrl::SortByColumn(int definition, bool ascending) {
    if (columns.GetPosition(definition) < 0)
        return false;
    SetSort(definition, ascending);
    if (rows.GetCount() == 0)
        return false;
    EndEdit(true);
    SortRows({});
    if (focusRow >= 0)
        ScrollToRow(focusRow);
    return true;
}

void CReportCtrl::SetOrder(std::vector<int> order) {
    const int focusedItem = rows.GetItemAtRow(focusRow);
    rows.SetOrder(std::move(order));
    focusRow = rows.GetRowOfItem(focusedItem);
    viewport()->update();
}

// Items that keep their place do so in relation to each other. The others are sorted in among them.
void CReportCtrl::SortRows(const std::vector<bool>& keepsPlace) {
    using Row = std::pair<SortKey, int>; // each cell is read once, not at every comparison
    std::vector<Row> placed, free;
    for (const int item : rows.GetOrder())
        (!keepsPlace.empty() && keepsPlace[item] ? placed : free)
            .emplace_back(GetSortKey(item, columns.GetSortColumn()), item);
    const auto isBefore = [ascending = columns.IsSortAscending()](const Row& one, const Row& other) {
        return ascending ? one.first < other.first : other.first < one.first;
    };
    std::ranges::stable_sort(free, isBefore);

    std::vector<int> order;
    order.reserve(rows.GetCount());
    auto next = free.begin();
    for (const Row& row : placed) {
        for (; next != free.end() && isBefore(*next, row); ++next)
            order.push_back(next->second);
        order.push_back(row.second);
    }
    std::ranges::transform(next, free.end(), std::back_inserter(order), &Row::second);
    SetOrder(std::move(order));
}

bool CReportCtrl::Resort() {
    const bool isSorted = columns.GetSortColumn() >= 0;
    const ReportRows::EarlierOrder earlier = rows.FindEarlierOrder();
    SetOrder(earlier.order);
    const auto seen = std::exchange(seenRows, std::nullopt);
    if (!seen || !std::ranges::count(earlier.wasThere, true)) {
        SortByColumn(columns.GetSortColumn(), columns.IsSortAscending());
        return isSorted;
    }
    if (isSorted)
        SortRows(earlier.wasThere);
    const int rowUnderMouse = rows.GetRowOfItem(rows.FindItem(seen->keyUnderMouse));
    ScrollToRow(seen->first + (rowUnderMouse >= 0 ? rowUnderMouse - seen->underMouse : 0));
    return isSorted;
}

void CReportCtrl::RememberSeenRows() {
    if (rows.GetCount() == 0)
        return;
    const int underMouse = mouse ? HitTest(*mouse).row : noItem;
    seenRows = SeenRows{.first = verticalScrollBar()->value(), .underMouse = underMouse};
    if (underMouse >= 0)
        seenRows->keyUnderMouse = rows[rows.GetItemAtRow(underMouse)].GetKey();
}
