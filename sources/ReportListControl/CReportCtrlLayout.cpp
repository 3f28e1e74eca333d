#include "Platform/Drawing/Fonts.h"
#include "Platform/Settings/RegistryStore.h"
#include "ReportListControl/CReportCtrl.h"
#include "ReportListControl/CReportHeaderCtrl.h"
#include "ReportListControl/CReportTipCtrl.h"
#include "ReportListControl/ReportPainter.h"

#include <QApplication>
#include <QPainter>
#include <QScrollBar>
#include <QWheelEvent>

#include <algorithm>
#include <cstdlib>

// Where everything lies, scrolling, and what is at a point.

namespace {

constexpr int bandFrame = 3; // above and below the text of the fixed row
constexpr int wheelNotch = 120;
constexpr QSize pictureSize(16, 16); // of images and check marks from a strip

// The user's own setting, or the desktop's; -1: whole pages.
int GetWheelLines() {
    platform::RegistryValue value;
    const auto& settings = platform::RegistryStore::Of(platform::RegistryRoot::CurrentUser);
    if (settings.Read("Control Panel\\Desktop", "WheelScrollLines", value) == platform::ERROR_SUCCESS)
        return std::atoi(value.data.c_str());
    return QApplication::wheelScrollLines();
}

} // namespace

bool CReportCtrl::HasFocus() const {
    return hasFocus() || (editor && editor->hasFocus());
}

QFont CReportCtrl::GetFont(unsigned state) const {
    QFont result = font();
    result.setBold(state & ReportBold);
    result.setItalic(state & ReportItalic);
    return result;
}

QSize CReportCtrl::GetImageSize() const {
    return imageList != 0 ? pictureSize : QSize(0, 0);
}

QSize CReportCtrl::GetCheckSize() const {
    if (checkImageList != 0)
        return pictureSize;
    return options.checkSize.value_or(QSize(rowHeight - 2, rowHeight - 2));
}

int CReportCtrl::GetRowHeight(int row) const {
    return rowHeight + (options.previews && row >= 0 ? rows[rows.GetItemAtRow(row)].previewHeight : 0);
}

QRect CReportCtrl::GetBand() const {
    return {0, 0, viewport()->width(), HasStyle(ReportFixedRow) ? rowHeight + 2 * bandFrame : 0};
}

QRect CReportCtrl::GetItemsArea() const {
    return viewport()->rect().adjusted(0, GetBand().height(), 0, 0);
}

QRect CReportCtrl::GetRowRect(int row) const {
    const int left = -horizontalScrollBar()->value();
    const int width = columns.GetTotalWidth();
    if (row == fixedItem && HasStyle(ReportFixedRow))
        return {left, 0, width, rowHeight};
    const QRect area = GetItemsArea();
    const int first = verticalScrollBar()->value();
    if (row < first || row >= rows.GetCount() || row - first > area.height() / rowHeight)
        return {};
    int top = area.top();
    for (int above = first; above < row; ++above)
        top += GetRowHeight(above);
    return top <= area.bottom() ? QRect(left, top, width, GetRowHeight(row)) : QRect();
}

QRect CReportCtrl::GetCellRect(const QRect& row, int position, int indent) const {
    const int width = columns[columns.GetDefinition(position)].width;
    const int shift = position == 0 ? std::clamp(indent * rowHeight, 0, width) : 0;
    return {row.left() + columns.GetLeft(position) + shift, row.top(), width - shift, rowHeight};
}

CReportCtrl::CellParts CReportCtrl::GetCellParts(const ReportCell& cell, int definition, const QRect& rect) const {
    const auto& column = columns[definition];
    const int margin = options.cellMargin;
    QRect rest = rect.adjusted(margin, 0, -margin, 0);
    CellParts parts;
    const auto take = [&](QRect& part, bool has, bool reserves, QSize size) {
        if (!has && !reserves)
            return;
        if (has)
            part = {rest.left(), rest.top() + (rest.height() - size.height()) / 2, size.width(), size.height()};
        rest.setLeft(rest.left() + size.width() + margin);
    };
    if (rest.width() > 0)
        take(parts.image, cell.image >= 0, column.reservesImage, GetImageSize());
    if (const QSize size = GetCheckSize(); cell.check >= 0 && size.width() >= rest.width())
        return parts; // no room for the check mark, nor for what follows it
    else
        take(parts.check, cell.check >= 0, column.reservesCheck, size);
    if (rest.width() > 0)
        parts.text = rest;
    return parts;
}

