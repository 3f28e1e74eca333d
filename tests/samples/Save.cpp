#include "archive/Transcoding/Transcoding.h"
#include "samples/Header.h"

#include <stdexcept>

namespace samples {

namespace {

E_TransferSyntax TransferSyntax(Encoding encoding) {
    switch (encoding) {
    case Encoding::ImplicitLittleEndian:
        return EXS_LittleEndianImplicit;
    case Encoding::Jpeg2000Lossless:
        return EXS_JPEG2000LosslessOnly;
    default:
        return EXS_LittleEndianExplicit;
    }
}

} // namespace

void Save(DcmDataset& dataset, const std::filesystem::path& path, Encoding encoding) {
    const E_TransferSyntax syntax = TransferSyntax(encoding);
    if (!archive::Transcode(dataset, syntax))
        throw std::runtime_error(path.string() + ": the pixels cannot be transcoded");
    DcmFileFormat file(&dataset, false);
    const OFCondition result = file.saveFile(path.c_str(), syntax);
    file.getAndRemoveDataset(); // it belongs to the caller
    if (result.bad())
        throw std::runtime_error(path.string() + ": " + result.text());
}

std::filesystem::path Save(const std::vector<Images>& examinations, const std::filesystem::path& folder) {
    std::filesystem::create_directory(folder);
    int number = 0;
    for (const Images& images : examinations)
        for (const ImageMaker& makeImage : images)
            Save(*makeImage(), folder / std::to_string(++number));
    return folder;
}

} // namespace samples
