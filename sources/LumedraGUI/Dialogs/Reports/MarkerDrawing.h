#pragma once

#include "Reporting/MammoTechReport.h"

#include <QWidget>

// Both breasts with the markers of a technician. A click of the left button sets one, a click of the right button takes
// it away, unless the drawing is disabled.
class MarkerDrawing : public QWidget {
public:
    explicit MarkerDrawing(QWidget* parent);

    void SetMarkers(std::vector<DMMammoMarker>& shown) { markers = &shown; } // which the user changes

    static void Paint(QPainter& painter, const QRect& place, const std::vector<DMMammoMarker>& markers);

private:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void AddMarker(QPoint point);
    void RemoveMarker(QPoint point);

    std::vector<DMMammoMarker>* markers = nullptr;
};
