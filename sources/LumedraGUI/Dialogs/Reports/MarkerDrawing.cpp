#include "LumedraGUI/Dialogs/Reports/MarkerDrawing.h"

#include "LumedraGUI/Dialogs/Reports/DMMarkerType.h"
#include "Platform/Drawing/Picture.h"

#include <QMouseEvent>
#include <QPainter>

namespace {

const platform::Picture& GetDrawing() {
    static const platform::Picture drawing(5008);
    return drawing;
}

QPoint GetPlace(const DMMammoMarker& marker, const QRect& drawing) {
    return drawing.topLeft() + QPoint(marker.x * drawing.width() / 100, marker.y * drawing.height() / 100);
}

} // namespace

MarkerDrawing::MarkerDrawing(QWidget* parent) : QWidget(parent) {
    setMinimumSize(GetDrawing().GetSize());
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
}

void MarkerDrawing::Paint(QPainter& painter, const QRect& place, const std::vector<DMMammoMarker>& markers) {
    GetDrawing().Paint(painter, place, Qt::IgnoreAspectRatio);
    painter.save();
    QFont font = painter.font();
    font.setBold(true);
    painter.setFont(font);
    painter.setPen(Qt::black);
    for (const DMMammoMarker& marker : markers) {
        QRect letter = painter.fontMetrics().boundingRect(QChar(marker.kind));
        letter.moveCenter(GetPlace(marker, place));
        painter.drawText(letter, Qt::AlignCenter | Qt::TextDontClip, QString(QChar(marker.kind)));
    }
    painter.restore();
}

void MarkerDrawing::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    Paint(painter, rect(), *markers);
}

void MarkerDrawing::mousePressEvent(QMouseEvent* event) {
    if (event->button() == Qt::LeftButton)
        AddMarker(event->pos());
    else if (event->button() == Qt::RightButton)
        RemoveMarker(event->pos());
}

void MarkerDrawing::AddMarker(QPoint point) {
    DMMarkerType type(this);
    if (type.DoModal() != platform::IDOK)
        return;
    markers->push_back({.x = point.x() * 100 / width(), .y = point.y() * 100 / height(), .kind = type.GetLetter()});
    update();
}

void MarkerDrawing::RemoveMarker(QPoint point) {
    constexpr int reach = 10;
    const auto found = std::ranges::find_if(*markers, [&](const DMMammoMarker& marker) {
        return QRect(GetPlace(marker, rect()) - QPoint(reach, reach), QSize(2 * reach, 2 * reach)).contains(point);
    });
    if (found != markers->end())
        markers->erase(found);
    update();
}
