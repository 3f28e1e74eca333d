#pragma once

#include "ReportListControl/CReportCtrl.h"

class QPainter;

// Draws the rows of a report list as they are at this moment.
class ReportPainter {
public:
    ReportPainter(const CReportCtrl& list, QPainter& painter);

    void DrawReport(const QRect& clip);

private:
    void DrawBand();
    void DrawRow(const QRect& rect, const QRect& clip, int row);
    void DrawPreview(const QRect& rect, int row);
    void DrawCell(const QRect& rect, int row, int position, QColor background);
    bool DrawByOwner(const QRect& rect, int item, int definition);
    void DrawCellImage(const QRect& rect, int image, unsigned state, const QColor& background);
    void DrawCellCheck(const QRect& rect, int check);
    void DrawCheckFrame(const QRectF& frame, bool isRadio, const QColor& mark);
    void DrawCheckMark(const QRectF& inner, bool isRadio, const QColor& mark);
    void DrawGrid(const QRect& clip, int rowsBottom);
    void DrawRowFocus(int row);
    void DrawFocusFrame(QRect rect);
    void DrawEmptyText();

    QColor GetBackground(int row) const;
    QColor GetTextColour(const ReportCell& cell, bool selected) const;
    bool HasGrid() const { return list.HasStyle(ReportHorizontalGrid | ReportVerticalGrid); }

    const CReportCtrl& list;
    QPainter& painter;
    const QPalette& palette;
    const QColor base; // behind rows without a colour of their own
    const bool hasFocus;
};
