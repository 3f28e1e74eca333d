#include "DicomDataModel/Codecs/DMPixelData.h"

#include "DicomDataModel/Codecs/PixelRefusal.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "LumedraInfrastructure/Errors/Log.h"

#include <dcmtk/dcmdata/dcdatset.h>
#include <dcmtk/dcmdata/dcdeftag.h>
#include <dcmtk/dcmdata/dcpixseq.h>
#include <dcmtk/dcmdata/dcpxitem.h>

#include <cstring>
#include <future>
#include <thread>

namespace {

std::uint16_t ReadWord(DcmDataset& dataset, const DcmTagKey& tag) {
    Uint16 word = 0;
    Sint32 number = 0;
    if (dataset.findAndGetUint16(tag, word).bad() && dataset.findAndGetSint32(tag, number).good())
        word = static_cast<Uint16>(number);
    return word;
}

DMPixelModule ReadPixelModule(DcmDataset& dataset) {
    DMPixelModule pixels;
    pixels.columns = ReadWord(dataset, DCM_Columns);
    pixels.rows = ReadWord(dataset, DCM_Rows);
    pixels.samplesPerPixel = ReadWord(dataset, DCM_SamplesPerPixel);
    pixels.planarConfiguration = ReadWord(dataset, DCM_PlanarConfiguration);
    pixels.bitsAllocated = ReadWord(dataset, DCM_BitsAllocated);
    pixels.bitsStored = ReadWord(dataset, DCM_BitsStored);
    pixels.highBit = ReadWord(dataset, DCM_HighBit);
    pixels.pixelRepresentation = ReadWord(dataset, DCM_PixelRepresentation);
    Sint32 frames = 0;
    if (dataset.findAndGetSint32(DCM_NumberOfFrames, frames).good() && frames > 0)
        pixels.numberOfFrames = static_cast<std::uint32_t>(frames);
    return pixels;
}

// The first item of the sequence tells where each frame begins, or nothing. Some writers leave it out.
bool HasOffsetTable(DcmPixelSequence& sequence, std::uint32_t frames) {
    DcmPixelItem* item = nullptr;
    return sequence.getItem(item, 0).good() && (item->getLength() == 0 || item->getLength() == 4ull * frames);
}

bool HasEndMarker(DMPixelData::Fragment fragment) {
    return fragment.size() >= 2 && fragment[fragment.size() - 2] == 0xFF && fragment.back() == 0xD9;
}

DcmPixelData* FindPixelData(DcmDataset& dataset) {
    DcmElement* element = nullptr;
    return dataset.findAndGetElement(DCM_PixelData, element).good() ? dynamic_cast<DcmPixelData*>(element) : nullptr;
}

[[noreturn]] void Refuse(const std::string& reason) {
    throw DMException(DMDicomErrorCode::JPEG2000_DECOMPRESSION, reason);
}

} // namespace

DMPixelData::DMPixelData(const DcmPixelData& replaced, DcmDataset& parent, DMCodecId targetCodec)
    : DcmPixelData(replaced),
      pixels(ReadPixelModule(parent)),
      sourceCodec(targetCodec == DMCodecId::Unset ? GetCodecIdOfDataset(parent) : targetCodec),
      targetCodec(targetCodec) {
    const DcmXfer syntax(parent.getOriginalXfer());
    if (!syntax.isEncapsulated() || getEncapsulatedRepresentation(syntax.getXfer(), nullptr, pixelSequence).bad() ||
        !pixelSequence)
        return;
    if (HasOffsetTable(*pixelSequence, pixels.numberOfFrames))
        TakeItem();
    hasFragmentPerFrame = GetRemainingFragments() == pixels.numberOfFrames;
}

unsigned long DMPixelData::GetRemainingFragments() const {
    return pixelSequence ? pixelSequence->card() - itemsTaken : 0;
}

DcmPixelItem& DMPixelData::TakeItem() {
    ++itemsTaken;
    lastItem = pixelSequence->nextInContainer(lastItem);
    return dynamic_cast<DcmPixelItem&>(*lastItem);
}

DMPixelData::Fragment DMPixelData::NextFragment() {
    while (GetRemainingFragments() > 0) {
        DcmPixelItem& item = TakeItem();
        Uint8* bytes = nullptr;
        if (item.getUint8Array(bytes).good() && bytes)
            return {bytes, item.getLength()};
    }
    return {};
}

