#pragma once

#include "ReportListControl/DMAutoColumnResizeReportCtrl.h"

#include <QTimer>

// A report list in which typing the first letters of the first column selects the row that begins with them. The same
// letter again goes on to the next such row.
class DMMultiLetterAdvanceReportCtrl : public DMAutoColumnResizeReportCtrl {
    Q_OBJECT

public:
    explicit DMMultiLetterAdvanceReportCtrl(QWidget* parent = nullptr, DWORD reportStyle = 0);

protected:
    void OnKeyDown(QKeyEvent& event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;

private:
    bool IsTyped(const QKeyEvent& event) const;
    void Search();
    int FindRow(const QString& beginning, int firstRow) const; // -2: there is none

    QString typedText;
    QString lastLetter; // of the last search that found something
    QTimer timer;
};
