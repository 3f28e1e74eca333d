#pragma once

#include "DicomDataModel/Codecs/DMPixelModule.h"

#include <cstddef>
#include <cstdint>
#include <functional>
#include <span>

// What pixel data can be compressed with. Only JPEG 2000 has a codec; for the others one can be registered.
enum class DMCodecId {
    Unset = 0,
    None = 1, // native pixel data
    Jpeg2000 = 2,
    JpegLossless = 3,
    JpegLossless16 = 4, // the same syntax with all 16 bits stored
    Jpeg = 5,
    RunLength = 6
};

// Fills the buffer as far as it can and answers with the number of bytes; 0 at the end.
using DMCodecSource = std::function<std::size_t(std::span<std::uint8_t> buffer)>;
// Answers with the number of bytes taken.
using DMCodecSink = std::function<std::size_t(std::span<const std::uint8_t> bytes)>;

// Turns single frames from native to compressed pixel data and back. Failures are thrown.
class DMCodec {
public:
    using Function = std::function<void(const DMCodecSource&, const DMCodecSink&, const DMPixelModule&)>;
    // The rate is in bits for each pixel; 0 sets no limit.
    using TranscodeFunction =
        std::function<void(const DMCodecSource&, const DMCodecSink&, float rate, const DMPixelModule&)>;

    DMCodec(DMCodecId id, Function encode, Function decode, TranscodeFunction transcode);

    DMCodecId GetId() const { return id; }

    // Without a function nothing is read and nothing written.
    void Encode(const DMCodecSource& source, const DMCodecSink& sink, const DMPixelModule& pixels) const;
    void Decode(const DMCodecSource& source, const DMCodecSink& sink, const DMPixelModule& pixels) const;
    void Transcode(const DMCodecSource& source, const DMCodecSink& sink, float rate, const DMPixelModule& pixels) const;

private:
    DMCodecId id;
    Function encode;
    Function decode;
    TranscodeFunction transcode;
};

// The first codec registered for an id stays.
void RegisterCodec(DMCodecId id, DMCodec::Function encode, DMCodec::Function decode,
                   DMCodec::TranscodeFunction transcode);
const DMCodec* FindCodec(DMCodecId id); // null when there is none
