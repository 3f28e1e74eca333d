#pragma once

#include <QLabel>
#include <QWidget>

#include <memory>

class CReportCtrl;
class QHelpEvent;

// The headings of a report list. A click sorts; dragging a heading moves the column, or removes it when it is dropped
// elsewhere; dragging a divider sizes the column on its left. The keyboard does the same: Shift+Tab leads here from the
// list, the arrows choose a heading, Enter sorts, Ctrl with an arrow moves the column, Shift with an arrow sizes it,
// Delete removes it.
class CReportHeaderCtrl : public QWidget {
    Q_OBJECT

public:
    explicit CReportHeaderCtrl(CReportCtrl& list);

    QSize sizeHint() const override;
    int GetCaptionWidth(int definition) const; // that the heading needs

    // While the default columns are shown, one after the other, the rows' scroll bar waits.
    void SetLayoutBatch(bool on) { layoutBatch = on; }
    bool IsLayoutBatch() const { return layoutBatch; }

    // For headings that are dragged here, also from the column chooser.
    std::unique_ptr<QWidget> MakeDragImage(int definition, QSize size) const;
    int MarkDropPosition(QPoint globalPoint); // shows between which columns it would land; -1 beside the header
    void ClearDropMark();

    void OnColumnsChanged(); // which are shown, or their order

protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;

private:
    QRect GetHeadingRect(int position) const;
    int FindPosition(int x) const;
    int FindDivider(int x) const; // the position of the column on its left; -1: none is there
    void DrawHeading(QPainter& painter, int position);
    void ShowSortTip(const QHelpEvent& help);
    void DragHeading(QPoint globalPoint);
    void DropHeading(QPoint globalPoint);
    void EndDrag();
    bool ActsOnKey(int key) const;
    void ChangeByKey(int direction, Qt::KeyboardModifiers modifiers);

    CReportCtrl& list;
    bool layoutBatch = false;
    int pressed = -1;   // position of the heading under the pressed button
    int sizing = -1;    // position of the column whose divider is dragged
    int sizingEdge = 0; // from the mouse to the column's width
    int dropMark = -1;
    int current = 0; // position that the keys work on
    QPoint pressPoint;
    std::unique_ptr<QWidget> dragImage;
};
