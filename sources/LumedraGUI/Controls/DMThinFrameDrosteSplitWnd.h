#pragma once

#include "LumedraGUI/Controls/DMThinFrameSplitterWnd.h"

// A grid of which one pane can hold another grid. Its rows and columns are counted, and their sizes read and set, over
// both: those of the inner grid take the place of the row and column that it lies in. Panes keep their own places.
class DMThinFrameDrosteSplitWnd : public DMThinFrameSplitterWnd {
public:
    using DMThinFrameSplitterWnd::DMThinFrameSplitterWnd;

    // Null when there is one already, or no such pane.
    DMThinFrameDrosteSplitWnd* CreateNestedSplitter(int row, int column, int rows, int columns, bool isResizable = true,
                                                    int barWidth = 4);

    int GetOwnRowCount() const { return DMThinFrameSplitterWnd::GetRowCount(); }
    int GetOwnColumnCount() const { return DMThinFrameSplitterWnd::GetColumnCount(); }

    int GetRowCount() const override;
    int GetColumnCount() const override;
    int GetRowHeight(int row) const override;
    int GetColumnWidth(int column) const override;
    void SetRowHeight(int row, int height) override;
    void SetColumnWidth(int column, int width) override;

private:
    QPointer<DMThinFrameDrosteSplitWnd> nested;
    int nestedRow = 0;
    int nestedColumn = 0;
};