int CReportCtrl::GetCellWidth(int item, int definition) const {
    const ReportCell cell = rows.GetCell(item, definition);
    const int margin = options.cellMargin;
    int width = 2 * margin + 1;
    if (cell.image >= 0 || columns[definition].reservesImage)
        width += GetImageSize().width() + margin;
    if (cell.check >= 0 || columns[definition].reservesCheck)
        width += GetCheckSize().width() + margin;
    if (cell.text)
        width += platform::MeasureText(GetFont(rows[item].state), std::string(*cell.text)).cx;
    return width;
}

int CReportCtrl::CountRows(int firstRow, bool whole) const {
    int rest = GetItemsArea().height();
    int row = std::max(firstRow, 0);
    for (; row < rows.GetCount() && rest > 0; ++row) {
        rest -= GetRowHeight(row);
        if (whole && rest < 0)
            break;
    }
    return row - std::max(firstRow, 0);
}

int CReportCtrl::FindPageStart(int lastRow) const {
    int row = std::min(lastRow, rows.GetCount() - 1);
    if (row < 0)
        return 0;
    int rest = GetItemsArea().height() - GetRowHeight(row);
    while (row > 0 && rest >= GetRowHeight(row - 1))
        rest -= GetRowHeight(--row);
    return row;
}

void CReportCtrl::UpdateRowHeight() {
    const QFontMetrics metrics(font());
    rowHeight = metrics.height() + std::max(metrics.leading(), 0) + 2 + HasStyle(ReportHorizontalGrid);
    if (imageList != 0 || checkImageList != 0)
        rowHeight = std::max(rowHeight, pictureSize.height() + 1);
}

void CReportCtrl::UpdateLayout() {
    tip->Hide();
    UpdateRowHeight();
    setHorizontalScrollBarPolicy(options.horizontalScrollBar ? Qt::ScrollBarAsNeeded : Qt::ScrollBarAlwaysOff);
    const bool hasHeader = !HasStyle(ReportNoHeader);
    const int headerHeight = hasHeader ? header->sizeHint().height() : 0;
    setViewportMargins(0, headerHeight, 0, 0);
    header->setVisible(hasHeader);
    header->setGeometry(viewport()->x(), viewport()->y() - headerHeight, viewport()->width(), headerHeight);
    header->update();
    UpdateScrollBars();
    viewport()->update();
}

void CReportCtrl::UpdateScrollBars() {
    const QRect area = GetItemsArea();
    if (area.isEmpty())
        return;
    horizontalScrollBar()->setPageStep(area.width());
    horizontalScrollBar()->setSingleStep(std::max(area.width() / 8, 1));
    horizontalScrollBar()->setRange(0, std::max(columns.GetTotalWidth() - area.width(), 0));
    verticalScrollBar()->setPageStep(std::max(CountRows(verticalScrollBar()->value(), true), 1));
    verticalScrollBar()->setRange(0, FindPageStart(rows.GetCount() - 1));
}

void CReportCtrl::UpdateRow(int row) {
    if (const QRect rect = GetRowRect(row); !rect.isEmpty())
        viewport()->update(0, rect.top(), viewport()->width(), rect.height());
}

void CReportCtrl::ScrollToRow(int row) {
    verticalScrollBar()->setValue(row); // the range keeps the last page full
}

void CReportCtrl::ScrollPages(int pages) {
    for (; pages < 0; ++pages)
        ScrollToRow(FindPageStart(verticalScrollBar()->value()) - 1);
    for (; pages > 0; --pages)
        ScrollToRow(verticalScrollBar()->value() + std::max(CountRows(verticalScrollBar()->value(), true), 1));
}

void CReportCtrl::ScrollSideways(int direction) {
    horizontalScrollBar()->setValue(horizontalScrollBar()->value() + direction * horizontalScrollBar()->singleStep());
}

void CReportCtrl::ScrollToPosition(int position) {
    if (position < 0)
        return;
    const int left = columns.GetLeft(position);
    const int offset = horizontalScrollBar()->value();
    if (columns.GetLeft(position + 1) > offset + GetItemsArea().width() || left < offset)
        horizontalScrollBar()->setValue(left);
}

