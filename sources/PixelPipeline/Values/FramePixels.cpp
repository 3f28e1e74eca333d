#include "PixelPipeline/Values/FramePixels.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "PixelPipeline/Values/PackedPixels.h"

#include <cstring>

FramePixels::FramePixels(const DMDataset& dataset, int frameNumber) {
    ReadModule(dataset);
    const auto words = dataset.GetPixelData();
    const std::span all(reinterpret_cast<const std::uint8_t*>(words.data()), words.size_bytes());
    const bool hasSharedColours = HasSharedColours(dataset, all.size());

    const std::ptrdiff_t imageSize = std::ptrdiff_t{module.columns} * module.rows;
    const int samples = std::max<int>(module.samplesPerPixel, 1);
    const bool isPlanar = module.planarConfiguration != 0 && !hasSharedColours;
    bytesPerSample = std::max((module.bitsAllocated + 7) / 8, 1);
    pixelStep = isPlanar ? bytesPerSample : bytesPerSample * samples;
    sampleStep = isPlanar ? bytesPerSample * imageSize : bytesPerSample;

    const std::size_t framesBefore = std::max(frameNumber - 1, 0);
    const auto findFrame = [&](std::size_t frameSize) {
        const std::size_t start = std::min(frameSize * framesBefore, all.size());
        return all.subspan(start, std::min(frameSize, all.size() - start));
    };
    if (module.bitsAllocated == 1)
        bytes = unpacked = UnpackBits(all, framesBefore * imageSize * samples, imageSize * samples);
    else if (hasSharedColours)
        bytes = unpacked = UnpackSharedColours(findFrame(2 * imageSize));
    else
        bytes = findFrame(bytesPerSample * samples * imageSize);

    const auto lastSampleEnd = GetSampleOffset(IsColor() ? 2 : 0) + bytesPerSample;
    const auto spare = static_cast<std::ptrdiff_t>(bytes.size()) - lastSampleEnd;
    pixelCount = spare < 0 ? 0 : spare / pixelStep + 1;
}

void FramePixels::ReadModule(const DMDataset& dataset) {
    module.columns = dataset.GetUint16(tag::Columns);
    module.rows = dataset.GetUint16(tag::Rows);
    module.bitsAllocated = dataset.GetUint16(tag::BitsAllocated);
    module.bitsStored = dataset.GetUint16(tag::BitsStored);
    module.highBit = dataset.GetUint16(tag::HighBit);
    dataset.FindUint16(tag::PixelRepresentation, module.pixelRepresentation);
    dataset.FindUint16OrDefault(tag::SamplesPerPixel, module.samplesPerPixel, 1);
    dataset.FindUint16(tag::PlanarConfiguration, module.planarConfiguration);
    const int bits = std::min(module.bitsStored, module.bitsAllocated);
    if (module.highBit >= module.bitsAllocated && bits > 0) // some writers count from 1
        module.highBit = static_cast<std::uint16_t>(bits - 1);
    if (module.highBit >= 16)
        return;
    if (module.highBit > 0 || module.bitsStored == 1)
        valueMask = static_cast<std::uint16_t>(0xFFFF >> (15 - module.highBit));
    if (module.bitsStored > 0)
        valueShift = std::max(module.highBit + 1 - module.bitsStored, 0);
}

// Some writers give each pixel its own colour and call it shared all the same: the size tells.
bool FramePixels::HasSharedColours(const DMDataset& dataset, std::size_t byteCount) const {
    std::string interpretation;
    std::int32_t frames = 1;
    dataset.FindString(tag::PhotometricInterpretation, interpretation);
    dataset.FindSint32(tag::NumberOfFrames, frames);
    const std::size_t unsharedSize = std::size_t{3} * module.columns * module.rows * std::max(frames, 1);
    return interpretation == "YBR_FULL_422" && byteCount != unsharedSize + unsharedSize % 2;
}

int FramePixels::CountPixels(int row) const {
    return static_cast<int>(
        std::clamp<std::ptrdiff_t>(pixelCount - std::ptrdiff_t{row} * module.columns, 0, module.columns));
}

int FramePixels::CountWholeRows() const {
    return module.columns == 0 ? module.rows : static_cast<int>(pixelCount / module.columns);
}

bool FramePixels::HasPixel(int row, int column) const {
    return row >= 0 && row < module.rows && column >= 0 && column < CountPixels(row);
}

std::uint16_t FramePixels::GetSample(int row, int column, int sample) const {
    if (!HasPixel(row, column))
        return 0;
    return ReadSample(GetRow(row) + column * pixelStep + GetSampleOffset(sample));
}

std::uint16_t FramePixels::ReadSample(const std::uint8_t* first) const {
    std::uint16_t sample = *first;
    if (HasWords())
        std::memcpy(&sample, first, sizeof sample);
    return sample;
}

std::vector<char> FramePixels::FindSamples() const {
    const std::uint16_t mask = GetValueMask();
    std::vector<char> samples(mask + 1);
    for (std::ptrdiff_t index = 0; index < pixelCount; ++index)
        samples[ReadSample(bytes.data() + index * pixelStep) & mask] = true;
    return samples;
}
