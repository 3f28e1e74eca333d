#include "DicomDataModel/DecodeJpeg2000.h"

#include "DicomDataModel/DMJpeg2000Message.h"
#include "DicomDataModel/Jpeg2000CodeStream.h"
#include "DicomDataModel/Jpeg2000Stream.h"

#include <algorithm>
#include <thread>

namespace {

using CodecPointer = std::unique_ptr<opj_codec_t, decltype(&opj_destroy_codec)>;
using ImagePointer = std::unique_ptr<opj_image_t, decltype(&opj_image_destroy)>;

// Frames that are worked on at the same time, of one image or of many, share the cores.
class CoreShare {
public:
    CoreShare() : share(std::max(1u, std::thread::hardware_concurrency() / ++frames)) {}
    ~CoreShare() { --frames; }
    CoreShare(const CoreShare&) = delete;
    CoreShare& operator=(const CoreShare&) = delete;

    // Threads that share a tile wait for each other at every step: each must have enough to do.
    int ThreadsFor(std::uint64_t pixelsOfTile) const {
        constexpr std::uint64_t leastPixels = 4 * 64 * 64;
        return static_cast<int>(std::clamp<std::uint64_t>(pixelsOfTile / leastPixels, 1, share));
    }

private:
    static inline std::atomic<unsigned> frames = 0;
    unsigned share;
};

// Colour needs three components of the same size. Of anything else only the first is of use.
unsigned CountUsedComponents(const opj_image_t& image) {
    const auto sameSize = [&](unsigned index) {
        return image.comps[index].w == image.comps[0].w && image.comps[index].h == image.comps[0].h;
    };
    return image.numcomps >= 3 && sameSize(1) && sameSize(2) ? 3 : 1;
}

void CheckComponents(const opj_image_t& image, unsigned used, const DMPixelModule& pixels) {
    if (used != pixels.samplesPerPixel)
        throw DMJpeg2000Message::Jpeg2000Exception("The compressed image has other colours than its header says.\n");
    for (const opj_image_comp_t& component : std::span(image.comps, used))
        if (component.w != pixels.columns || component.h != pixels.rows || component.prec > 8 * pixels.BytesPerSample())
            throw DMJpeg2000Message::Jpeg2000Exception("The compressed image has other pixels than its header says.\n");
}

ImagePointer DecodeImage(std::span<const std::uint8_t> codeStream, const DMPixelModule& pixels) {
    const std::uint64_t pixelsOfTile = CheckJpeg2000CodeStream(codeStream, pixels);
    const CoreShare cores;
    DMJpeg2000Message message;
    Jpeg2000Input input(codeStream);
    const Jpeg2000StreamPointer stream = input.Open();
    const CodecPointer codec(opj_create_decompress(OPJ_CODEC_J2K), &opj_destroy_codec);
    message.Attach(codec.get());

    opj_dparameters_t parameters;
    opj_set_default_decoder_parameters(&parameters);
    message.Check(opj_setup_decoder(codec.get(), &parameters));
    opj_codec_set_threads(codec.get(), cores.ThreadsFor(pixelsOfTile));

    opj_image_t* header = nullptr;
    const bool isRead = opj_read_header(stream.get(), codec.get(), &header);
    ImagePointer image(header, &opj_image_destroy);
    message.Check(isRead);

    const unsigned used = CountUsedComponents(*image);
    CheckComponents(*image, used, pixels);
    if (used < image->numcomps && used == 1) {
        const OPJ_UINT32 first = 0;
        message.Check(opj_set_decoded_components(codec.get(), 1, &first, OPJ_FALSE));
    }
    message.Check(opj_decode(codec.get(), stream.get(), image.get()));
    for (const opj_image_comp_t& component : std::span(image->comps, used))
        if (!component.data)
            throw DMJpeg2000Message::Jpeg2000Exception("The compressed image holds no pixels.\n");
    return image;
}

// The samples keep the bits that were compressed: many writers leave sign or precision of the code-stream at other
// values than the header's, which is the one to believe.
template <class Sample>
void CopySamples(const opj_image_t& image, const DMPixelModule& pixels, std::span<std::uint8_t> frame) {
    const unsigned used = pixels.samplesPerPixel;
    const bool hasSign = pixels.IsSigned() || image.comps[0].sgnd;
    const std::int32_t mask = hasSign ? (1 << pixels.bitsStored) - 1 : 0xFFFF;
    auto* row = reinterpret_cast<Sample*>(frame.data());
    for (std::size_t y = 0; y < pixels.rows; ++y, row += std::size_t{pixels.columns} * used) {
        for (unsigned index = 0; index < used; ++index) {
            const OPJ_INT32* samples = image.comps[index].data + y * pixels.columns;
            for (std::size_t x = 0; x < pixels.columns; ++x)
                row[x * used + index] = static_cast<Sample>(samples[x] & mask);
        }
    }
}

} // namespace

void DecodeJpeg2000(std::span<const std::uint8_t> data, const DMPixelModule& pixels, std::span<std::uint8_t> frame) {
    if (pixels.bitsAllocated > 16 || pixels.bitsStored == 0 || pixels.bitsStored > pixels.bitsAllocated)
        throw DMJpeg2000Message::Jpeg2000Exception("Only images of 1 to 16 bits can be compressed with JPEG 2000.\n");
    const ImagePointer image = DecodeImage(FindJpeg2000CodeStream(data), pixels);
    if (pixels.BytesPerSample() == 1)
        CopySamples<std::uint8_t>(*image, pixels, frame);
    else
        CopySamples<std::uint16_t>(*image, pixels, frame);
}
