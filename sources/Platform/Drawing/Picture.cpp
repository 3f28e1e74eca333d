#include "Platform/Drawing/Picture.h"

#include "Platform/Commands/ShownCommands.h"

#include <QIconEngine>
#include <QPainter>
#include <QPainterPath>
#include <QPixmapCache>
#include <QSvgRenderer>

#include <algorithm>
#include <functional>

namespace platform {

namespace {

struct Entry {
    unsigned number;
    std::string_view drawings; // parted by blanks
};

constexpr Entry entries[] = {
#include "../../../resources/pictures.inc"
};

static_assert(std::ranges::adjacent_find(entries, std::greater_equal<>(), &Entry::number) == std::end(entries),
              "resources/pictures.inc is sorted by number, and each number stands there once");

constexpr std::string_view noDrawing = "-";
constexpr char badgeMark = '+';

// Badges are drawn in the lower right quarter; the picture below keeps clear of it.
constexpr qreal badgeShare = 0.5;

constexpr qreal disabledOpacity = 0.35;

std::string_view DrawingsOf(unsigned number) {
    const auto entry = std::ranges::lower_bound(entries, number, {}, &Entry::number);
    const bool isFound = entry != std::end(entries) && entry->number == number;
    return isFound ? entry->drawings : FindShownCommand(number).picture;
}

// Takes the part before the mark off the text.
std::string_view TakeUntil(char mark, std::string_view& text) {
    const auto part = text.substr(0, text.find(mark));
    text.remove_prefix(std::min(part.size() + 1, text.size()));
    return part;
}

QString FileOf(std::string_view drawing) {
    return ":/pictures/" + QString::fromUtf8(drawing.data(), qsizetype(drawing.size())) + ".svg";
}

void PaintFile(QPainter& painter, const QRectF& rect, std::string_view drawing, Qt::AspectRatioMode mode) {
    QSvgRenderer renderer(FileOf(drawing));
    QRectF page(QPointF(), QSizeF(renderer.defaultSize()).scaled(rect.size(), mode));
    page.moveCenter(rect.center());
    painter.save();
    painter.setClipRect(page, Qt::IntersectClip); // what a drawing has beyond its edges is not to be seen
    renderer.render(&painter, page);
    painter.restore();
}

QPainterPath AllButTheBadge(const QRectF& rect) {
    QPainterPath all, badge;
    all.addRect(rect);
    badge.addRect(QRectF(rect.center(), rect.size() * badgeShare));
    return all - badge;
}

class PictureIconEngine : public QIconEngine {
public:
    explicit PictureIconEngine(const Picture& shown) : picture(shown) {}

    QIconEngine* clone() const override { return new PictureIconEngine(*this); }

    void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State state) override {
        const qreal ratio = painter->device()->devicePixelRatio();
        auto drawn = pixmap((QSizeF(rect.size()) * ratio).toSize(), mode, state);
        drawn.setDevicePixelRatio(ratio);
        painter->drawPixmap(rect.topLeft(), drawn);
    }

    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State) override {
        const auto plain = picture.GetPixmap(size);
        if (mode != QIcon::Disabled)
            return plain;
        QPixmap faint(size);
        faint.fill(Qt::transparent);
        QPainter painter(&faint);
        painter.setOpacity(disabledOpacity);
        painter.drawPixmap(0, 0, plain);
        return faint;
    }

private:
    Picture picture;
};

} // namespace

Picture::Picture(unsigned number, int index) {
    if (index < 0 || index >= CountImages(number))
        return;
    auto drawings = DrawingsOf(number);
    while (index-- > 0)
        TakeUntil(' ', drawings);
    const auto found = TakeUntil(' ', drawings);
    if (found != noDrawing)
        drawing = found;
}

int Picture::CountImages(unsigned number) {
    const auto drawings = DrawingsOf(number);
    return drawings.empty() ? 0 : int(std::ranges::count(drawings, ' ')) + 1;
}

QSize Picture::GetSize() const {
    return IsNull() ? QSize() : QSvgRenderer(FileOf(drawing.substr(0, drawing.find(badgeMark)))).defaultSize();
}

void Picture::Paint(QPainter& painter, const QRectF& rect, Qt::AspectRatioMode mode) const {
    if (IsNull())
        return;
    auto badge = drawing;
    const auto main = TakeUntil(badgeMark, badge);
    if (badge.empty()) {
        PaintFile(painter, rect, main, mode);
        return;
    }
    painter.save();
    painter.setClipPath(AllButTheBadge(rect), Qt::IntersectClip);
    PaintFile(painter, rect, main, mode);
    painter.restore();
    PaintFile(painter, rect, badge, mode);
}

QPixmap Picture::GetPixmap(QSize size, qreal devicePixelRatio) const {
    const QSize pixels = (QSizeF(size) * devicePixelRatio).toSize();
    if (IsNull() || pixels.isEmpty())
        return {};
    const auto key = FileOf(drawing) + QString::asprintf("@%dx%d", pixels.width(), pixels.height());
    QPixmap pixmap;
    if (!QPixmapCache::find(key, &pixmap)) {
        pixmap = QPixmap(pixels);
        pixmap.fill(Qt::transparent);
        QPainter painter(&pixmap);
        painter.setRenderHint(QPainter::Antialiasing);
        Paint(painter, QRectF(QPointF(), pixels));
        painter.end();
        QPixmapCache::insert(key, pixmap);
    }
    pixmap.setDevicePixelRatio(devicePixelRatio);
    return pixmap;
}

QIcon Picture::GetIcon() const {
    return IsNull() ? QIcon() : QIcon(new PictureIconEngine(*this));
}

QCursor Picture::GetCursor(qreal devicePixelRatio) const {
    return IsNull() ? QCursor() : QCursor(GetPixmap(GetSize(), devicePixelRatio));
}

} // namespace platform
