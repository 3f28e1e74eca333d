#include "Reporting/Exporters/DMExporter.h"

#include "Platform/Dialogs/MessageBox.h"
#include "Platform/System/NativePath.h"
#include "Platform/System/SystemNames.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "Reporting/Exporters/DMBitmapExporter.h"
#include "Reporting/Exporters/DMDicomPrinter.h"
#include "Reporting/Exporters/DMExportErrorCode.h"
#include "Reporting/Exporters/DMGdiPlusFileExporter.h"
#include "Reporting/Exporters/DMWindowsPrinter.h"
#include "Reporting/Exporters/ExportFiles.h"
#include "Reporting/Exporters/RasterRows.h"

namespace {

std::string OrProgramName(std::string name) {
    return name.empty() ? DMExporter::GetProgramName() : name;
}

} // namespace

DMExporter::DMExporter(const DMPrinterConfiguration& configuration, int columns, int rows)
    : configuration(configuration),
      columns(columns),
      rows(rows),
      folder(configuration.path),
      owner(OrProgramName(platform::GetUserName())),
      station(OrProgramName(platform::GetComputerName())) {}

void DMExporter::ExportBitmap(const QImage& page) {
    if (HasKnownRows(page))
        WriteRaster(page);
    else
        platform::ShowMessageBox(platform::LoadString(text::PageNotSupported));
}

void DMExporter::WriteRaster(const QImage&) {
    throw MakeExportException(DMExportErrorCode::NotSupported, configuration.GetName() + "=" + configuration.type);
}

std::filesystem::path DMExporter::GetNativeFolder() const {
    return platform::NativePath(folder);
}

std::filesystem::path DMExporter::MakeFile(const std::string& extension) {
    const auto path = MakeNumberedFileName(GetNativeFolder(), baseFileName, extension);
    return files.emplace_back(path.empty() ? MakeTimestampFileName(GetNativeFolder(), extension) : path);
}

std::unique_ptr<DMExporter> CreateExporter(const DMPrinterConfiguration& configuration, int columns, int rows) {
    if (configuration.IsType("DICOM"))
        return std::make_unique<DMDicomPrinter>(configuration, columns, rows);
    if (configuration.IsType("Bitmap"))
        return std::make_unique<DMBitmapExporter>(configuration, columns, rows);
    if (configuration.IsType("Windows"))
        return std::make_unique<DMWindowsPrinter>(configuration, columns, rows);
    if (const auto format = DMGdiPlusFileExporter::FindFormat(configuration.type))
        return std::make_unique<DMGdiPlusFileExporter>(*format, configuration, columns, rows);
    throw MakeExportException(DMExportErrorCode::UnknownExporter, configuration.type);
}
