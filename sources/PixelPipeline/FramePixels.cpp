#include "PixelPipeline/FramePixels.h"

#include "DicomDataModel/DMDataset.h"
#include "DicomDataModel/DicomTags.h"

#include <cstring>

FramePixels::FramePixels(const DMDataset& dataset, int frameNumber) {
    module.columns = dataset.GetUint16(tag::Columns);
    module.rows = dataset.GetUint16(tag::Rows);
    module.bitsAllocated = dataset.GetUint16(tag::BitsAllocated);
    module.bitsStored = dataset.GetUint16(tag::BitsStored);
    module.highBit = dataset.GetUint16(tag::HighBit);
    dataset.FindUint16(tag::PixelRepresentation, module.pixelRepresentation);
    dataset.FindUint16OrDefault(tag::SamplesPerPixel, module.samplesPerPixel, 1);
    dataset.FindUint16(tag::PlanarConfiguration, module.planarConfiguration);

    const std::ptrdiff_t imageSize = std::ptrdiff_t{module.columns} * module.rows;
    const int samples = std::max<int>(module.samplesPerPixel, 1);
    const bool isPlanar = module.planarConfiguration != 0;
    bytesPerSample = std::max((module.bitsAllocated + 7) / 8, 1);
    pixelStep = isPlanar ? bytesPerSample : bytesPerSample * samples;
    sampleStep = isPlanar ? bytesPerSample * imageSize : bytesPerSample;

    const auto words = dataset.GetPixelData();
    const std::span all(reinterpret_cast<const std::uint8_t*>(words.data()), words.size_bytes());
    const std::size_t frameSize = bytesPerSample * samples * imageSize;
    const std::size_t start = std::min(frameSize * std::max(frameNumber - 1, 0), all.size());
    bytes = all.subspan(start, std::min(frameSize, all.size() - start));
    const auto lastSampleEnd = GetSampleOffset(IsColor() ? 2 : 0) + bytesPerSample;
    const auto spare = static_cast<std::ptrdiff_t>(bytes.size()) - lastSampleEnd;
    pixelCount = spare < 0 ? 0 : spare / pixelStep + 1;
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
    const std::uint8_t* const first = GetRow(row) + column * pixelStep + GetSampleOffset(sample);
    std::uint16_t value = *first;
    if (HasWords())
        std::memcpy(&value, first, sizeof value);
    return value;
}

std::uint16_t FramePixels::GetValueMask() const {
    const bool isTold = module.highBit > 0 && module.highBit < 16;
    return static_cast<std::uint16_t>(isTold ? 0xFFFF >> (15 - module.highBit) : 0xFFFF);
}

int FramePixels::ToValue(std::uint16_t sample) const {
    const int mask = GetValueMask();
    const int value = sample & mask;
    const bool isNegative = IsSigned() && value > mask / 2;
    return isNegative ? value - mask - 1 : value;
}
