#pragma once

#include <QCursor>
#include <QIcon>
#include <QPixmap>
#include <QSize>

#include <string_view>

class QPainter;
class QRectF;

namespace platform {

// A picture of the program, named by its own number or by that of the command it stands for. It is drawn anew for each
// size and screen scale, so it is always sharp. resources/pictures.inc says which drawing belongs to which number, and
// resources/commands.inc to which command.
class Picture {
public:
    // Some numbers name a strip of several images: index counts them from 0.
    explicit Picture(unsigned number, int index = 0);

    static int CountImages(unsigned number);

    bool IsNull() const { return drawing.empty(); } // there is no such picture, or the strip has none at this place
    QSize GetSize() const;                          // the size it was designed for

    // Any painter will do, also a printer's. Without its proportions the picture fills the whole rectangle.
    void Paint(QPainter& painter, const QRectF& rect, Qt::AspectRatioMode mode = Qt::KeepAspectRatio) const;

    QPixmap GetPixmap(QSize size, qreal devicePixelRatio = 1) const;
    QIcon GetIcon() const;
    QCursor GetCursor(qreal devicePixelRatio = 1) const; // the centre is the hot spot

private:
    std::string_view drawing;
};

} // namespace platform
