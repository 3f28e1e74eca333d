#include "ReportListControl/ReportRows.h"

#include <algorithm>
#include <utility>

ReportCell ReportRows::GetCell(int item, int definition) const {
    const auto piece = FindPiece((*this)[item].text, definition);
    return piece ? piece->cell : ReportCell();
}

void ReportRows::InsertColumn(int index, char separator) {
    const std::string empty = ReportCell().Format(separator);
    const auto insert = [&](std::string& text) {
        const auto piece = FindPiece(text, index);
        text.insert(piece ? piece->begin : text.size(), empty);
    };
    insert(fixedRow.text);
    for (auto& item : items)
        insert(item.text);
}

void ReportRows::Insert(int index, structITEM item) {
    if (index == GetCount()) { // the usual way to fill a list: nothing moves
        order.push_back(index);
        if (isLookupCurrent)
            rowOfItem.push_back(index);
    } else {
        for (int& shown : order)
            shown += shown >= index;
        order.insert(order.begin() + index, index);
        isLookupCurrent = false;
    }
    items.insert(items.begin() + index, std::move(item));
}

void ReportRows::Clear() {
    if (items.empty())
        return;
    earlierRows.clear();
    for (int row = 0; row < GetCount(); ++row) {
        structITEM& item = items[order[row]];
        earlierRows.emplace(std::move(item.key.empty() ? item.text : item.key), row);
    }
    items.clear();
    order.clear();
    rowOfItem.clear();
    isLookupCurrent = true;
}

int ReportRows::GetItemAtRow(int row) const {
    return row < 0 ? std::max(row, noItem) : row < GetCount() ? order[row] : noItem;
}

int ReportRows::GetRowOfItem(int item) const {
    if (item < 0 || item >= GetCount())
        return item == fixedItem ? fixedItem : noItem;
    if (!isLookupCurrent) {
        rowOfItem.resize(order.size());
        for (std::size_t row = 0; row < order.size(); ++row)
            rowOfItem[order[row]] = static_cast<int>(row);
        isLookupCurrent = true;
    }
    return rowOfItem[item];
}

int ReportRows::FindItem(const std::string& key) const {
    const auto found = std::ranges::find(items, key, &structITEM::GetKey);
    return found == items.end() ? noItem : static_cast<int>(found - items.begin());
}

void ReportRows::SetOrder(std::vector<int> newOrder) {
    order = std::move(newOrder);
    isLookupCurrent = false;
    earlierRows.clear();
}

ReportRows::EarlierOrder ReportRows::FindEarlierOrder() const {
    EarlierOrder earlier{order, std::vector<bool>(items.size())};
    if (earlierRows.empty())
        return earlier;
    std::vector<int> rows(items.size());
    int row = -1;
    for (int item = 0; item < GetCount(); ++item) {
        const auto found = earlierRows.find(items[item].GetKey());
        earlier.wasThere[item] = found != earlierRows.end();
        rows[item] = row = earlier.wasThere[item] ? found->second : row;
    }
    std::ranges::sort(earlier.order);
    std::ranges::stable_sort(earlier.order, {}, [&](int item) { return rows[item]; });
    return earlier;
}
