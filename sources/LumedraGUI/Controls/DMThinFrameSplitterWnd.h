#pragma once

#include <QPointer>
#include <QWidget>

#include <vector>

// A grid of panes with thin bars between them. Rows and columns keep their ideal size while there is room; the last of
// each takes what is left. A splitter that is not resizable has fixed bars.
class DMThinFrameSplitterWnd : public QWidget {
public:
    DMThinFrameSplitterWnd(int rows, int columns, bool isResizable = true, int width = 4, QWidget* parent = nullptr);

    virtual int GetRowCount() const { return static_cast<int>(rows.size()); }
    virtual int GetColumnCount() const { return static_cast<int>(columns.size()); }
    virtual int GetRowHeight(int row) const { return GetSize(rows, row); } // 0 when there is no such row
    virtual int GetColumnWidth(int column) const { return GetSize(columns, column); }
    virtual void SetRowHeight(int row, int height);
    virtual void SetColumnWidth(int column, int width);
    int GetBarWidth() const { return barWidth; }
    QSize GetIdealSize() const { return {GetIdealSize(columns), GetIdealSize(rows)}; } // as asked for, with all bars

    QWidget* GetPane(int row, int column) const; // null while it is empty
    void PlaceWindowInPane(int row, int column, QWidget* window);

private:
    struct Track {
        int ideal = 0; // as asked for
        int start = 0;
        int size = 0; // as laid out
    };
    using Tracks = std::vector<Track>;

    static int GetSize(const Tracks& tracks, int index);
    int GetIdealSize(const Tracks& tracks) const;
    void Arrange(Tracks& tracks, int available) const;
    void RecalcLayout();
    int FindBar(const Tracks& tracks, int position) const; // the track before the bar, -1: none

    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

    std::size_t GetIndex(int row, int column) const;

    Tracks rows;
    Tracks columns;
    std::vector<QPointer<QWidget>> panes; // row by row; null: empty
    const bool resizable;
    const int barWidth;
    int draggedRow = -1;
    int draggedColumn = -1;
};
