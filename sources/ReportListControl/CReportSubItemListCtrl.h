#pragma once

#include <QListWidget>
#include <QPointer>

#include <memory>

class CReportCtrl;

// The columns that a report list does not show. Dragging one onto the list's header, or Enter, shows it.
class CReportSubItemListCtrl : public QListWidget {
    Q_OBJECT

public:
    explicit CReportSubItemListCtrl(QWidget* parent = nullptr);
    ~CReportSubItemListCtrl() override;

    void Refill();

protected:
    bool event(QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    friend class CReportCtrl;
    void Bind(CReportCtrl* control); // null: it serves no list any more
    void EndDrag();

    QPointer<CReportCtrl> list;
    int dragged = -1; // column definition
    QPoint pressPoint;
    std::unique_ptr<QWidget> dragImage;
};
