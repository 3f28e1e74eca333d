#pragma once

#include "ReportListControl/ReportListener.h"

#include <QLineEdit>
#include <QPushButton>

class CReportCtrl;

// Edits the text of a cell in its place. Enter, Tab and a click elsewhere store it, Escape does not.
class CReportEditCtrl : public QLineEdit {
    Q_OBJECT

public:
    CReportEditCtrl(CReportCtrl& list, const structEDITNOTIFY& edit, QRect place);
    ~CReportEditCtrl() override;

    void ApplyKey(QKeyEvent* key); // the one that began the edit; none: a click

protected:
    bool event(QEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;

private:
    void OnButton();

    CReportCtrl& list;
    const structEDITNOTIFY edit;
    QPointer<QPushButton> button; // "...": the owner helps with the text
};
