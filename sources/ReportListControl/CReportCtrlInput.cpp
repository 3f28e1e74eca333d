#include "Platform/Commands/KeyCodes.h"
#include "Platform/Dialogs/ControlText.h"
#include "ReportListControl/CReportCtrl.h"
#include "ReportListControl/CReportEditCtrl.h"
#include "ReportListControl/CReportHeaderCtrl.h"
#include "ReportListControl/CReportTipCtrl.h"

#include <QApplication>
#include <QMouseEvent>
#include <QScrollBar>
#include <QTimer>

#include <algorithm>
#include <utility>

// Selection, mouse, keyboard and editing.

void CReportCtrl::SetSelected(int item, bool selected, bool notify) {
    if (!rows.HasItem(item) || static_cast<bool>(rows[item].state & ReportSelected) == selected)
        return;
    const unsigned state = rows[item].state ^ ReportSelected;
    structREPORTNOTIFY change{.item = item, .state = state, .itemData = rows[item].itemData};
    const auto areRowsThere = WatchRows();
    if (notify && Notify(ReportNotifyItemChanging, &ReportListener::OnItemChanging, change))
        return;
    if (!areRowsThere() || static_cast<bool>(rows[item].state & ReportSelected) == selected)
        return; // the owner has seen to it
    if (selected)
        selection.push_back(item);
    rows[item].state = state;
    UpdateRow(rows.GetRowOfItem(item));
    if (notify)
        Notify(ReportNotifyItemChanged, &ReportListener::OnItemChanged, change);
}

void CReportCtrl::DropDeselected() {
    std::erase_if(selection, [this](int item) { return !(rows[item].state & ReportSelected); });
}

std::vector<int> CReportCtrl::CollectSelected() const {
    std::vector<int> selected;
    std::ranges::copy_if(selection, std::back_inserter(selected),
                         [this](int item) { return rows[item].state & ReportSelected; });
    return selected;
}

int CReportCtrl::GetFirstSelected() const {
    for (int item = fixedItem; item < rows.GetCount(); ++item)
        if (rows[item].state & ReportSelected)
            return item;
    return noItem;
}

void CReportCtrl::MoveFocusRow(int row) {
    const auto setBit = [this](int changedRow, bool on) {
        const int item = rows.GetItemAtRow(changedRow);
        if (item == noItem)
            return;
        rows[item].state = on ? rows[item].state | ReportFocused : rows[item].state & ~ReportFocused;
        UpdateRow(changedRow);
    };
    setBit(focusRow, false);
    focusRow = row;
    setBit(focusRow, true);
}

bool CReportCtrl::HasRow(int row) const {
    return row == fixedItem ? HasStyle(ReportFixedRow) : row >= 0 && row < rows.GetCount();
}

void CReportCtrl::SelectRows(int row, int endRow, Selecting how) {
    if (!HasRow(row))
        return;
    if (HasStyle(ReportSingleSelection)) {
        endRow = row;
        how.keepOthers = false;
    }
    MoveFocusRow(row);
    anchorRow = endRow;
    if (!how.select)
        return;

    DropDeselected(); // when an owner selects while it is told of a change
    const auto areRowsThere = WatchRows();
    const int first = std::max(std::min(row, endRow), fixedItem);
    const int last = std::min(std::max(row, endRow), rows.GetCount() - 1);
    for (int current = first; current <= last && areRowsThere(); ++current)
        SetSelected(rows.GetItemAtRow(current), !how.toggle || !(GetRowState(current) & ReportSelected), how.notify);
    if (!how.keepOthers && areRowsThere())
        DeselectOutside(first, last, how.notify);
    DropDeselected();
}

void CReportCtrl::DeselectOutside(int firstRow, int lastRow, bool notify) {
    const auto areRowsThere = WatchRows();
    for (const int item : std::vector(selection)) {
        if (!areRowsThere())
            return;
        if (const int row = rows.GetRowOfItem(item); row < firstRow || row > lastRow)
            SetSelected(item, false, notify);
    }
}

void CReportCtrl::SelectItem(int item, bool keepOthers) {
    const int row = rows.GetRowOfItem(item);
    if (row != noItem)
        SelectRows(row, row, {.keepOthers = keepOthers, .notify = false});
}

void CReportCtrl::SelectItems(std::span<const int> items, bool keepOthers) {
    if (items.empty() && !keepOthers) {
        DeselectOutside(noItem, noItem, false);
        DropDeselected();
    }
    for (const int item : items) {
        SelectItem(item, keepOthers);
        keepOthers = true;
    }
}

void CReportCtrl::SelectAllRows() {
    if (rows.GetCount() == 0)
        return;
    const int oldFocus = focusRow;
    SelectRows(0, rows.GetCount() - 1, {.notify = false});
    MoveFocusRow(oldFocus);
}

