#include "ReportListControl/CReportHeaderCtrl.h"

#include "Platform/Drawing/Drawing.h"
#include "Platform/Drawing/Picture.h"
#include "ReportListControl/CReportCtrl.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QHelpEvent>
#include <QKeyEvent>
#include <QPainter>
#include <QScrollBar>
#include <QToolTip>

#include <algorithm>
#include <cmath>

namespace {

constexpr int margin = 6;
constexpr int arrowWidth = 8;
constexpr int grip = 4;    // how near to a divider the mouse takes it
constexpr int keyStep = 8; // by which the keyboard sizes a column

} // namespace

CReportHeaderCtrl::CReportHeaderCtrl(CReportCtrl& list) : QWidget(&list), list(list) {
    setMouseTracking(true);
}

QSize CReportHeaderCtrl::sizeHint() const {
    return {list.columns.GetTotalWidth(), fontMetrics().height() + 2 * margin};
}

int CReportHeaderCtrl::GetCaptionWidth(int definition) const {
    const auto& column = list.columns[definition];
    int width = 2 * margin + arrowWidth + margin;
    if (column.showsCaption)
        width += fontMetrics().horizontalAdvance(QString::fromStdString(column.caption));
    if (column.image >= 0)
        width += list.GetImageSize().width() + margin;
    return width;
}

QRect CReportHeaderCtrl::GetHeadingRect(int position) const {
    const int left = list.columns.GetLeft(position);
    return {left - list.horizontalScrollBar()->value(), 0, list.columns.GetLeft(position + 1) - left, height()};
}

int CReportHeaderCtrl::FindPosition(int x) const {
    return list.columns.FindPosition(x + list.horizontalScrollBar()->value());
}

int CReportHeaderCtrl::FindDivider(int x) const {
    for (int position = list.columns.GetShownCount() - 1; position >= 0; --position)
        if (std::abs(GetHeadingRect(position).right() + 1 - x) <= grip)
            return position;
    return -1;
}

void CReportHeaderCtrl::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), palette().button());
    painter.fillRect(0, height() - 1, width(), 1, palette().mid());
    for (int position = 0; position < list.columns.GetShownCount(); ++position)
        DrawHeading(painter, position);
    if (dropMark >= 0) {
        const int x = list.columns.GetLeft(dropMark) - list.horizontalScrollBar()->value();
        painter.fillRect(std::clamp(x - 1, 0, width() - 3), 0, 3, height(), palette().link());
    }
}

void CReportHeaderCtrl::DrawHeading(QPainter& painter, int position) {
    const int definition = list.columns.GetDefinition(position);
    const auto& column = list.columns[definition];
    const QRect heading = GetHeadingRect(position);
    painter.fillRect(heading.right(), 4, 1, height() - 8, palette().mid());
    if (hasFocus() && position == current) {
        painter.setPen(palette().color(QPalette::Link));
        painter.drawRect(heading.adjusted(0, 0, -2, -1));
    }

    QRect rest = heading.adjusted(margin, 0, -margin, 0);
    if (definition == list.columns.GetSortColumn() && rest.width() > arrowWidth) {
        const int direction = list.columns.IsSortAscending() ? -1 : 1; // of the tip
        const QPointF centre(rest.right() - arrowWidth / 2.0, height() / 2.0);
        const QPointF arrow[] = {centre + QPointF(-4, -2.5 * direction), centre + QPointF(4, -2.5 * direction),
                                 centre + QPointF(0, 2.5 * direction)};
        painter.save();
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(palette().link());
        painter.drawPolygon(arrow, 3);
        painter.restore();
        rest.setRight(rest.right() - arrowWidth - margin);
    }
    if (column.image >= 0) {
        const QSize size = list.GetImageSize();
        const int left = column.imageOnRight ? rest.right() - size.width() + 1 : rest.left();
        platform::Picture(list.imageList, column.image)
            .Paint(painter, QRect(QPoint(left, (height() - size.height()) / 2), size));
        rest.adjust(column.imageOnRight ? 0 : size.width() + margin, 0,
                    column.imageOnRight ? -size.width() - margin : 0, 0);
    }
    painter.setPen(palette().color(QPalette::ButtonText));
    if (column.showsCaption && rest.width() > 0)
        platform::DrawText(painter, column.caption, platform::ToRect(rest),
                           {column.alignment | Qt::AlignVCenter, true});
}

