#include "ReportListControl/CReportSubItemListCtrl.h"

#include "ReportListControl/CReportCtrl.h"
#include "ReportListControl/CReportHeaderCtrl.h"

#include <QApplication>
#include <QMouseEvent>

CReportSubItemListCtrl::CReportSubItemListCtrl(QWidget* parent) : QListWidget(parent) {}

CReportSubItemListCtrl::~CReportSubItemListCtrl() = default;

void CReportSubItemListCtrl::Bind(CReportCtrl* control) {
    EndDrag();
    list = control;
    Refill();
}

void CReportSubItemListCtrl::Refill() {
    const int row = currentRow();
    clear();
    for (int definition = 0; list && definition < list->GetColumns().GetCount(); ++definition) {
        if (list->GetColumns().GetPosition(definition) >= 0)
            continue;
        auto* const entry = new QListWidgetItem(QString::fromStdString(list->GetColumns()[definition].caption), this);
        entry->setData(Qt::UserRole, definition);
    }
    setCurrentRow(std::min(row, count() - 1));
}

bool CReportSubItemListCtrl::event(QEvent* event) {
    if (event->type() == QEvent::WindowDeactivate || event->type() == QEvent::Hide)
        EndDrag(); // the button will be released elsewhere
    return QListWidget::event(event);
}

void CReportSubItemListCtrl::mousePressEvent(QMouseEvent* event) {
    QListWidget::mousePressEvent(event);
    const QListWidgetItem* const entry = itemAt(event->position().toPoint());
    dragged = entry && event->button() == Qt::LeftButton ? entry->data(Qt::UserRole).toInt() : -1;
    pressPoint = event->position().toPoint();
}

void CReportSubItemListCtrl::mouseMoveEvent(QMouseEvent* event) {
    const QPoint point = event->position().toPoint();
    const bool isDrag = dragImage || (point - pressPoint).manhattanLength() >= QApplication::startDragDistance();
    if (!list || dragged < 0 || !isDrag)
        return;
    CReportHeaderCtrl& header = list->GetHeaderCtrl();
    if (!dragImage)
        dragImage = header.MakeDragImage(dragged, {viewport()->width(), sizeHintForRow(0)});
    dragImage->move(event->globalPosition().toPoint() - dragImage->rect().center());
    dragImage->show();
    const bool isDropAllowed = header.MarkDropPosition(event->globalPosition().toPoint()) >= 0;
    viewport()->setCursor(isDropAllowed || rect().contains(point) ? Qt::ArrowCursor : Qt::ForbiddenCursor);
}

void CReportSubItemListCtrl::mouseReleaseEvent(QMouseEvent* event) {
    QListWidget::mouseReleaseEvent(event);
    const int definition = dragImage ? dragged : -1;
    const int position =
        list && definition >= 0 ? list->GetHeaderCtrl().MarkDropPosition(event->globalPosition().toPoint()) : -1;
    EndDrag();
    if (position >= 0)
        list->ActivateColumn(definition, position);
}

void CReportSubItemListCtrl::keyPressEvent(QKeyEvent* event) {
    const QListWidgetItem* const entry = currentItem();
    if (event->key() == Qt::Key_Escape && dragImage)
        EndDrag();
    else if (list && entry && (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter))
        list->ActivateColumn(entry->data(Qt::UserRole).toInt(), list->GetColumns().GetShownCount());
    else
        QListWidget::keyPressEvent(event);
}

void CReportSubItemListCtrl::EndDrag() {
    dragged = -1;
    dragImage.reset();
    viewport()->unsetCursor();
    if (list)
        list->GetHeaderCtrl().ClearDropMark();
}
