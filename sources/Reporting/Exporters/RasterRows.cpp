#include "Reporting/Exporters/RasterRows.h"

#include <QIODevice>
#include <QImage>

#include <cstring>

namespace {

// In memory, the first three bytes are blue, green and red.
int CountBytesPerPixel(const QImage& page) {
    switch (page.format()) {
    case QImage::Format_Grayscale8:
    case QImage::Format_Indexed8:
        return 1;
    case QImage::Format_BGR888:
        return 3;
    case QImage::Format_RGB32:
    case QImage::Format_ARGB32:
    case QImage::Format_ARGB32_Premultiplied:
        return 4;
    default:
        return 0;
    }
}

void ConvertRow(const uchar* source, int bytesPerPixel, int width, bool colour, uchar* target) {
    for (const uchar* const end = source + width * bytesPerPixel; source != end; source += bytesPerPixel) {
        const int blue = source[0], green = source[bytesPerPixel > 1 ? 1 : 0], red = source[bytesPerPixel > 1 ? 2 : 0];
        if (colour) {
            *target++ = static_cast<uchar>(blue);
            *target++ = static_cast<uchar>(green);
            *target++ = static_cast<uchar>(red);
        } else {
            *target++ = static_cast<uchar>((green * 59 + red * 30 + blue * 11) / 100);
        }
    }
}

} // namespace

bool HasKnownRows(const QImage& page) {
    return CountBytesPerPixel(page) > 0;
}

bool WriteRows(QIODevice& file, const QImage& page, const RasterRows& rows) {
    std::vector<uchar> row(static_cast<std::size_t>(rows.bytesPerRow));
    for (int i = 0; i < page.height(); ++i) {
        ConvertRow(page.constScanLine(rows.bottomUp ? page.height() - 1 - i : i), CountBytesPerPixel(page), rows.width,
                   rows.colour, row.data());
        if (file.write(reinterpret_cast<const char*>(row.data()), rows.bytesPerRow) != rows.bytesPerRow)
            return false;
    }
    return true;
}