std::vector<DMPixelData::Fragment> DMPixelData::NextFrame() {
    const bool hasEndMarkers = sourceCodec == DMCodecId::Jpeg2000 || sourceCodec == DMCodecId::JpegLossless;
    std::vector<Fragment> frame;
    for (Fragment fragment = NextFragment(); !fragment.empty(); fragment = NextFragment()) {
        // A byte after the marker makes the length even.
        const bool isPadded = hasEndMarkers && HasEndMarker(fragment.first(fragment.size() - 1));
        const bool isLast = isPadded || (hasEndMarkers && HasEndMarker(fragment));
        frame.push_back(isPadded ? fragment.first(fragment.size() - 1) : fragment);
        if (isLast || hasFragmentPerFrame)
            break;
    }
    return frame;
}

DMPixelData::Fragment DMPixelData::GetNativeBytes() {
    Uint8* bytes = nullptr;
    if (IsEncapsulated() || getUint8Array(bytes).bad() || !bytes)
        return {};
    return {bytes, getLength()};
}

std::size_t DMPixelData::ReadNative(std::span<std::uint8_t> buffer) {
    const Fragment bytes = GetNativeBytes();
    const std::size_t wholeFrames = pixels.FrameSize() ? bytes.size() - bytes.size() % pixels.FrameSize() : 0;
    const std::size_t count = std::min(buffer.size(), wholeFrames - std::min(nativePosition, wholeFrames));
    for (std::size_t index = 0; index < count; ++index)
        buffer[index] = bytes[pixels.StoredOffset(nativePosition + index)];
    nativePosition += count;
    return count;
}

DMCodecId GetCodecIdOfDataset(DcmDataset& dataset) {
    switch (dataset.getOriginalXfer()) {
    case EXS_JPEG2000LosslessOnly:
    case EXS_JPEG2000:
        return DMCodecId::Jpeg2000;
    case EXS_JPEGProcess14SV1: {
        OFString derivation;
        dataset.findAndGetOFStringArray(DCM_DerivationDescription, derivation);
        const bool isPlain = ReadWord(dataset, DCM_BitsStored) != 16 || derivation.find("DMJPEG ") != OFString_npos;
        return isPlain ? DMCodecId::JpegLossless : DMCodecId::JpegLossless16;
    }
    case EXS_JPEGProcess1:
    case EXS_JPEGProcess2_4:
        return DMCodecId::Jpeg;
    case EXS_RLELossless:
        return DMCodecId::RunLength;
    default:
        return DMCodecId::None;
    }
}

DMPixelData* ReplacePixelData(DcmDataset& dataset, DMCodecId targetCodec) {
    const DcmPixelData* replaced = FindPixelData(dataset);
    if (!replaced)
        return nullptr;
    auto* replacement = new DMPixelData(*replaced, dataset, targetCodec);
    dataset.insert(replacement, OFTrue);
    return replacement;
}

DMCodecSource ReadFragments(std::vector<DMPixelData::Fragment> fragments) {
    return [fragments = std::move(fragments), index = std::size_t{0}](std::span<std::uint8_t> buffer) mutable {
        while (index < fragments.size() && fragments[index].empty())
            ++index;
        if (index == fragments.size())
            return std::size_t{0};
        DMPixelData::Fragment& fragment = fragments[index];
        const std::size_t count = std::min(buffer.size(), fragment.size());
        std::memcpy(buffer.data(), fragment.data(), count);
        fragment = fragment.subspan(count);
        return count;
    };
}

