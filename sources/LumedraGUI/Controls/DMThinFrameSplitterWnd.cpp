#include "LumedraGUI/Controls/DMThinFrameSplitterWnd.h"

#include "LumedraInfrastructure/Errors/DMException.h"

#include <QMouseEvent>

#include <algorithm>

DMThinFrameSplitterWnd::DMThinFrameSplitterWnd(int rowCount, int columnCount, bool isResizable, int width,
                                               QWidget* parent)
    : QWidget(parent),
      rows(static_cast<std::size_t>(std::max(rowCount, 1))),
      columns(static_cast<std::size_t>(std::max(columnCount, 1))),
      panes(rows.size() * columns.size()),
      resizable(isResizable),
      barWidth(width) {
    setMouseTracking(resizable);
}

int DMThinFrameSplitterWnd::GetSize(const Tracks& tracks, int index) {
    return index >= 0 && index < static_cast<int>(tracks.size()) ? tracks[static_cast<std::size_t>(index)].size : 0;
}

int DMThinFrameSplitterWnd::GetIdealSize(const Tracks& tracks) const {
    int size = barWidth * static_cast<int>(tracks.size() - 1);
    for (const Track& track : tracks)
        size += track.ideal;
    return size;
}

void DMThinFrameSplitterWnd::SetRowHeight(int row, int height) {
    rows.at(static_cast<std::size_t>(row)).ideal = std::max(height, 0);
    RecalcLayout();
}

void DMThinFrameSplitterWnd::SetColumnWidth(int column, int width) {
    columns.at(static_cast<std::size_t>(column)).ideal = std::max(width, 0);
    RecalcLayout();
}

std::size_t DMThinFrameSplitterWnd::GetIndex(int row, int column) const {
    if (row < 0 || row >= static_cast<int>(rows.size()) || column < 0 || column >= static_cast<int>(columns.size()))
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "The splitter has no such pane.\n");
    return static_cast<std::size_t>(row) * columns.size() + static_cast<std::size_t>(column);
}

QWidget* DMThinFrameSplitterWnd::GetPane(int row, int column) const {
    return panes[GetIndex(row, column)];
}

void DMThinFrameSplitterWnd::PlaceWindowInPane(int row, int column, QWidget* window) {
    if (!window)
        return;
    panes[GetIndex(row, column)] = window;
    window->setParent(this);
    RecalcLayout();
    window->show();
}

// Where the user can move the bars, a strip of each pane is left, by which he can widen it.
void DMThinFrameSplitterWnd::Arrange(Tracks& tracks, int available) const {
    const int strip = resizable ? 24 : 0;
    int start = 0;
    for (Track& track : tracks) {
        const int left = std::max(available - start, 0);
        const auto following = static_cast<int>(&tracks.back() - &track);
        track.start = start;
        track.size = following == 0 ? left : std::clamp(left - following * (barWidth + strip), 0, track.ideal);
        start += track.size + barWidth;
    }
}

void DMThinFrameSplitterWnd::RecalcLayout() {
    Arrange(rows, height());
    Arrange(columns, width());
    for (std::size_t row = 0; row < rows.size(); ++row)
        for (std::size_t column = 0; column < columns.size(); ++column)
            if (QWidget* pane = panes[row * columns.size() + column])
                pane->setGeometry(columns[column].start, rows[row].start, columns[column].size, rows[row].size);
}

int DMThinFrameSplitterWnd::FindBar(const Tracks& tracks, int position) const {
    for (std::size_t index = 0; resizable && index + 1 < tracks.size(); ++index) {
        const int bar = tracks[index].start + tracks[index].size;
        if (position >= bar && position < bar + barWidth)
            return static_cast<int>(index);
    }
    return -1;
}

void DMThinFrameSplitterWnd::resizeEvent(QResizeEvent*) {
    RecalcLayout();
}

void DMThinFrameSplitterWnd::mousePressEvent(QMouseEvent* event) {
    draggedRow = FindBar(rows, event->pos().y());
    draggedColumn = FindBar(columns, event->pos().x());
}

void DMThinFrameSplitterWnd::mouseMoveEvent(QMouseEvent* event) {
    if (draggedRow >= 0)
        DMThinFrameSplitterWnd::SetRowHeight(draggedRow,
                                             event->pos().y() - rows[static_cast<std::size_t>(draggedRow)].start);
    if (draggedColumn >= 0)
        DMThinFrameSplitterWnd::SetColumnWidth(
            draggedColumn, event->pos().x() - columns[static_cast<std::size_t>(draggedColumn)].start);
    if (event->buttons() != Qt::NoButton)
        return;

    const bool row = FindBar(rows, event->pos().y()) >= 0;
    const bool column = FindBar(columns, event->pos().x()) >= 0;
    if (row && column)
        setCursor(Qt::SizeAllCursor);
    else if (row || column)
        setCursor(row ? Qt::SplitVCursor : Qt::SplitHCursor);
    else
        unsetCursor();
}

void DMThinFrameSplitterWnd::mouseReleaseEvent(QMouseEvent*) {
    draggedRow = -1;
    draggedColumn = -1;
}
