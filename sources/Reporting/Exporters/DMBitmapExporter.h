#pragma once

#include "Reporting/Exporters/DMFileExporter.h"

// BMP files, uncompressed
class DMBitmapExporter : public DMFileExporter {
public:
    using DMFileExporter::DMFileExporter;

    std::string GetExtension() const override { return "bmp"; }

private:
    void WriteRaster(const QImage& page) override;
};
