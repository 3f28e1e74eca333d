#pragma once

#include "ReportListControl/ReportColumns.h"
#include "ReportListControl/ReportLayout.h"
#include "ReportListControl/ReportListener.h"
#include "ReportListControl/ReportRows.h"

#include <QAbstractScrollArea>

#include <array>
#include <concepts>
#include <memory>

class CReportHeaderCtrl;
class CReportSubItemListCtrl;
class CReportTipCtrl;

// A list of many columns, whose headings the user can sort by, move, size, remove and bring back. It keeps its rows
// itself, one compact text each, and tells its owner through a ReportListener what the user does.
class CReportCtrl : public QAbstractScrollArea {
    Q_OBJECT

public:
    using structITEM = ReportRows::structITEM;
    using structSUBITEM = ReportColumns::structSUBITEM;

    explicit CReportCtrl(QWidget* parent = nullptr, DWORD reportStyle = 0);
    ~CReportCtrl() override; // deletes all rows, which the owner hears of

    void SetListener(ReportListener& owner) { listener = owner.self; }
    DWORD GetReportStyle() const { return reportStyle; }
    void ModifyReportStyle(DWORD remove, DWORD add);
    const ReportOptions& GetReportOptions() const { return options; }
    void SetReportOptions(const ReportOptions& newOptions);
    void SetEmptyText(std::string text); // one of the options
    // Numbers of picture strips; 0: none. False when there is no such strip.
    bool SetImageLists(unsigned images, unsigned checkImages = 0);
    // Colours are named by their place in the table. Later ones move up by one; a gap before it is filled with black.
    int InsertColour(int index, COLORREF colour); // -1 when the index is negative

    // Columns are defined once; any of them are shown, in any order. Positions count the shown ones from the left.
    const ReportColumns& GetColumns() const { return columns; }
    int DefineColumn(int index, structSUBITEM column);        // -1 when the index is too high
    virtual int ActivateColumn(int definition, int position); // its position; -1 when it is already shown
    bool DeactivateColumn(int definition);                    // false when it is not shown
    bool SetColumnWidth(int definition, int width);           // negative: the default width
    int GetColumnAtPosition(int position) const { return columns.GetDefinition(position); }
    int GetSortColumn() const { return columns.GetSortColumn(); } // -1: none
    CReportHeaderCtrl& GetHeaderCtrl() const { return *header; }
    void AttachColumnChooser(CReportSubItemListCtrl* list); // null: none any more
    bool SaveLayout(const std::string& section, const std::string& entry) const;
    bool LoadLayout(const std::string& section, const std::string& entry); // false: nothing usable is stored

    // The index of the new item; -2 when it cannot be there. Long lists are filled fastest with all cells of a row at
    // once, in the order of the definitions.
    int InsertItemInfo(const structITEMINFO& info, std::span<const ReportCell> cells = {});
    bool SetItemInfo(const structITEMINFO& info);
    bool SetCellText(int item, int definition, std::optional<std::string_view> text); // none: removes it
    std::optional<structITEMINFO> GetItemInfo(int item, int definition) const;
    std::optional<std::string> GetCellText(int item, int definition) const; // throws when there is no such cell
    std::intptr_t GetItemParam(int item) const;                             // 0 when there is no such item
    const structITEM& GetRowRecord(int item) const { return rows[item]; }
    void DeleteAllRows();
    int GetRowCount() const { return rows.GetCount(); }
    int GetItemAtRow(int row) const { return rows.GetItemAtRow(row); }
    int GetRowOfItem(int item) const { return rows.GetRowOfItem(item); }
    unsigned GetRowState(int row) const;

    int GetFirstSelected() const;             // in the order of the items; -2: none
    std::vector<int> CollectSelected() const; // in the order of their selection
    void SelectItem(int item, bool keepOthers);
    void SelectItems(std::span<const int> items, bool keepOthers);
    void SelectAllRows();
    // The focus goes to the row. The rows from there to the end row are selected, or toggled.
    struct Selecting {
        bool select = true; // false: only the focus moves
        bool keepOthers = false;
        bool toggle = false;
        bool notify = true;
    };
    void SelectRows(int row, int endRow, Selecting how);
    // For all lists of the program: a plain click adds a row to the selection or removes it.
    static void SetClickTogglesSelection(bool on) { clickTogglesSelection = on; }
    int GetFocusRow() const { return focusRow; }
    int GetFocusPosition() const { return columns.GetPosition(focusColumn); } // -1: the whole row

    bool SortByColumn(int definition, bool ascending); // false when it is not shown or there are no rows
    // To be called after a change of cells, and when the list has been filled anew. False when no column is sorted by.
    // Nobody shall click on another row than he sees: where he has not seen the list empty meanwhile, the rows that
    // were there keep their order, whatever their cells say now, and new ones are sorted in among them. The row under
    // the mouse stays there as far as the list can scroll.
    bool Resort();

    structHITINFO HitTest(QPoint point) const; // in the viewport
    bool IsItemVisible(int item, bool whole) const;
    bool EnsureItemVisible(int item, bool whole);

    // The key that starts the edit; none: the mouse. False when the cell cannot be edited.
    bool BeginEdit(int row, int position, QKeyEvent* key = nullptr);
    void EndEdit(bool store, int key = 0); // the key that ends it; 0: none
    bool IsEditing() const { return !editor.isNull(); }

protected:
    // What cells are sorted by, in this order. Check mark and image count only where there is no text.
    struct SortKey {
        std::string_view text;
        int check = -1;
        int image = -1;
        auto operator<=>(const SortKey&) const = default;
    };
    SortKey GetSortKey(int item, int definition) const;
    virtual ReportLayout GetLayout() const;
    virtual void ApplyLayout(const ReportLayout& layout);
    virtual void OnKeyDown(QKeyEvent& event);
    virtual void OnColumnDroppedOff(int definition);

