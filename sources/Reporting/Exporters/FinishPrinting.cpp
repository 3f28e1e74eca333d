#include "Reporting/Exporters/FinishPrinting.h"

#include "Reporting/Exporters/DMExportErrorCode.h"

#include <QFile>
#include <QLibrary>
#include <QPrinter>

namespace {

bool IsWholePdf(QFile& file) {
    constexpr int endSize = 16;
    return file.open(QIODevice::ReadOnly) && file.seek(std::max<qint64>(file.size() - endSize, 0)) &&
           file.readAll().contains("%%EOF");
}

// CUPS remembers for each thread what its last request was answered, which was the job. Without CUPS there is no queue.
void CheckQueue(const QPrinter& printer) {
    const auto getStatus = reinterpret_cast<int (*)()>(QLibrary::resolve("cups", 2, "cupsLastError"));
    const auto getReason = reinterpret_cast<const char* (*)()>(QLibrary::resolve("cups", 2, "cupsLastErrorString"));
    constexpr int lastSuccess = 0xFF;
    if (getStatus && getReason && (getStatus() < 0 || getStatus() > lastSuccess))
        throw MakeExportException(DMExportErrorCode::NotQueued,
                                  printer.printerName().toStdString() + ": " + getReason());
}

} // namespace

void FinishPrinting(const QPrinter& printer, bool isDone) {
    QFile pdf(printer.outputFileName());
    const bool isForQueue = pdf.fileName().isEmpty();
    if (isForQueue && isDone)
        CheckQueue(printer);
    if (isForQueue || (isDone && IsWholePdf(pdf)))
        return;
    pdf.remove();
    if (isDone)
        throw MakeExportException(DMExportErrorCode::WriteFailed, pdf.fileName().toStdString());
}