structREPORTNOTIFY CReportCtrl::MakeRecord(const structHITINFO& hit, const QMouseEvent& event) const {
    return {.item = hit.item,
            .subitem = hit.subitem,
            .itemData = GetItemParam(hit.item),
            .point = event.position().toPoint(),
            .hitFlags = hit.flags,
            .modifiers = event.modifiers()};
}

void CReportCtrl::mousePressEvent(QMouseEvent* event) {
    tip->Hide();
    mouse = event->position().toPoint();
    const structHITINFO hit = HitTest(*mouse);
    const structREPORTNOTIFY record = MakeRecord(hit, *event);
    if (event->button() == Qt::RightButton)
        Notify(ReportNotifyRButtonDown, &ReportListener::OnRButtonDown, record);
    if (event->button() != Qt::LeftButton)
        return;

    const auto areRowsThere = WatchRows();
    if (!Notify(ReportNotifyLButtonDown, &ReportListener::OnLButtonDown, record) && areRowsThere()) {
        const auto oldFocus = std::pair(focusRow, focusColumn);
        const bool focusesCell = HasStyle(ReportCellFocus) && hit.subitem >= 0 && columns[hit.subitem].takesCellFocus;
        focusColumn = focusesCell ? hit.subitem : -1;
        if (hit.item != noItem)
            SelectByClick(hit.row, event->modifiers());
        const bool isPlain = !(event->modifiers() & (Qt::ShiftModifier | Qt::ControlModifier));
        if (isPlain && hit.item != noItem && areRowsThere() && oldFocus == std::pair(focusRow, focusColumn) &&
            (focusRow == fixedItem || HasStyle(ReportCellFocus)))
            BeginEdit(focusRow, GetFocusPosition());
    }
    NotifySelectionDone();
}

void CReportCtrl::SelectByClick(int row, Qt::KeyboardModifiers modifiers) {
    const bool shift = modifiers & Qt::ShiftModifier;
    const bool control = modifiers & Qt::ControlModifier;
    const bool toggle = shift ? false : control || clickTogglesSelection;
    SelectRows(row, shift ? anchorRow : row, {.keepOthers = control || toggle, .toggle = toggle});
}

void CReportCtrl::mouseDoubleClickEvent(QMouseEvent* event) {
    const structHITINFO hit = HitTest(event->position().toPoint());
    if (event->button() == Qt::LeftButton)
        Notify(ReportNotifyLButtonDblClk, &ReportListener::OnLButtonDblClk, MakeRecord(hit, *event));
}

void CReportCtrl::mouseMoveEvent(QMouseEvent* event) {
    mouse = event->position().toPoint();
    const structHITINFO hit = HitTest(*mouse);
    const bool wantsTip = HasStyle(ReportCellTips) && HasFocus() && !IsEditing() && event->buttons() == Qt::NoButton &&
                          event->modifiers() == Qt::NoModifier && hit.flags & ReportHitText;
    if (wantsTip)
        ShowTip(hit);
    else
        tip->Hide();
}

void CReportCtrl::ShowTip(const structHITINFO& hit) {
    const ReportCell cell = rows.GetCell(hit.item, hit.subitem);
    const CellParts parts = GetCellParts(cell, hit.subitem, hit.part);
    tip->Show(parts.text, std::string(cell.text.value_or(std::string_view())), GetFont(rows[hit.item].state));
}

bool CReportCtrl::event(QEvent* event) {
    if (event->type() != QEvent::ShortcutOverride || !platform::IsListKey(static_cast<const QKeyEvent&>(*event)))
        return QAbstractScrollArea::event(event);
    event->accept();
    return true;
}

// Also asked for what is inside. Tab leads from list to list, Shift+Tab over the headings as well.
bool CReportCtrl::focusNextPrevChild(bool next) {
    QWidget* const focused = QApplication::focusWidget();
    if (focused == this && !next && header->isVisible()) {
        header->setFocus(Qt::BacktabFocusReason);
        return true;
    }
    if (focused == header) {
        setFocus(next ? Qt::TabFocusReason : Qt::BacktabFocusReason);
        if (next)
            return true;
    }
    return QAbstractScrollArea::focusNextPrevChild(next);
}

bool CReportCtrl::viewportEvent(QEvent* event) {
    if (event->type() == QEvent::Leave)
        OnMouseLeft();
    return QAbstractScrollArea::viewportEvent(event);
}

