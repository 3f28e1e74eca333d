// A compressed frame. The first byte chooses how the header describes its pixels; the size is the code-stream's own, as
// long as it is small, so that the decoder gets something to do.
#include "DicomDataModel/Codecs/DMJpeg2000.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"

#include <algorithm>
#include <cstdlib>

namespace {

std::uint16_t ReadSize(std::span<const std::uint8_t> codeStream, std::size_t offset) {
    return codeStream.size() > 16 && codeStream[offset + 2] < 2 ? codeStream[offset + 2] << 8 | codeStream[offset + 3]
                                                                : 16;
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    if (size == 0)
        return 0;
    SetLogThreshold(LogLevel::Audit);
    std::span rest(data + 1, size - 1);
    DMPixelModule pixels;
    pixels.columns = ReadSize(rest, 8);
    pixels.rows = ReadSize(rest, 12);
    pixels.samplesPerPixel = data[0] & 1 ? 3 : 1;
    pixels.bitsAllocated = data[0] & 2 ? 8 : 16;
    pixels.bitsStored = pixels.bitsAllocated - (data[0] >> 2 & 3);
    pixels.pixelRepresentation = data[0] >> 4 & 1;
    std::uint64_t written = 0;
    try {
        DMJpeg2000::Decode(
            [&](std::span<std::uint8_t> buffer) {
                const std::size_t count = std::min(buffer.size(), rest.size());
                std::copy_n(rest.begin(), count, buffer.begin());
                rest = rest.subspan(count);
                return count;
            },
            [&](std::span<const std::uint8_t> bytes) {
                written += bytes.size();
                return bytes.size();
            },
            pixels);
        if (written != pixels.FrameSize())
            std::abort();
    } catch (const DMException&) {
    }
    return 0;
}
