#include "samples/Header.h"
#include "samples/Jpeg2000.h"

#include <dcmtk/dcmdata/dcpxitem.h>

#include <stdexcept>

namespace samples {

namespace {

E_TransferSyntax TransferSyntax(Encoding encoding) {
    switch (encoding) {
    case Encoding::ImplicitLittleEndian:
        return EXS_LittleEndianImplicit;
    case Encoding::Jpeg2000Lossless:
        return EXS_JPEG2000LosslessOnly;
    case Encoding::Jpeg2000:
        return EXS_JPEG2000;
    default:
        return EXS_LittleEndianExplicit;
    }
}

int Number(DcmDataset& dataset, const DcmTagKey& tag) {
    Uint16 value = 0;
    Check(dataset.findAndGetUint16(tag, value));
    return value;
}

std::span<const std::uint8_t> Pixels(DcmDataset& dataset, int bitsAllocated) {
    unsigned long count = 0;
    if (bitsAllocated == 8) {
        const Uint8* bytes = nullptr;
        Check(dataset.findAndGetUint8Array(DCM_PixelData, bytes, &count));
        return {bytes, count};
    }
    const Uint16* words = nullptr;
    Check(dataset.findAndGetUint16Array(DCM_PixelData, words, &count));
    return {reinterpret_cast<const std::uint8_t*>(words), count * 2};
}

} // namespace

void Compress(DcmDataset& dataset, Encoding encoding) {
    const bool lossless = encoding == Encoding::Jpeg2000Lossless;
    const int bitsAllocated = Number(dataset, DCM_BitsAllocated);
    Frame frame{Number(dataset, DCM_Columns),
                Number(dataset, DCM_Rows),
                Number(dataset, DCM_SamplesPerPixel),
                Number(dataset, DCM_BitsStored),
                {}};
    const auto pixels = Pixels(dataset, bitsAllocated);
    const std::size_t frameSize = static_cast<std::size_t>(frame.columns) * static_cast<std::size_t>(frame.rows) *
                                  static_cast<std::size_t>(frame.samples * bitsAllocated / 8);

    auto sequence = std::make_unique<DcmPixelSequence>(DcmTag(DCM_PixelData, EVR_OB));
    Check(sequence->insert(new DcmPixelItem(DcmTag(DCM_ItemTag, EVR_OB)))); // the offset table; the sequence's own
    DcmOffsetList offsets;
    std::size_t compressedSize = 0;
    for (std::size_t start = 0; start + frameSize <= pixels.size(); start += frameSize) {
        frame.bytes = pixels.subspan(start, frameSize);
        auto bytes = EncodeJpeg2000(frame, lossless);
        compressedSize += bytes.size();
        Check(sequence->storeCompressedFrame(offsets, bytes.data(), static_cast<Uint32>(bytes.size()), 0));
    }
    DcmPixelItem* table = nullptr;
    Check(sequence->getItem(table, 0));
    Check(table->createOffsetTable(offsets));

    if (!lossless)
        Put(dataset, {{DCM_LossyImageCompression, "01"},
                      {DCM_LossyImageCompressionRatio,
                       Decimal(static_cast<double>(pixels.size()) / static_cast<double>(compressedSize))},
                      {DCM_LossyImageCompressionMethod, "ISO_15444_1"}});
    if (frame.samples == 3)
        Put(dataset, {{DCM_PhotometricInterpretation, lossless ? "YBR_RCT" : "YBR_ICT"}});

    const E_TransferSyntax syntax = TransferSyntax(encoding);
    auto compressed = std::make_unique<DcmPixelData>(DcmTag(DCM_PixelData, EVR_OB));
    compressed->putOriginalRepresentation(syntax, nullptr, sequence.release());
    Check(dataset.insert(compressed.release(), true));
    Check(dataset.chooseRepresentation(syntax, nullptr));
    dataset.updateOriginalXfer();
}

void Save(DcmDataset& dataset, const std::filesystem::path& path, Encoding encoding) {
    const E_TransferSyntax syntax = TransferSyntax(encoding);
    if (DcmXfer(syntax).isEncapsulated())
        Compress(dataset, encoding);
    DcmFileFormat file(&dataset, false);
    const OFCondition result = file.saveFile(path.c_str(), syntax);
    file.getAndRemoveDataset(); // it belongs to the caller
    if (result.bad())
        throw std::runtime_error(path.string() + ": " + result.text());
}

} // namespace samples