// It may only have come over the tip, as X11 tells as well, which then does not tell when it leaves.
void CReportCtrl::OnMouseLeft() {
    const QPoint place = QCursor::pos();
    const QWidget* const top = QApplication::topLevelAt(place); // images may have come in front of the list
    const bool isCovered = top && top != tip.get() && top != window();
    const bool isHere = isVisible() && !isCovered && viewport()->rect().contains(viewport()->mapFromGlobal(place));
    if (isHere && tip->isVisible())
        return QTimer::singleShot(100, this, &CReportCtrl::OnMouseLeft);
    mouse.reset();
    tip->Hide();
}

void CReportCtrl::focusInEvent(QFocusEvent*) {
    update(); // the frame
    viewport()->update();
}

void CReportCtrl::focusOutEvent(QFocusEvent*) {
    tip->Hide();
    EndArrow(); // it will be released elsewhere
    update();   // the frame
    viewport()->update();
}

void CReportCtrl::EndArrow() {
    if (std::exchange(isArrowHeld, false))
        NotifySelectionDone();
}

void CReportCtrl::keyPressEvent(QKeyEvent* event) {
    tip->Hide();
    event->ignore(); // until somebody here has a use for it
    OnKeyDown(*event);
    const bool isCharacter = !event->text().isEmpty() && event->key() != Qt::Key_Escape &&
                             !(event->modifiers() & (Qt::ControlModifier | Qt::AltModifier));
    if (isCharacter && focusColumn >= 0 && (focusRow == fixedItem || HasStyle(ReportCellFocus)) &&
        BeginEdit(focusRow, GetFocusPosition(), event))
        event->accept();
}

void CReportCtrl::OnKeyDown(QKeyEvent& event) {
    const int focusedItem = rows.GetItemAtRow(focusRow);
    const structREPORTNOTIFY record{.item = focusedItem,
                                    .subitem = focusColumn,
                                    .itemData = GetItemParam(focusedItem),
                                    .modifiers = event.modifiers()};
    event.accept();
    if (Notify(ReportNotifyKeyDown, &ReportListener::OnKeyDown, record, event))
        return;
    const int lastRow = rows.GetCount() - 1;
    switch (event.key()) {
    case Qt::Key_Space:
        ToggleFocusRow(event.modifiers());
        break;
    case Qt::Key_PageUp:
        MovePage(-1, event.modifiers());
        break;
    case Qt::Key_PageDown:
        MovePage(1, event.modifiers());
        break;
    case Qt::Key_Home:
        if (focusRow > 0)
            MoveToEnd(0, event.modifiers());
        break;
    case Qt::Key_End:
        if (lastRow >= 0)
            MoveToEnd(lastRow, event.modifiers());
        break;
    case Qt::Key_Up:
        isArrowHeld = true;
        if (focusRow > (HasStyle(ReportFixedRow) ? fixedItem : 0))
            MoveFocus(focusRow - 1, event.modifiers());
        break;
    case Qt::Key_Down:
        isArrowHeld = true;
        if (lastRow >= 0 && focusRow < lastRow)
            MoveFocus(std::max(focusRow, fixedItem) + 1, event.modifiers());
        break;
    case Qt::Key_Left:
        MoveSideways(-1);
        break;
    case Qt::Key_Right:
        MoveSideways(1);
        break;
    case Qt::Key_Return:
    case Qt::Key_Enter:
        if (event.modifiers() & ~Qt::KeypadModifier) // the key of a command that cannot be had now
            event.ignore();
        else
            OpenRow(record);
        break;
    default:
        event.ignore();
    }
}

// As a double click does.
void CReportCtrl::OpenRow(const structREPORTNOTIFY& record) {
    const auto areRowsThere = WatchRows();
    EndArrow();
    if (areRowsThere())
        Notify(ReportNotifyLButtonDblClk, &ReportListener::OnLButtonDblClk, record);
}

void CReportCtrl::keyReleaseEvent(QKeyEvent* event) {
    if (event->isAutoRepeat() || (event->key() != Qt::Key_Up && event->key() != Qt::Key_Down))
        return;
    isArrowHeld = false;
    NotifySelectionDone();
}

void CReportCtrl::MoveFocus(int row, Qt::KeyboardModifiers modifiers) {
    const bool onlyFocus = modifiers & Qt::ControlModifier;
    SelectRows(row, modifiers & Qt::ShiftModifier && !onlyFocus ? anchorRow : row, {.select = !onlyFocus});
    EnsureItemVisible(rows.GetItemAtRow(row), true);
}

void CReportCtrl::MoveToEnd(int row, Qt::KeyboardModifiers modifiers) {
    MoveFocus(row, modifiers);
    NotifySelectionDone();
}

void CReportCtrl::MovePage(int direction, Qt::KeyboardModifiers modifiers) {
    if (rows.GetCount() == 0)
        return;
    const auto firstDrawn = [this] { return verticalScrollBar()->value(); };
    const auto lastDrawn = [&] { return firstDrawn() + std::max(CountRows(firstDrawn(), true), 1) - 1; };
    if (focusRow == (direction < 0 ? firstDrawn() : lastDrawn()))
        ScrollPages(direction);
    MoveToEnd(direction < 0 ? firstDrawn() : lastDrawn(), modifiers);
}

