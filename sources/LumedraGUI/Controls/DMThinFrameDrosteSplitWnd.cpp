#include "LumedraGUI/Controls/DMThinFrameDrosteSplitWnd.h"

namespace {

// A row or column of the whole grid.
struct Place {
    bool isNested;
    int index;
};

// The inner grid has `count` rows, which lie in the outer row `around`; columns alike.
Place FindPlace(int index, int around, int count) {
    if (index < around)
        return {false, index};
    if (index < around + count)
        return {true, index - around};
    return {false, index - count + 1};
}

} // namespace

DMThinFrameDrosteSplitWnd* DMThinFrameDrosteSplitWnd::CreateNestedSplitter(int row, int column, int rows, int columns,
                                                                           bool isResizable, int barWidth) {
    if (nested || row < 0 || row >= GetOwnRowCount() || column < 0 || column >= GetOwnColumnCount())
        return nullptr;
    nested = new DMThinFrameDrosteSplitWnd(rows, columns, isResizable, barWidth, this);
    nestedRow = row;
    nestedColumn = column;
    PlaceWindowInPane(row, column, nested);
    return nested;
}

int DMThinFrameDrosteSplitWnd::GetRowCount() const {
    return GetOwnRowCount() + (nested ? nested->GetRowCount() - 1 : 0);
}

int DMThinFrameDrosteSplitWnd::GetColumnCount() const {
    return GetOwnColumnCount() + (nested ? nested->GetColumnCount() - 1 : 0);
}

int DMThinFrameDrosteSplitWnd::GetRowHeight(int row) const {
    const Place place = nested ? FindPlace(row, nestedRow, nested->GetRowCount()) : Place{false, row};
    return place.isNested ? nested->GetRowHeight(place.index) : DMThinFrameSplitterWnd::GetRowHeight(place.index);
}

int DMThinFrameDrosteSplitWnd::GetColumnWidth(int column) const {
    const Place place = nested ? FindPlace(column, nestedColumn, nested->GetColumnCount()) : Place{false, column};
    return place.isNested ? nested->GetColumnWidth(place.index) : DMThinFrameSplitterWnd::GetColumnWidth(place.index);
}

// The row around the inner grid becomes as high as the rows in there with their bars.
void DMThinFrameDrosteSplitWnd::SetRowHeight(int row, int height) {
    const Place place = nested ? FindPlace(row, nestedRow, nested->GetRowCount()) : Place{false, row};
    if (!place.isNested)
        return DMThinFrameSplitterWnd::SetRowHeight(place.index, height);
    nested->SetRowHeight(place.index, height);
    DMThinFrameSplitterWnd::SetRowHeight(nestedRow, nested->GetIdealSize().height());
}

void DMThinFrameDrosteSplitWnd::SetColumnWidth(int column, int width) {
    const Place place = nested ? FindPlace(column, nestedColumn, nested->GetColumnCount()) : Place{false, column};
    if (!place.isNested)
        return DMThinFrameSplitterWnd::SetColumnWidth(place.index, width);
    nested->SetColumnWidth(place.index, width);
    DMThinFrameSplitterWnd::SetColumnWidth(nestedColumn, nested->GetIdealSize().width());
}
