#include "ImageViewer/Printing/FinishPdf.h"

#include "Reporting/Exporters/DMExportErrorCode.h"

#include <QFile>
#include <QPrinter>

namespace {

bool IsWholePdf(QFile& file) {
    constexpr int endSize = 16;
    return file.open(QIODevice::ReadOnly) && file.seek(std::max<qint64>(file.size() - endSize, 0)) &&
           file.readAll().contains("%%EOF");
}

} // namespace

void FinishPdf(const QPrinter& printer, bool isDone) {
    QFile pdf(printer.outputFileName());
    if (pdf.fileName().isEmpty() || (isDone && IsWholePdf(pdf)))
        return;
    pdf.remove();
    if (isDone)
        throw MakeExportException(DMExportErrorCode::WriteFailed, pdf.fileName().toStdString());
}