void CReportCtrl::MoveSideways(int direction) {
    if (!HasStyle(ReportCellFocus)) {
        ScrollSideways(direction);
        return;
    }
    const auto takesFocus = [this](int position) { return columns[columns.GetDefinition(position)].takesCellFocus; };
    int position = GetFocusPosition() + direction;
    while (position >= 0 && position < columns.GetShownCount() && !takesFocus(position))
        position += direction;
    if (position >= columns.GetShownCount())
        return;
    focusColumn = columns.GetDefinition(position); // the whole row when there is none on the left
    ScrollToPosition(position);
    UpdateRow(focusRow);
}

void CReportCtrl::ToggleFocusRow(Qt::KeyboardModifiers modifiers) {
    if (focusRow == noItem)
        return;
    SelectRows(focusRow, focusRow, {.keepOthers = true, .toggle = static_cast<bool>(modifiers & Qt::ControlModifier)});
    NotifySelectionDone();
}

void CReportCtrl::OnColumnClick(int definition) {
    EndEdit(true);
    const bool ascending = definition != columns.GetSortColumn() || !columns.IsSortAscending();
    if (!Notify(ReportNotifyColumnClick, &ReportListener::OnColumnClick, definition) && !HasStyle(ReportNoHeaderSort))
        SortByColumn(definition, ascending);
}

void CReportCtrl::OnDividerDblClick(int definition) {
    EndEdit(true);
    if (Notify(ReportNotifyDividerDblClick, &ReportListener::OnDividerDblClick, definition) ||
        columns[definition].keepsWidth || rows.GetCount() == 0)
        return;
    int width = 0;
    for (int item = 0; item < rows.GetCount(); ++item)
        width = std::max(width, GetCellWidth(item, definition));
    SetColumnWidth(definition, width);
}

void CReportCtrl::OnColumnMoved(int position, int newPosition) {
    columns.Move(position, newPosition);
    RefreshColumns();
}

void CReportCtrl::OnColumnDroppedOff(int definition) {
    if (HasStyle(ReportDragOutColumns))
        DeactivateColumn(definition);
}

bool CReportCtrl::BeginEdit(int row, int position, QKeyEvent* key) {
    EndEdit(true);
    const int item = rows.GetItemAtRow(row);
    const int definition = columns.GetDefinition(position);
    const QRect rowRect = GetRowRect(row);
    if (item == noItem || definition < 0 || rowRect.isEmpty() || rows[item].state & ReportReadOnly)
        return false;
    const ReportCell cell = rows.GetCell(item, definition);
    structEDITNOTIFY edit{.item = item,
                          .subitem = definition,
                          .cell = GetCellRect(rowRect, position, rows[item].indent),
                          .key = key ? key->key() : 0,
                          .text = std::string(cell.text.value_or(std::string_view())),
                          .itemData = rows[item].itemData};
    const auto areRowsThere = WatchRows();
    const bool isOwnersEdit = Notify(ReportNotifyBeginEdit, &ReportListener::OnBeginEdit, edit);
    if (!areRowsThere()) { // there is no such cell any more
        if (edit.editor)
            edit.editor->deleteLater();
        return false;
    }
    if (!isOwnersEdit) {
        const QRect place = GetCellParts(cell, definition, edit.cell).text;
        if (!cell.text || place.isEmpty())
            return false;
        auto* const ownEditor = new CReportEditCtrl(*this, edit, place);
        ownEditor->setFont(GetFont(rows[item].state));
        ownEditor->ApplyKey(key);
        edit.editor = ownEditor;
    }
    if (!edit.editor)
        return false;
    editor = edit.editor;
    editItem = item;
    editSubitem = definition;
    editor->show();
    editor->setFocus();
    return true;
}

void CReportCtrl::EndEdit(bool store, int key) {
    if (!editor)
        return;
    QWidget* const ending = editor;
    const structEDITNOTIFY edit{.item = editItem,
                                .subitem = editSubitem,
                                .editor = ending,
                                .key = key,
                                .text = platform::GetControlText(*ending),
                                .itemData = GetItemParam(editItem)};
    editor.clear(); // it loses the focus now, which must not end the edit again
    if (ending->hasFocus())
        setFocus();
    ending->hide();
    ending->deleteLater();
    const auto areRowsThere = WatchRows();
    if (!Notify(ReportNotifyEndEdit, &ReportListener::OnEndEdit, edit) && store && areRowsThere())
        SetCellText(editItem, editSubitem, edit.text);
    UpdateRow(focusRow);
}
