#include "Reporting/Exporters/DMBitmapExporter.h"

#include "Reporting/Exporters/ExportFiles.h"
#include "Reporting/Exporters/RasterRows.h"

#include <QDataStream>
#include <QImage>

namespace {

bool WriteHeader(QIODevice& file, const QImage& page, const RasterRows& rows) {
    constexpr quint32 headerSize = 54, informationSize = 40;
    const quint32 paletteEntries = rows.colour ? 1 : 256;
    const quint32 pixelOffset = headerSize + 4 * paletteEntries;
    const auto pixelBytes = static_cast<quint32>(rows.bytesPerRow) * static_cast<quint32>(page.height());
    QDataStream header(&file);
    header.setByteOrder(QDataStream::LittleEndian);
    header << quint8('B') << quint8('M') << pixelOffset + pixelBytes << quint32(0) << pixelOffset;
    header << informationSize << qint32(page.width()) << qint32(page.height()) << quint16(1)
           << quint16(rows.colour ? 24 : 8) << quint32(0) << pixelBytes;
    header << quint64(0) << quint64(0); // no resolution, and all colours are used
    for (quint32 gray = 0; gray < paletteEntries; ++gray)
        header << gray * 0x010101U;
    return header.status() == QDataStream::Ok;
}

} // namespace

void DMBitmapExporter::WriteRaster(const QImage& page) {
    constexpr int alignment = 4;
    const int rowBytes = page.width() * (IsColour() ? 3 : 1);
    const RasterRows rows{.colour = IsColour(),
                          .width = page.width(),
                          .bytesPerRow = (rowBytes + alignment - 1) / alignment * alignment,
                          .bottomUp = true};
    WriteNewFile(MakeFile(GetExtension()),
                 [&](QIODevice& file) { return WriteHeader(file, page, rows) && WriteRows(file, page, rows); });
}