bool CReportHeaderCtrl::event(QEvent* event) {
    switch (event->type()) {
    case QEvent::WindowDeactivate:
    case QEvent::Hide:
        EndDrag(); // the button will be released elsewhere
        break;
    case QEvent::ShortcutOverride: // it comes before the key, for keys that are commands too
        if (ActsOnKey(static_cast<const QKeyEvent&>(*event).key())) {
            event->accept();
            return true;
        }
        break;
    case QEvent::ToolTip:
        ShowSortTip(static_cast<const QHelpEvent&>(*event));
        return true;
    default:
        break;
    }
    return QWidget::event(event);
}

void CReportHeaderCtrl::ShowSortTip(const QHelpEvent& help) {
    const int definition = list.columns.GetDefinition(FindPosition(help.pos().x()));
    QString tip;
    if (definition >= 0 && list.columns[definition].hasSortTip)
        tip = QString::fromStdString(list.options.sortTip)
                  .replace("%s", QString::fromStdString(list.columns[definition].caption));
    QToolTip::showText(help.globalPos(), tip, this);
}

void CReportHeaderCtrl::mousePressEvent(QMouseEvent* event) {
    const int x = event->position().toPoint().x();
    if (event->button() != Qt::LeftButton)
        return;
    list.EndEdit(true);
    EndDrag(); // of whose end nobody has told
    pressPoint = event->position().toPoint();
    sizing = FindDivider(x);
    if (sizing >= 0)
        sizingEdge = GetHeadingRect(sizing).width() - x;
    else
        pressed = FindPosition(x);
}

void CReportHeaderCtrl::mouseMoveEvent(QMouseEvent* event) {
    const QPoint point = event->position().toPoint();
    if (sizing >= 0)
        list.SetColumnWidth(list.columns.GetDefinition(sizing), std::max(point.x() + sizingEdge, 0));
    else if (pressed >= 0 && (dragImage || (point - pressPoint).manhattanLength() >= QApplication::startDragDistance()))
        DragHeading(event->globalPosition().toPoint());
    else if (pressed < 0)
        setCursor(FindDivider(point.x()) >= 0 ? Qt::SplitHCursor : Qt::ArrowCursor);
}

void CReportHeaderCtrl::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton)
        return;
    const int clicked = dragImage ? -1 : list.columns.GetDefinition(pressed);
    if (dragImage)
        DropHeading(event->globalPosition().toPoint());
    EndDrag();
    if (clicked >= 0)
        list.OnColumnClick(clicked);
}

void CReportHeaderCtrl::mouseDoubleClickEvent(QMouseEvent* event) {
    const int divider = FindDivider(event->position().toPoint().x());
    if (event->button() == Qt::LeftButton && divider >= 0)
        list.OnDividerDblClick(list.columns.GetDefinition(divider));
    else
        mousePressEvent(event); // two quick clicks sort twice
}

void CReportHeaderCtrl::contextMenuEvent(QContextMenuEvent* event) {
    const int position = event->reason() == QContextMenuEvent::Keyboard ? current : FindPosition(event->x());
    // What the owner leaves goes on to the window around the list, for its menu.
    event->setAccepted(
        list.Notify(ReportNotifyHeaderRClick, &ReportListener::OnHeaderRClick, list.columns.GetDefinition(position)));
}

std::unique_ptr<QWidget> CReportHeaderCtrl::MakeDragImage(int definition, QSize size) const {
    auto image = std::make_unique<QLabel>(nullptr, Qt::ToolTip | Qt::WindowTransparentForInput);
    image->setAttribute(Qt::WA_ShowWithoutActivating);
    image->setText(QString::fromStdString(list.columns[definition].caption));
    image->setIndent(margin);
    image->setFrameShape(QFrame::Box);
    image->setFont(font());
    image->setWindowOpacity(0.8);
    image->resize(size);
    return image;
}

