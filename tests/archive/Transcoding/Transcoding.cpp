#include "archive/Transcoding/Transcoding.h"

#include "archive/Transcoding/Jpeg2000.h"

#include <dcmtk/dcmdata/dcpixel.h>
#include <dcmtk/dcmdata/dcpixseq.h>
#include <dcmtk/dcmdata/dcpxitem.h>
#include <dcmtk/dcmdata/dcrledrg.h>
#include <dcmtk/dcmjpeg/djdecode.h>
#include <dcmtk/dcmjpls/djdecode.h>

#include <numeric>

namespace archive {

namespace {

bool IsJpeg2000(E_TransferSyntax transferSyntax) {
    return transferSyntax == EXS_JPEG2000LosslessOnly || transferSyntax == EXS_JPEG2000;
}

// Of the pixel data; nothing when it is of a kind that the codec does not know.
std::optional<FrameFormat> ReadFormat(DcmDataset& data) {
    const auto number = [&](const DcmTagKey& tag, Uint16 missing) {
        Uint16 value = missing;
        data.findAndGetUint16(tag, value);
        return value;
    };
    const auto bitsAllocated = number(DCM_BitsAllocated, 0);
    const FrameFormat format{.rows = number(DCM_Rows, 0),
                             .columns = number(DCM_Columns, 0),
                             .samples = number(DCM_SamplesPerPixel, 1),
                             .bytesPerSample = bitsAllocated / 8U,
                             .bitsStored = number(DCM_BitsStored, bitsAllocated),
                             .isSigned = number(DCM_PixelRepresentation, 0) == 1,
                             .inPlanes = number(DCM_PlanarConfiguration, 0) == 1};
    const bool known = (bitsAllocated == 8 || bitsAllocated == 16) && format.Size() > 0 && format.bitsStored > 0 &&
                       format.bitsStored <= bitsAllocated;
    return known ? std::optional(format) : std::nullopt;
}

std::size_t CountFrames(DcmDataset& data) {
    Sint32 frames = 1;
    data.findAndGetSint32(DCM_NumberOfFrames, frames);
    return static_cast<std::size_t>(std::max(frames, 1));
}

DcmPixelData* FindPixels(DcmDataset& data) {
    DcmElement* element = nullptr;
    data.findAndGetElement(DCM_PixelData, element);
    return dynamic_cast<DcmPixelData*>(element);
}

using Bytes = std::vector<std::uint8_t>;

// The code stream of each frame: one item, or all items together when there is only one frame. The first item is a
// table of places.
std::vector<Bytes> ReadStreams(DcmPixelSequence& sequence, std::size_t frames) {
    std::vector<Bytes> streams;
    for (unsigned long i = 1; i < sequence.card(); ++i) {
        DcmPixelItem* item = nullptr;
        Uint8* bytes = nullptr;
        if (sequence.getItem(item, i).bad() || item->getUint8Array(bytes).bad())
            return {};
        if (frames > 1 || streams.empty())
            streams.emplace_back();
        streams.back().insert(streams.back().end(), bytes, bytes + item->getLength());
    }
    return streams;
}

bool DecodePixels(DcmDataset& data) {
    auto format = ReadFormat(data);
    const auto frames = CountFrames(data);
    auto* pixels = FindPixels(data);
    DcmPixelSequence* sequence = nullptr;
    if (!format || pixels->getEncapsulatedRepresentation(data.getCurrentXfer(), nullptr, sequence).bad())
        return false;
    const auto streams = ReadStreams(*sequence, frames);
    if (streams.size() != frames)
        return false;
    format->inPlanes = false;
    const auto size = format->Size() * frames;
    auto decoded = std::make_unique<DcmPixelData>(DCM_PixelData);
    Uint16* words = nullptr;
    if (size > DCM_UndefinedLength / 2 || decoded->createUint16Array(static_cast<Uint32>((size + 1) / 2), words).bad())
        return false;
    const std::span all(reinterpret_cast<std::uint8_t*>(words), size);
    for (std::size_t i = 0; i < frames; ++i)
        if (!DecodeJpeg2000(streams[i], *format, all.subspan(i * format->Size(), format->Size())))
            return false;
    data.insert(decoded.release(), OFTrue);
    if (format->samples > 1) {
        data.putAndInsertUint16(DCM_PlanarConfiguration, 0);
        data.putAndInsertString(DCM_PhotometricInterpretation, "RGB");
    }
    return true;
}

bool EncodePixels(DcmDataset& data, E_TransferSyntax wanted) {
    const auto format = ReadFormat(data);
    const auto frames = CountFrames(data);
    auto* pixels = FindPixels(data);
    Uint8* bytes = nullptr;
    if (!format || pixels->getUint8Array(bytes).bad() || pixels->getLength() < format->Size() * frames)
        return false;
    auto sequence = std::make_unique<DcmPixelSequence>(DCM_PixelSequenceTag);
    auto* table = new DcmPixelItem(DCM_PixelItemTag);
    sequence->insert(table);
    DcmOffsetList places;
    for (std::size_t i = 0; i < frames; ++i) {
        auto stream = EncodeJpeg2000({bytes + i * format->Size(), format->Size()}, *format);
        if (stream.empty() ||
            sequence->storeCompressedFrame(places, stream.data(), static_cast<Uint32>(stream.size()), 0).bad())
            return false;
    }
    if (table->createOffsetTable(places).bad())
        return false;
    pixels->putOriginalRepresentation(wanted, nullptr, sequence.release());
    if (format->samples > 1)
        data.putAndInsertUint16(DCM_PlanarConfiguration, 0); // the only arrangement that compressed images have
    return true;
}

} // namespace

void RegisterDecoders() {
    DJDecoderRegistration::registerCodecs();
    DJLSDecoderRegistration::registerCodecs();
    DcmRLEDecoderRegistration::registerCodecs();
}

void ReleaseDecoders() {
    DcmRLEDecoderRegistration::cleanup();
    DJLSDecoderRegistration::cleanup();
    DJDecoderRegistration::cleanup();
}

bool Transcode(DcmDataset& data, E_TransferSyntax wanted) {
    if (!FindPixels(data) || data.canWriteXfer(wanted))
        return true;
    if (IsJpeg2000(data.getCurrentXfer())) {
        if (!DecodePixels(data))
            return false;
    } else if (data.chooseRepresentation(EXS_LittleEndianExplicit, nullptr).bad()) {
        return false;
    }
    if (IsJpeg2000(wanted) && !EncodePixels(data, wanted))
        return false;
    return data.canWriteXfer(wanted);
}

} // namespace archive
