#include "PixelPipeline/Painters/OutlinedText.h"

#include "PixelPipeline/Painters/Outline.h"
#include "Platform/Drawing.h"

#include <QPainter>
#include <QPixmapCache>

namespace {

void DrawLetters(QPainter& device, const std::string& text, const TextLooks& looks, POINT corner) {
    // The strokes of small letters are half transparent. Drawn twice, they stand out.
    constexpr int smallSize = 16;
    const int drawCount = looks.font.pixelSize() < smallSize ? 2 : 1;
    device.setFont(looks.font);
    DrawWithOutline(device, looks.color, looks.outlineColor, [&] {
        for (int i = 0; i < drawCount; ++i)
            platform::DrawText(device, text, corner);
    });
}

QString GetKey(const std::string& text, const TextLooks& looks) {
    return QStringLiteral("%1,%2,%3,%4")
        .arg(looks.font.key())
        .arg(looks.color)
        .arg(looks.outlineColor ? static_cast<int>(*looks.outlineColor) : -1)
        .arg(QString::fromStdString(text));
}

} // namespace

void DrawOutlinedText(QPainter& device, const std::string& text, const TextLooks& looks, const RECT& place) {
    const int margin = place.Height() / 4 + 1; // for the outline and for what sticks out of a letter's cell
    const QSize size(place.Width() + 2 * margin, place.Height() + 2 * margin);
    constexpr int mostWidth = 8192;
    if (size.width() > mostWidth)
        return DrawLetters(device, text, looks, {place.left, place.top});

    // Large letters take long to draw, so pictures of texts are kept.
    const QString key = GetKey(text, looks);
    QPixmap picture;
    if (!QPixmapCache::find(key, &picture)) {
        picture = QPixmap(size);
        picture.fill(Qt::transparent);
        QPainter painter(&picture);
        DrawLetters(painter, text, looks, {margin, margin});
        painter.end();
        QPixmapCache::insert(key, picture);
    }
    device.drawPixmap(place.left - margin, place.top - margin, picture);
}
