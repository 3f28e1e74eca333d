#pragma once

#include "ReportListControl/ReportCell.h"
#include "ReportListControl/ReportTypes.h"

#include <string>
#include <unordered_map>
#include <vector>

// The rows of a report list, and the order in which they are shown.
class ReportRows {
public:
    struct structITEM {
        std::string text; // of all cells, see ReportCell
        int backgroundColour = -1;
        int previewHeight = 0;
        int indent = -1;
        unsigned state = 0;
        std::intptr_t itemData = 0;
        std::string key;

        const std::string& GetKey() const { return key.empty() ? text : key; }
    };

    int GetCount() const { return static_cast<int>(items.size()); }
    bool HasItem(int item) const { return item >= fixedItem && item < GetCount(); }
    structITEM& operator[](int item) { return item == fixedItem ? fixedRow : items[item]; }
    const structITEM& operator[](int item) const { return item == fixedItem ? fixedRow : items[item]; }

    // An empty cell when the row does not have it. Its texts live until the row changes.
    ReportCell GetCell(int item, int definition) const;
    // Gives the change the cell as it is, and keeps what the change makes of it.
    template <class Change>
    void ChangeCell(int item, int definition, char separator, Change change) {
        std::string& text = (*this)[item].text;
        auto piece = FindPiece(text, definition);
        if (!piece)
            return;
        change(piece->cell);
        text.replace(piece->begin, piece->end - piece->begin, piece->cell.Format(separator));
    }
    void InsertColumn(int index, char separator); // an empty cell in every row

    void Insert(int index, structITEM item); // shown in the row of the same number; later items move up by one
    void Clear();

    int GetItemAtRow(int row) const; // -1 and -2 stay what they are
    int GetRowOfItem(int item) const;
    int FindItem(const std::string& key) const; // -2: there is none
    const std::vector<int>& GetOrder() const { return order; }
    void SetOrder(std::vector<int> newOrder);

    // Of a list that was emptied and filled anew: the rows that were there before in their old order. A new one stays
    // behind the row that it was inserted behind.
    struct EarlierOrder {
        std::vector<int> order;
        std::vector<bool> wasThere; // by item
    };
    EarlierOrder FindEarlierOrder() const;

private:
    structITEM fixedRow;
    std::vector<structITEM> items;
    std::vector<int> order;             // the item in each row
    mutable std::vector<int> rowOfItem; // the other way round, made when it is needed
    mutable bool isLookupCurrent = true;
    std::unordered_map<std::string, int> earlierRows; // by the keys of the rows before the list was emptied
};