    // Empty when there is none; lives until the row changes.
    std::string_view GetDisplayText(int item, int definition) const {
        return rows.GetCell(item, definition).text.value_or(std::string_view());
    }
    void SetSort(int definition, bool ascending);
    void NotifySelectionDone() { Notify(ReportNotifySelectionDone, &ReportListener::OnSelectionDone); }

    bool event(QEvent* event) override;
    bool focusNextPrevChild(bool next) override;
    bool viewportEvent(QEvent* event) override;
    void OnMouseLeft();
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void changeEvent(QEvent* event) override;
    void scrollContentsBy(int x, int y) override;
    void wheelEvent(QWheelEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent*) override {}
    void keyPressEvent(QKeyEvent* event) override;
    void keyReleaseEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;

private:
    friend class CReportEditCtrl;
    friend class CReportHeaderCtrl;
    friend class ReportPainter;

    // Calls the owner, when there is one that wants to hear of this.
    template <class Result, class... Parameters>
    Result Notify(ReportNotification code, Result (ReportListener::*handler)(Parameters...),
                  std::type_identity_t<Parameters>... arguments) const {
        const auto owner = listener.lock();
        if (!owner || !(options.notificationMask >> (ReportNotifyDrawPreview - code) & 1))
            return Result();
        return ((*owner)->*handler)(arguments...);
    }

    // An owner may fill the list anew while it is told of something. What this returns tells, when it is called,
    // whether the rows are still the same.
    auto WatchRows() const {
        return [this, before = clearings] { return clearings == before; };
    }

    // Where the parts of a cell are drawn; empty where it has none or there is no room.
    struct CellParts {
        QRect image;
        QRect check;
        QRect text;
    };

    bool HasStyle(DWORD style) const { return (reportStyle & style) != 0; }
    bool HasFocus() const; // also while a cell is edited
    QFont GetFont(unsigned state) const;
    QSize GetImageSize() const;
    QSize GetCheckSize() const;
    int GetRowHeight(int row) const; // with its preview
    QRect GetBand() const;           // of the fixed row, with the strip below it
    QRect GetItemsArea() const;
    QRect GetRowRect(int row) const; // empty when it is not on the screen
    QRect GetCellRect(const QRect& row, int position, int indent) const;
    CellParts GetCellParts(const ReportCell& cell, int definition, const QRect& rect) const;
    int GetCellWidth(int item, int definition) const; // that it needs
    int CountRows(int firstRow, bool whole) const;    // that fit from there
    int FindPageStart(int lastRow) const;             // the first row of the page that ends with this one

    void UpdateLayout();
    void UpdateRowHeight();
    void UpdateScrollBars();
    void UpdateRow(int row);
    void ScrollToRow(int row);
    void ScrollPages(int pages); // up when negative
    void ScrollSideways(int direction);
    void ScrollToPosition(int position);

    bool HasRow(int row) const;
    void SetSelected(int item, bool selected, bool notify);
    void DeselectOutside(int firstRow, int lastRow, bool notify);
    void DropDeselected();
    void MoveFocusRow(int row);
    void MoveFocus(int row, Qt::KeyboardModifiers modifiers);
    void MoveToEnd(int row, Qt::KeyboardModifiers modifiers);
    void MovePage(int direction, Qt::KeyboardModifiers modifiers);
    void MoveSideways(int direction);
    void OpenRow(const structREPORTNOTIFY& record);
    void EndArrow();
    void SelectByClick(int row, Qt::KeyboardModifiers modifiers);
    void ToggleFocusRow(Qt::KeyboardModifiers modifiers);
    void ShowTip(const structHITINFO& hit);
    structREPORTNOTIFY MakeRecord(const structHITINFO& hit, const QMouseEvent& event) const;

    void SortRows(const std::vector<bool>& keepsPlace); // by item; empty: none does
    void SetOrder(std::vector<int> order);              // the focus stays on its item
    void RememberSeenRows();

    // What the header reports.
    void OnColumnClick(int definition);
    void OnDividerDblClick(int definition);
    void OnColumnMoved(int position, int newPosition);
    void RefreshColumns(); // after other columns are shown, or in another order

    static inline bool clickTogglesSelection = false;

    DWORD reportStyle;
    ReportOptions options;
    std::weak_ptr<ReportListener*> listener;
    ReportColumns columns;
    ReportRows rows;
    unsigned clearings = 0; // how often all rows have gone
    std::vector<int> selection;
    std::vector<COLORREF> colours;
    unsigned imageList = 0;
    unsigned checkImageList = 0;
    int focusRow = fixedItem;
    int focusColumn = -1;        // definition; -1: the whole row
    int anchorRow = 0;           // where a selection with Shift begins
    bool isArrowHeld = false;    // the owner is told of the selection when it is released
    int wheelRest = 0;           // of a notch that has not moved a row yet
    int rowHeight = 10;          // without previews
    std::optional<QPoint> mouse; // in the viewport; none while it is elsewhere

    // The rows that the user still sees, though the list is being filled anew.
    struct SeenRows {
        int first; // on the screen
        int underMouse;
        std::string keyUnderMouse;
    };
    std::optional<SeenRows> seenRows;

    CReportHeaderCtrl* header;
    std::unique_ptr<CReportTipCtrl> tip;
    QPointer<CReportSubItemListCtrl> chooser;
    QPointer<QWidget> editor;
    int editItem = noItem;
    int editSubitem = -1;
};
