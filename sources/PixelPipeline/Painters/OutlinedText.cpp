#include "PixelPipeline/Painters/OutlinedText.h"

#include "Platform/Drawing/Drawing.h"

#include <QCache>
#include <QImage>
#include <QPainter>

namespace {

void DrawLetters(QPainter& device, const std::string& text, const TextLooks& looks, POINT corner) {
    // The strokes of small letters are half transparent. Drawn twice, they stand out.
    constexpr int smallSize = 16;
    const int drawCount = looks.font.pixelSize() < smallSize ? 2 : 1;
    device.setFont(looks.font);
    DrawWithOutline(device, looks.color, looks.outline, [&] {
        for (int i = 0; i < drawCount; ++i)
            platform::DrawText(device, text, corner);
    });
}

QImage MakePicture(const std::string& text, const TextLooks& looks, QSize size, int margin) {
    QImage picture(size, QImage::Format_ARGB32_Premultiplied);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    DrawLetters(painter, text, looks, {margin, margin});
    return picture;
}

QString GetKey(const std::string& text, const TextLooks& looks) {
    return QStringLiteral("%1,%2,%3,%4,%5")
        .arg(looks.font.key())
        .arg(looks.color)
        .arg(looks.outline.color ? static_cast<int>(*looks.outline.color) : -1)
        .arg(looks.outline.width)
        .arg(QString::fromStdString(text));
}

} // namespace

void DrawOutlinedText(QPainter& device, const std::string& text, const TextLooks& looks, const RECT& place) {
    // For the outline and for what sticks out of a letter's cell.
    const int margin = place.Height() / 4 + looks.outline.width;
    const QSize size(place.Width() + 2 * margin, place.Height() + 2 * margin);
    const std::int64_t byteCount = std::int64_t{4} * size.width() * size.height();
    constexpr int mostBytesOfOne = 4 << 20, mostBytes = 64 << 20;
    if (byteCount > mostBytesOfOne)
        return DrawLetters(device, text, looks, {place.left, place.top});

    // Large letters take long to draw, so pictures of texts are kept: enough for a few large views.
    static QCache<QString, QImage> pictures(mostBytes);
    const QString key = GetKey(text, looks);
    if (!pictures.contains(key))
        pictures.insert(key, new QImage(MakePicture(text, looks, size, margin)), byteCount);
    device.drawImage(place.left - margin, place.top - margin, *pictures[key]);
}
