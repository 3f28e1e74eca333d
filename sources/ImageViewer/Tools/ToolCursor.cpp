#include "ImageViewer/Tools/ToolCursor.h"

#include "Platform/Drawing/Picture.h"

#include <QPainter>

#include <map>

namespace {

QCursor MakeToolCursor(unsigned command, qreal devicePixelRatio) {
    const platform::Picture picture(command);
    const QPixmap drawing = picture.GetPixmap(picture.GetSize(), devicePixelRatio);
    QPixmap shadow = drawing;
    QPainter blackener(&shadow);
    blackener.setCompositionMode(QPainter::CompositionMode_SourceIn);
    blackener.fillRect(QRectF(QPointF(), picture.GetSize()), Qt::black);
    blackener.end();

    QPixmap cursor(drawing.size());
    cursor.setDevicePixelRatio(devicePixelRatio);
    cursor.fill(Qt::transparent);
    QPainter painter(&cursor);
    for (const int x : {-1, 0, 1})
        for (const int y : {-1, 0, 1})
            painter.drawPixmap(x, y, shadow);
    painter.drawPixmap(0, 0, drawing);
    painter.end();
    return QCursor(cursor);
}

} // namespace

const QCursor& GetToolCursor(unsigned command, qreal devicePixelRatio) {
    static std::map<std::pair<unsigned, qreal>, QCursor> cursors;
    const auto [entry, isNew] = cursors.try_emplace({command, devicePixelRatio});
    if (isNew)
        entry->second = MakeToolCursor(command, devicePixelRatio);
    return entry->second;
}