void CReportHeaderCtrl::DragHeading(QPoint globalPoint) {
    if (!dragImage) {
        dragImage = MakeDragImage(list.columns.GetDefinition(pressed), GetHeadingRect(pressed).size());
        grabKeyboard(); // Escape gives the drag up
    }
    dragImage->move(globalPoint - dragImage->rect().center());
    dragImage->show();
    const bool isDropAllowed = MarkDropPosition(globalPoint) >= 0 || list.HasStyle(ReportDragOutColumns);
    setCursor(isDropAllowed ? Qt::ArrowCursor : Qt::ForbiddenCursor);
}

void CReportHeaderCtrl::DropHeading(QPoint globalPoint) {
    const int gap = MarkDropPosition(globalPoint);
    if (gap < 0)
        list.OnColumnDroppedOff(list.columns.GetDefinition(pressed));
    else if (const int newPosition = gap > pressed ? gap - 1 : gap; newPosition != pressed) // it leaves a gap itself
        list.OnColumnMoved(pressed, newPosition);
}

void CReportHeaderCtrl::EndDrag() {
    if (dragImage)
        releaseKeyboard();
    dragImage.reset();
    pressed = -1;
    sizing = -1;
    ClearDropMark();
    unsetCursor();
}

// Positions mean other columns now.
void CReportHeaderCtrl::OnColumnsChanged() {
    EndDrag();
    current = std::clamp(current, 0, std::max(list.columns.GetShownCount() - 1, 0));
}

int CReportHeaderCtrl::MarkDropPosition(QPoint globalPoint) {
    const QPoint point = mapFromGlobal(globalPoint);
    int position = -1;
    if (rect().contains(point)) {
        position = FindPosition(point.x());
        if (position < 0)
            position = list.columns.GetShownCount();
        else if (point.x() > GetHeadingRect(position).center().x())
            ++position;
    }
    dropMark = position;
    update();
    return position;
}

void CReportHeaderCtrl::ClearDropMark() {
    dropMark = -1;
    update();
}

// Others go on to the list.
bool CReportHeaderCtrl::ActsOnKey(int key) const {
    return key == Qt::Key_Delete || key == Qt::Key_Return || key == Qt::Key_Enter ||
           (key == Qt::Key_Escape && dragImage);
}

void CReportHeaderCtrl::keyPressEvent(QKeyEvent* event) {
    const int definition = list.columns.GetDefinition(current);
    if (event->key() == Qt::Key_Escape && dragImage)
        EndDrag();
    else if (event->key() == Qt::Key_Left || event->key() == Qt::Key_Right)
        ChangeByKey(event->key() == Qt::Key_Left ? -1 : 1, event->modifiers());
    else if (definition >= 0 && event->key() == Qt::Key_Delete)
        list.OnColumnDroppedOff(definition);
    else if (definition >= 0 &&
             (event->key() == Qt::Key_Space || event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter))
        list.OnColumnClick(definition);
    else
        event->ignore();
}

void CReportHeaderCtrl::ChangeByKey(int direction, Qt::KeyboardModifiers modifiers) {
    const int definition = list.columns.GetDefinition(current);
    const int next = std::clamp(current + direction, 0, std::max(list.columns.GetShownCount() - 1, 0));
    if (definition < 0) {
        current = next;
    } else if (modifiers & Qt::ShiftModifier) {
        list.SetColumnWidth(definition, std::max(list.columns[definition].width + direction * keyStep, 0));
    } else {
        if (modifiers & Qt::ControlModifier && next != current)
            list.OnColumnMoved(current, next);
        current = next;
    }
    list.ScrollToPosition(current);
    update();
}

void CReportHeaderCtrl::focusInEvent(QFocusEvent*) {
    update();
}

void CReportHeaderCtrl::focusOutEvent(QFocusEvent*) {
    update();
}
