#include "Reporting/Exporters/DMGdiPlusFileExporter.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "Reporting/Exporters/ExportFiles.h"
#include "Reporting/Exporters/WriteGif.h"

#include <QImageWriter>

namespace {

struct Encoder {
    PictureFormat format;
    const char* printerType; // none has the first one
    const char* name;
    const char* extension;
};

constexpr Encoder encoders[] = {{PictureFormat::Bmp, "", "bmp", "BMP"},
                                {PictureFormat::Jpeg, "Jpeg", "jpeg", "JPG"},
                                {PictureFormat::Gif, "Gif", "gif", "GIF"},
                                {PictureFormat::Tiff, "Tiff", "tiff", "TIF"},
                                {PictureFormat::Png, "Png", "png", "PNG"}};

const Encoder& GetEncoder(PictureFormat format) {
    const auto* const found = std::ranges::find(encoders, format, &Encoder::format);
    if (found == std::end(encoders))
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Invalid image format\n");
    return *found;
}

} // namespace

std::optional<PictureFormat> DMGdiPlusFileExporter::FindFormat(const std::string& type) {
    const auto* const found = std::ranges::find(encoders, type, &Encoder::printerType);
    return type.empty() || found == std::end(encoders) ? std::nullopt : std::optional(found->format);
}

std::string DMGdiPlusFileExporter::GetExtension() const {
    return GetEncoder(format).extension;
}

void DMGdiPlusFileExporter::ExportBitmap(const QImage& page) {
    const char* const encoder = GetEncoder(format).name;
    if (format != PictureFormat::Gif && !QImageWriter::supportedImageFormats().contains(encoder))
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED,
                          std::string("Could not find encoder for MIME type image/") + encoder);
    WriteNewFile(MakeFile(GetExtension()), [&](QIODevice& file) {
        return format == PictureFormat::Gif ? WriteGif(page, file) : QImageWriter(&file, encoder).write(page);
    });
}