namespace {

using Frame = std::vector<DMPixelData::Fragment>;

std::vector<Frame> TakeFrames(DMPixelData& compressed) {
    const std::uint32_t expected = compressed.GetPixelModule().numberOfFrames;
    std::vector<Frame> frames;
    while (frames.size() < expected) {
        frames.push_back(compressed.NextFrame());
        if (frames.back().empty())
            Refuse("The image holds fewer frames than its header says.\n");
    }
    return frames;
}

std::uint64_t CountBytes(const std::vector<Frame>& frames) {
    std::uint64_t count = 0;
    for (const Frame& frame : frames)
        for (const DMPixelData::Fragment& fragment : frame)
            count += fragment.size();
    return count;
}

// Memory for all frames, inside the element.
std::span<std::uint8_t> MakeRoom(DcmPixelData& native, const DMPixelModule& pixels, std::uint64_t compressedBytes) {
    constexpr std::uint64_t longestValue = 0xFFFFFFFE;
    const std::uint64_t mostSamples = std::min(MostSamplesIn(compressedBytes), longestValue / pixels.BytesPerSample());
    if (pixels.SamplesPerFrame() == 0 || pixels.SamplesPerFrame() > mostSamples / pixels.numberOfFrames)
        Refuse("The compressed image cannot have the size that its header says.\n");
    const std::uint64_t samples = pixels.SamplesPerFrame() * pixels.numberOfFrames;
    Uint8* bytes = nullptr;
    Uint16* words = nullptr;
    const OFCondition made = pixels.BytesPerSample() == 1
                                 ? native.createUint8Array(static_cast<Uint32>(samples), bytes)
                                 : native.createUint16Array(static_cast<Uint32>(samples), words);
    if (made.bad())
        throw DMException(DMBasicErrorCode::NO_MEMORY, "Out of memory to decompress an image.\n");
    return {bytes ? bytes : reinterpret_cast<std::uint8_t*>(words), samples * pixels.BytesPerSample()};
}

void DecodeFrame(const DMCodec& codec, const Frame& frame, const DMPixelModule& pixels,
                 std::span<std::uint8_t> target) {
    codec.Decode(
        ReadFragments(frame),
        [&](std::span<const std::uint8_t> bytes) {
            const std::size_t count = std::min(bytes.size(), target.size());
            std::memcpy(target.data(), bytes.data(), count);
            target = target.subspan(count);
            return count;
        },
        pixels);
    if (!target.empty())
        Refuse("The compressed image is smaller than its header says.\n");
}

// Each core takes the next frame that is left.
void DecodeFrames(const DMCodec& codec, const std::vector<Frame>& frames, const DMPixelModule& pixels,
                  std::span<std::uint8_t> target) {
    std::atomic<std::size_t> next = 0;
    const auto work = [&] {
        for (std::size_t index = next++; index < frames.size(); index = next++)
            DecodeFrame(codec, frames[index], pixels, target.subspan(index * pixels.FrameSize(), pixels.FrameSize()));
    };
    const std::size_t cores = std::max(1u, std::thread::hardware_concurrency());
    std::vector<std::future<void>> workers(std::min(frames.size(), cores));
    for (std::future<void>& worker : workers)
        worker = std::async(std::launch::async, work);
    for (std::future<void>& worker : workers)
        worker.get();
}

// The codec undoes its colour transform, puts the samples of a pixel together and gives each whole bytes.
void DescribeNativePixels(DcmDataset& dataset, const DMPixelModule& pixels) {
    OFString colours;
    dataset.findAndGetOFString(DCM_PhotometricInterpretation, colours);
    if (colours == "YBR_RCT" || colours == "YBR_ICT")
        dataset.putAndInsertString(DCM_PhotometricInterpretation, "RGB");
    if (pixels.planarConfiguration != 0)
        dataset.putAndInsertUint16(DCM_PlanarConfiguration, 0);
    dataset.putAndInsertUint16(DCM_BitsAllocated, static_cast<Uint16>(8 * pixels.BytesPerSample()));
}

} // namespace

void DecodePixelData(DcmDataset& dataset) {
    if (!DcmXfer(dataset.getOriginalXfer()).isEncapsulated())
        return;
    auto* compressed = dynamic_cast<DMPixelData*>(FindPixelData(dataset));
    if (!compressed)
        compressed = ReplacePixelData(dataset);
    if (!compressed || !compressed->IsEncapsulated())
        return;

    const DMCodec* codec = FindCodec(compressed->GetSourceCodec());
    if (!codec) {
        LogTrace(LogLevel::Error, "Unknown Transfer Syntax");
        Refuse(DescribeUnknownCompression(dataset));
    }
    const DMPixelModule pixels = compressed->GetPixelModule();
    const std::vector<Frame> frames = TakeFrames(*compressed);
    auto native = std::make_unique<DcmPixelData>(DCM_PixelData);
    const std::span<std::uint8_t> target = MakeRoom(*native, pixels, CountBytes(frames));
    DecodeFrames(*codec, frames, pixels, target);
    dataset.insert(native.release(), OFTrue);
    DescribeNativePixels(dataset, pixels);
}
