#pragma once

#include "ReportListControl/ReportTypes.h"

#include <QPointer>
#include <QWidget>

#include <memory>

class QKeyEvent;
class QPainter;

// Each notification can be switched off by bit -2048 - code of the notification mask.
enum ReportNotification : int {
    ReportNotifyDrawPreview = -2048,
    ReportNotifyLButtonDown = -2049,
    ReportNotifyLButtonDblClk = -2050,
    ReportNotifyItemChanging = -2051,
    ReportNotifyItemChanged = -2052,
    ReportNotifyColumnClick = -2053,
    ReportNotifyColumnChanged = -2054,
    ReportNotifyItemDeleted = -2055,
    ReportNotifyBeginEdit = -2057,
    ReportNotifyEndEdit = -2058,
    ReportNotifyKeyDown = -2059,
    ReportNotifyDividerDblClick = -2060,
    ReportNotifyRButtonDown = -2061,
    ReportNotifyEditButton = -2062,
    ReportNotifyCustomDrawSubItem = -2063,
    ReportNotifyHeaderRClick = -2066,
    ReportNotifySelectionDone = -2067
};

struct structREPORTNOTIFY {
    int item = noItem;
    int subitem = -1; // column definition
    unsigned state = 0;
    std::intptr_t itemData = 0;
    QPoint point; // in the rows' viewport
    unsigned hitFlags = 0;
    Qt::KeyboardModifiers modifiers;
};

struct structEDITNOTIFY {
    int item = noItem;
    int subitem = -1;
    bool hasButton = false;   // a "..." button beside the editor
    QPointer<QWidget> editor; // the owner may bring its own
    QRect cell;
    int key = 0; // Qt::Key that began or ended the edit; 0: the mouse
    std::string text;
    std::intptr_t itemData = 0;
};

struct structDRAWNOTIFY {
    QPainter& painter;
    QRect rect;
    structITEMINFO info; // of the cell; for a preview only of the row
};

// What the owner of a report list control hears from it. Where it answers true, it has dealt with the event itself and
// the control leaves out what it would have done.
class ReportListener {
public:
    ReportListener() = default;
    virtual ~ReportListener() = default;
    ReportListener(const ReportListener&) = delete;
    ReportListener& operator=(const ReportListener&) = delete;

    virtual bool OnLButtonDown(const structREPORTNOTIFY&) { return false; }
    virtual bool OnLButtonDblClk(const structREPORTNOTIFY&) { return false; }
    virtual bool OnRButtonDown(const structREPORTNOTIFY&) { return false; }
    virtual bool OnKeyDown(const structREPORTNOTIFY&, const QKeyEvent&) { return false; }

    virtual bool OnItemChanging(const structREPORTNOTIFY&) { return false; } // true: the row keeps its state
    virtual void OnItemChanged(const structREPORTNOTIFY&) {}
    virtual void OnSelectionDone() {} // after each gesture that may have changed the selection
    virtual void OnItemDeleted(const structREPORTNOTIFY&) {}

    virtual bool OnColumnClick(int /*definition*/) { return false; } // true: no sorting
    virtual void OnColumnChanged(int /*definition*/) {}              // its width
    virtual bool OnDividerDblClick(int /*definition*/) { return false; }
    virtual bool OnHeaderRClick(int /*definition*/) { return false; } // -1: beside the headings

    virtual bool OnBeginEdit(structEDITNOTIFY&) { return false; }     // true: edit with the editor that it now holds
    virtual bool OnEndEdit(const structEDITNOTIFY&) { return false; } // true: the text is discarded
    virtual bool OnEditButton(structEDITNOTIFY&) { return false; }    // true: the editor takes over the text

    virtual void OnDrawPreview(const structDRAWNOTIFY&) {}
    virtual bool OnCustomDrawSubItem(const structDRAWNOTIFY&) { return false; } // true: the cell is drawn

private:
    friend class CReportCtrl;
    const std::shared_ptr<ReportListener*> self =
        std::make_shared<ReportListener*>(this); // tells whether it still lives
};
