#pragma once

#include "DicomDataModel/Codecs/DMCodec.h"

// The JPEG 2000 codec. Each call works on one frame with all cores that other frames leave free. What cannot be
// decoded throws DMJpeg2000Message::Jpeg2000Exception.
class DMJpeg2000 {
public:
    // Lossless, in 20 quality layers.
    static void Encode(const DMCodecSource& native, const DMCodecSink& compressed, const DMPixelModule& pixels);
    static void Decode(const DMCodecSource& compressed, const DMCodecSink& native, const DMPixelModule& pixels);
    // Makes a code-stream as small as the rate asks, by leaving out the finest layers.
    static void Transcode(const DMCodecSource& source, const DMCodecSink& sink, float rate,
                          const DMPixelModule& pixels);
};

// Done before main; doing it again changes nothing.
void RegisterJpeg2000Codec();
