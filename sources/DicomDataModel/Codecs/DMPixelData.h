#pragma once

#include "DicomDataModel/Codecs/DMCodec.h"

#include <dcmtk/dcmdata/dcpixel.h>

#include <cstdint>
#include <span>
#include <vector>

class DcmDataset;
class DcmPixelItem;
class DcmPixelSequence;

// The pixel data of a data set, together with what it takes to part it into frames.
class DMPixelData : public DcmPixelData {
public:
    using Fragment = std::span<const std::uint8_t>; // valid as long as the element

    // Copies the element. Its data set tells how the pixels are laid out and compressed.
    DMPixelData(const DcmPixelData& replaced, DcmDataset& parent, DMCodecId targetCodec = DMCodecId::Unset);

    const DMPixelModule& GetPixelModule() const { return pixels; }
    DMCodecId GetSourceCodec() const { return sourceCodec; }
    DMCodecId GetTargetCodec() const { return targetCodec; }
    bool IsEncapsulated() const { return pixelSequence != nullptr; }

    // Compressed data comes in fragments, one or more for a frame. Both answers are empty at the end.
    Fragment NextFragment();
    std::vector<Fragment> NextFrame();
    unsigned long GetRemainingFragments() const;

    Fragment GetNativeBytes(); // all there are, as they stand
    // Copies the next bytes of whole native frames, the samples of a pixel together, and answers with their number.
    std::size_t ReadNative(std::span<std::uint8_t> buffer);

private:
    DcmPixelItem& TakeItem();

    DMPixelModule pixels;
    DMCodecId sourceCodec;
    DMCodecId targetCodec;
    DcmPixelSequence* pixelSequence = nullptr;
    DcmObject* lastItem = nullptr; // of the sequence
    unsigned long itemsTaken = 0;
    bool hasFragmentPerFrame = false;
    std::size_t nativePosition = 0;
};

// What the pixel data of this data set is compressed with.
DMCodecId GetCodecIdOfDataset(DcmDataset& dataset);

// Puts a DMPixelData in the place of the data set's pixel data; null when it has none.
DMPixelData* ReplacePixelData(DcmDataset& dataset, DMCodecId targetCodec = DMCodecId::Unset);

// Makes compressed pixel data native, all frames of it. Native pixel data, or none, stays as it is. When a frame cannot
// be had whole it throws JPEG2000_DECOMPRESSION with a sentence for the user.
void DecodePixelData(DcmDataset& dataset);

// Lets a codec read the fragments as one run of bytes.
DMCodecSource ReadFragments(std::vector<DMPixelData::Fragment> fragments);