bool CReportCtrl::IsItemVisible(int item, bool whole) const {
    const int row = rows.GetRowOfItem(item);
    const int first = verticalScrollBar()->value();
    return row >= first && row < first + CountRows(first, whole);
}

bool CReportCtrl::EnsureItemVisible(int item, bool whole) {
    const int row = rows.GetRowOfItem(item);
    if (row == noItem)
        return false;
    if (row >= 0 && !IsItemVisible(item, whole))
        ScrollToRow(row < verticalScrollBar()->value() ? row : FindPageStart(row));
    return true;
}

structHITINFO CReportCtrl::HitTest(QPoint point) const {
    structHITINFO hit;
    const QRect area = viewport()->rect();
    if (!area.contains(point)) {
        hit.flags |= point.y() < area.top() ? ReportHitAbove : point.y() > area.bottom() ? ReportHitBelow : 0u;
        hit.flags |= point.x() < area.left() ? ReportHitLeft : point.x() > area.right() ? ReportHitRight : 0u;
        return hit;
    }

    const int first = GetItemsArea().contains(point) ? verticalScrollBar()->value() : fixedItem;
    const int last = first == fixedItem ? fixedItem : first + CountRows(first, false) - 1;
    int row = first;
    while (row <= last && !(GetRowRect(row).top() <= point.y() && point.y() <= GetRowRect(row).bottom()))
        ++row;
    const QRect rowRect = GetRowRect(row);
    hit.position = columns.FindPosition(point.x() + horizontalScrollBar()->value());
    hit.subitem = columns.GetDefinition(hit.position);
    if (row > last || rowRect.isEmpty()) {
        hit.flags = ReportHitNowhere;
        return hit;
    }

    hit.row = row;
    hit.item = rows.GetItemAtRow(row);
    if (row == fixedItem)
        hit.flags |= ReportHitFixedRow;
    if (point.y() >= rowRect.top() + rowHeight) {
        hit.flags |= ReportHitPreview;
        hit.part = rowRect.adjusted(0, rowHeight, 0, 0);
        return hit;
    }
    if (hit.position < 0) {
        hit.flags |= ReportHitNowhere;
        return hit;
    }
    hit.part = GetCellRect(rowRect, hit.position, rows[hit.item].indent);
    const CellParts parts = GetCellParts(rows.GetCell(hit.item, hit.subitem), hit.subitem, hit.part);
    const auto isWithin = [&](const QRect& part) {
        return !part.isEmpty() && point.x() >= part.left() && point.x() <= part.right();
    };
    hit.flags |= isWithin(parts.image)   ? ReportHitImage
                 : isWithin(parts.check) ? ReportHitCheck
                 : isWithin(parts.text)  ? ReportHitText
                                         : ReportHitNowhere;
    return hit;
}

void CReportCtrl::paintEvent(QPaintEvent* event) {
    seenRows.reset(); // now he sees these
    QPainter painter(viewport());
    ReportPainter(*this, painter).DrawReport(event->rect());
}

void CReportCtrl::resizeEvent(QResizeEvent* event) {
    EndEdit(true);
    QAbstractScrollArea::resizeEvent(event);
    UpdateLayout();
}

void CReportCtrl::changeEvent(QEvent* event) {
    QAbstractScrollArea::changeEvent(event);
    if (event->type() == QEvent::FontChange || event->type() == QEvent::StyleChange)
        UpdateLayout();
}

void CReportCtrl::scrollContentsBy(int, int) {
    EndEdit(true);
    tip->Hide();
    header->update();
    viewport()->update();
}

void CReportCtrl::wheelEvent(QWheelEvent* event) {
    const int turn = event->angleDelta().y();
    if (turn == 0) {
        QAbstractScrollArea::wheelEvent(event); // sideways
        return;
    }
    event->accept();
    const int lines = GetWheelLines();
    wheelRest -= turn * std::abs(lines);
    const int steps = wheelRest / wheelNotch;
    wheelRest %= wheelNotch;
    if (lines < 0)
        ScrollPages(steps);
    else
        ScrollToRow(verticalScrollBar()->value() + steps);
}
