#include "Reporting/Exporters/DMDicomPrinter.h"

#include "Reporting/Exporters/DMExportErrorCode.h"
#include "Reporting/Exporters/ExportFiles.h"
#include "Reporting/Exporters/RasterRows.h"

#include <QDataStream>
#include <QDateTime>
#include <QFile>
#include <QImage>

namespace {

// The spooler reads line by line.
std::string MakeLine(const std::string& key, std::string value) {
    std::ranges::replace_if(
        value, [](char character) { return character == '\r' || character == '\n'; }, ' ');
    return key + "=" + value + "\r\n";
}

std::string MakeOptionalLine(const std::string& key, const std::string& value) {
    return value.empty() ? "" : MakeLine(key, value);
}

std::string MakeDensityLine(const std::string& key, int density) {
    return density == -1 ? "" : MakeLine(key, std::to_string(density));
}

const char* ToYesOrNo(bool value) {
    return value ? "YES" : "NO";
}

} // namespace

std::string DMDicomPrinter::DescribeJob() const {
    const DMPrinterConfiguration& printer = GetConfiguration();
    const QDateTime now = QDateTime::currentDateTime();
    const std::string destination; // the spooler's own
    return "[JOB]\r\n" + MakeLine("LABEL", GetLabel()) + MakeLine("OWNER", GetOwner()) +
           MakeLine("ADDRESS", GetStation()) + MakeLine("STATUS", "BUILDING") + MakeLine("ERROR", "NONE") +
           MakeLine("IDENT", destination) + MakeLine("TYPE", "PRINT") + MakeLine("NAME", GetLabel()) +
           MakeLine("PID", GetProgramName()) + MakeLine("DATE", now.toString("yyyyMMdd").toStdString()) +
           MakeLine("TIME", now.toString("HHmmss").toStdString()) + MakeLine("DESTINATION", destination) +
           MakeLine("IP", printer.ipAddress) + MakeLine("AE", printer.aeTitle) +
           MakeLine("FILMSIZE", printer.filmSize) + MakeLine("PORT", std::to_string(printer.port)) +
           MakeOptionalLine("PRIORITY", printer.priority) + MakeOptionalLine("CONFIGDATA", printer.configData) +
           MakeOptionalLine("SMOOTHING", printer.smoothing) + MakeOptionalLine("MAGNIFICATION", printer.magnification) +
           MakeOptionalLine("ORIENTATION", printer.orientation) + MakeOptionalLine("EMPTYIMAGE", printer.emptyImage) +
           MakeOptionalLine("BORDER", printer.border) + MakeLine("TRIM", ToYesOrNo(printer.trim)) +
           MakeLine("COLOR", ToYesOrNo(printer.colour)) + MakeDensityLine("MAXDENSITY", printer.maxDensity) +
           MakeDensityLine("MINDENSITY", printer.minDensity) + "\r\n\r\n[FILM1]\r\n\r\n" + MakeLine("PRINTED", "NO") +
           MakeLine("WIDTH", "1") + MakeLine("HEIGHT", "1") + MakeLine("LABEL", GetLabel());
}

void DMDicomPrinter::StartJob() {
    pictures.clear();
    jobFile = MakeTimestampFileName(GetNativeFolder(), "JXX", DMExportErrorCode::JobFileNotCreated);
    Append(DescribeJob(), DMExportErrorCode::JobFileNotCreated);
}

void DMDicomPrinter::Append(const std::string& lines, const DMErrorCode& failure) {
    QFile file(QString::fromStdString(jobFile.string()));
    if (!file.open(QIODevice::WriteOnly | QIODevice::Append | QIODevice::ExistingOnly) ||
        file.write(lines.data(), static_cast<qint64>(lines.size())) < 0 || !file.flush())
        throw MakeExportException(failure, jobFile.string() + "\n" + file.errorString().toStdString());
}

void DMDicomPrinter::WriteRaster(const QImage& page) {
    const int width = page.width() / 2 * 2;
    const RasterRows rows{.colour = IsColour(), .width = width, .bytesPerRow = width * (IsColour() ? 3 : 1)};
    pictures.push_back(MakeTimestampFileName(GetNativeFolder(), "IMG"));
    WriteNewFile(pictures.back(), [&](QIODevice& file) {
        QDataStream header(&file);
        header.setByteOrder(QDataStream::LittleEndian);
        header << quint64(0) << quint16(width) << quint16(page.height()) << quint32(0) << quint16(0);
        return header.status() == QDataStream::Ok && WriteRows(file, page, rows);
    });
    Append(MakeLine("IMAGE" + std::to_string(pictures.size()), pictures.back().filename().string()),
           DMExportErrorCode::JobFileNotReopened);
}

void DMDicomPrinter::EndJob() {
    RenameToTimestampName(GetNativeFolder(), jobFile, "JOB");
}

void DMDicomPrinter::AbortJob() {
    std::error_code goneAlready;
    for (const auto& picture : pictures)
        std::filesystem::remove(picture, goneAlready);
    std::filesystem::remove(jobFile, goneAlready);
}
