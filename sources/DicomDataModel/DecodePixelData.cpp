#include "DicomDataModel/DecodePixelData.h"

#include "DicomDataModel/DMDicomErrorCode.h"
#include "DicomDataModel/DecodeJpeg2000.h"
#include "DicomDataModel/PixelRefusal.h"
#include "LumedraInfrastructure/DMException.h"

#include <dcmtk/dcmdata/dcdatset.h>
#include <dcmtk/dcmdata/dcdeftag.h>
#include <dcmtk/dcmdata/dcpixel.h>
#include <dcmtk/dcmdata/dcpixseq.h>
#include <dcmtk/dcmdata/dcpxitem.h>

#include <future>
#include <thread>

namespace {

using Bytes = std::vector<std::uint8_t>;
using Fragment = std::span<const std::uint8_t>; // valid as long as the pixel sequence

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
    pixels.pixelRepresentation = ReadWord(dataset, DCM_PixelRepresentation);
    Sint32 frames = 0;
    if (dataset.findAndGetSint32(DCM_NumberOfFrames, frames).good() && frames > 0)
        pixels.numberOfFrames = static_cast<std::uint32_t>(frames);
    return pixels;
}

[[noreturn]] void Refuse(const std::string& reason) {
    throw DMException(DMDicomErrorCode::JPEG2000_DECOMPRESSION, reason);
}

// The first item tells where each frame begins, or nothing. Some writers leave it out.
bool HasOffsetTable(DcmPixelSequence& sequence, std::uint32_t frames) {
    DcmPixelItem* item = nullptr;
    return sequence.getItem(item, 0).good() && (item->getLength() == 0 || item->getLength() == 4ull * frames);
}

std::vector<Fragment> GetFragments(DcmPixelSequence& sequence, std::uint32_t frames) {
    std::vector<Fragment> fragments;
    DcmObject* item = HasOffsetTable(sequence, frames) ? sequence.nextInContainer(nullptr) : nullptr;
    while ((item = sequence.nextInContainer(item)) != nullptr) {
        Uint8* bytes = nullptr;
        auto& fragment = dynamic_cast<DcmPixelItem&>(*item);
        if (fragment.getUint8Array(bytes).good() && bytes)
            fragments.emplace_back(bytes, fragment.getLength());
    }
    return fragments;
}

// A byte after the marker makes the length even.
bool EndsFrame(Fragment fragment) {
    const auto hasMarkerAt = [&](std::size_t fromEnd) {
        return fragment.size() >= fromEnd && fragment[fragment.size() - fromEnd] == 0xFF &&
               fragment[fragment.size() - fromEnd + 1] == 0xD9;
    };
    return hasMarkerAt(2) || hasMarkerAt(3);
}

// Frames have one fragment each, or more, up to one that ends with a marker.
std::vector<Bytes> JoinFrames(const std::vector<Fragment>& fragments, std::uint32_t expected) {
    std::vector<Bytes> frames;
    bool isComplete = true;
    for (const Fragment fragment : fragments) {
        if (isComplete && frames.size() == expected)
            break;
        if (isComplete)
            frames.emplace_back();
        frames.back().insert(frames.back().end(), fragment.begin(), fragment.end());
        isComplete = fragments.size() == expected || EndsFrame(fragment);
    }
    if (frames.size() < expected)
        Refuse("The image holds fewer frames than its header says.\n");
    return frames;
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

// Each core takes the next frame that is left.
void DecodeFrames(const std::vector<Bytes>& frames, const DMPixelModule& pixels, std::span<std::uint8_t> target) {
    std::atomic<std::size_t> next = 0;
    const auto work = [&] {
        for (std::size_t index = next++; index < frames.size(); index = next++)
            DecodeJpeg2000(frames[index], pixels, target.subspan(index * pixels.FrameSize(), pixels.FrameSize()));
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
    const E_TransferSyntax syntax = dataset.getOriginalXfer();
    DcmElement* element = nullptr;
    dataset.findAndGetElement(DCM_PixelData, element);
    auto* const compressed = dynamic_cast<DcmPixelData*>(element);
    DcmPixelSequence* sequence = nullptr;
    if (!DcmXfer(syntax).isEncapsulated() || !compressed ||
        compressed->getEncapsulatedRepresentation(syntax, nullptr, sequence).bad() || !sequence)
        return;
    if (syntax != EXS_JPEG2000LosslessOnly && syntax != EXS_JPEG2000)
        Refuse(DescribeUnknownCompression(dataset));

    const DMPixelModule pixels = ReadPixelModule(dataset);
    const std::vector<Bytes> frames = JoinFrames(GetFragments(*sequence, pixels.numberOfFrames), pixels.numberOfFrames);
    std::uint64_t compressedBytes = 0;
    for (const Bytes& frame : frames)
        compressedBytes += frame.size();
    auto native = std::make_unique<DcmPixelData>(DCM_PixelData);
    DecodeFrames(frames, pixels, MakeRoom(*native, pixels, compressedBytes));
    dataset.insert(native.release(), OFTrue);
    DescribeNativePixels(dataset, pixels);
}
