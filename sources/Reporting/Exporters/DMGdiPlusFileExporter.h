#pragma once

#include "Reporting/Exporters/DMFileExporter.h"

#include <optional>

enum class PictureFormat { Bmp = 0, Jpeg = 1, Gif = 2, Tiff = 3, Png = 4 };

// Picture files that an encoder writes, with the encoder's own settings.
class DMGdiPlusFileExporter : public DMFileExporter {
public:
    DMGdiPlusFileExporter(PictureFormat format, const DMPrinterConfiguration& configuration, int columns, int rows)
        : DMFileExporter(configuration, columns, rows), format(format) {}

    static std::optional<PictureFormat> FindFormat(const std::string& type); // of a printer

    std::string GetExtension() const override;
    void ExportBitmap(const QImage& page) override;

private:
    const PictureFormat format;
};
