#pragma once

#include "DicomDataModel/Codecs/DMCodec.h"

#include <cstdint>
#include <span>
#include <vector>

class DMPixelData;

// Hands out pixel data piece by piece, on its way through a codec when the mode asks for one.
class DMIOBuffer {
public:
    enum class Mode {
        Raw,       // the fragments as they are; native data in pieces of 64 KiB
        Encode,    // frames compressed with the codec; what is compressed already, with the owner's target codec
        Decode,    // native frames
        Transcode, // compressed frames, limited to the rate
        Verify     // compares the decoded frames with the native reference and hands out nothing
    };

    explicit DMIOBuffer(DMPixelData& owner) : owner(owner) {}

    void SetMode(Mode newMode, DMCodecId codec = DMCodecId::None);
    void SetRate(float bitsPerPixel) { rate = bitsPerPixel; }
    void SetReference(DMPixelData* pixelData) { reference = pixelData; }
    // Supplies native bytes, the samples of a pixel together, in place of the owner's.
    void SetReader(DMCodecSource source) { reader = std::move(source); }

    // Loads the next piece; false at the end, and when there is no such codec. What a codec throws is logged and goes
    // on to the caller; a comparison has failed then.
    bool GetNextFragment();
    std::span<const std::uint8_t> GetAvailable() const { return available; }
    // Copies bytes, loading pieces as needed, and answers with their number.
    std::size_t Read(std::span<std::uint8_t> target);

    bool IsEqual() const { return equal; } // everything compared so far

private:
    bool LoadNative();
    bool LoadEncoded(const DMCodec& codec);
    bool LoadFromFrame(const DMCodec& codec);
    std::size_t Compare(std::span<const std::uint8_t> bytes);

    DMPixelData& owner;
    DMPixelData* reference = nullptr;
    DMCodecSource reader;
    Mode mode = Mode::Raw;
    DMCodecId codecId = DMCodecId::None;
    float rate = 0;
    std::vector<std::uint8_t> buffer;
    std::span<const std::uint8_t> available;
    std::size_t nativePosition = 0;
    bool equal = false;
};
