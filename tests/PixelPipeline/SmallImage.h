#pragma once

#include "DicomDataModel/DataSets/DicomTags.h"
#include "PixelPipeline/LoadedFrame.h"

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

using Words = std::vector<std::uint16_t>;
using Values = std::vector<std::pair<std::uint32_t, std::string>>;

inline void PutWords(DMDataset& dataset, std::uint32_t tag, const Words& words) {
    const DcmTagKey key(static_cast<Uint16>(tag >> 16), static_cast<Uint16>(tag));
    dataset.GetDcmDataset()->putAndInsertUint16Array(key, words.data(), words.size());
}

// A look-up table as the first item of its sequence. The descriptor: number of entries, first value, bits of an entry.
inline void PutTable(DMDataset& dataset, std::uint32_t sequenceTag, const Words& descriptor, const Words& entries) {
    DMDataset item;
    PutWords(item, tag::LUTDescriptor, descriptor);
    PutWords(item, tag::LUTData, entries);
    dataset.AddSequenceItem(sequenceTag, item);
}

// With 12 bits in 16, unless the further values say otherwise.
inline std::unique_ptr<DMDataset> GrayImage(int columns, int rows, const Words& samples, const Values& values = {}) {
    auto dataset = std::make_unique<DMDataset>();
    const Values common = {{tag::SOPInstanceUID, "1.2.3"},
                           {tag::PhotometricInterpretation, "MONOCHROME2"},
                           {tag::Rows, std::to_string(rows)},
                           {tag::Columns, std::to_string(columns)},
                           {tag::BitsAllocated, "16"},
                           {tag::BitsStored, "12"},
                           {tag::HighBit, "11"},
                           {tag::PixelRepresentation, "0"},
                           {tag::SamplesPerPixel, "1"}};
    for (const Values& all : {common, values})
        for (const auto& [tag, value] : all)
            dataset->SetValue(tag, value);
    PutWords(*dataset, tag::PixelData, samples);
    return dataset;
}

// An image that is shown as it is written here: a digit for each pixel, rows parted by "/".
inline std::unique_ptr<DMDataset> DigitImage(const std::string& digits, Values values = {}) {
    Words samples;
    for (const char digit : digits)
        if (digit != '/')
            samples.push_back(static_cast<std::uint16_t>(10 * (digit - '0') + 1));
    const int rows = 1 + static_cast<int>(std::ranges::count(digits, '/'));
    values.insert(values.end(), {{tag::WindowCenter, "128"}, {tag::WindowWidth, "256"}});
    return GrayImage(static_cast<int>(samples.size()) / rows, rows, samples, values);
}

// All samples of the picture, row by row
inline std::vector<int> GetSamples(const DMGdiplusBitmap& bitmap) {
    std::vector<int> samples;
    for (int row = 0; row < bitmap.GetHeight(); ++row) {
        const std::uint8_t* const first = bitmap.GetBits() + row * bitmap.GetStride();
        samples.insert(samples.end(), first, first + bitmap.GetWidth() * bitmap.GetSamplesPerPixel());
    }
    return samples;
}

inline DMGdiplusBitmap Render(const LoadedFrame& frame, const DMPixelPipeline::View& view = {}) {
    DMGdiplusBitmap bitmap;
    DMPixelPipeline(frame.GetFrame()).Process(view, bitmap);
    return bitmap;
}

// The picture as DigitImage has it: 1 is a shade of 10 to 19, "#" is white.
inline std::string RenderDigits(const LoadedFrame& frame, const DMPixelPipeline::View& view = {}) {
    const DMGdiplusBitmap bitmap = Render(frame, view);
    std::string digits;
    for (int row = 0; row < bitmap.GetHeight(); ++row) {
        digits += row > 0 ? "/" : "";
        for (int column = 0; column < bitmap.GetWidth(); ++column) {
            const int shade = *bitmap.GetGrayValue(row, column);
            digits += shade == 0xFF ? '#' : static_cast<char>('0' + shade / 10);
        }
    }
    return digits;
}
