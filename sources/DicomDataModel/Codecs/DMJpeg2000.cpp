#include "DicomDataModel/Codecs/DMJpeg2000.h"

#include "DicomDataModel/Codecs/DMJpeg2000Message.h"
#include "DicomDataModel/Codecs/Jpeg2000CodeStream.h"
#include "DicomDataModel/Codecs/Jpeg2000Stream.h"

#include <algorithm>
#include <cmath>
#include <thread>
#include <vector>

namespace {

using Bytes = std::vector<std::uint8_t>;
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

Bytes ReadAll(const DMCodecSource& source) {
    Bytes bytes(1 << 16);
    std::size_t count = 0;
    while (const std::size_t added = source(std::span(bytes).subspan(count))) {
        count += added;
        if (count == bytes.size())
            bytes.resize(2 * count);
    }
    bytes.resize(count);
    return bytes;
}

void CheckBits(const DMPixelModule& pixels) {
    if (pixels.bitsAllocated > 16 || pixels.bitsStored == 0 || pixels.bitsStored > pixels.bitsAllocated)
        throw DMJpeg2000Message::Jpeg2000Exception("Only images of 1 to 16 bits can be compressed with JPEG 2000.\n");
}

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

// The number of this range that has the same lowest bits
std::int32_t MoveInto(std::int32_t lowest, std::int32_t range, std::int32_t sample) {
    return ((sample - lowest) & (range - 1)) + lowest;
}

// The samples keep the bits that were compressed: many writers leave sign or precision of the code-stream at other
// values than the header's, which is the one to believe.
template <class Sample>
void WriteSamples(const opj_image_t& image, const DMPixelModule& pixels, const DMCodecSink& sink) {
    const unsigned used = pixels.samplesPerPixel;
    const bool hasSign = pixels.IsSigned() || image.comps[0].sgnd;
    const std::int32_t range = 1 << (hasSign ? pixels.bitsStored : 16);
    const std::int32_t lowest = pixels.IsSigned() ? -range / 2 : 0;
    std::vector<Sample> row(std::size_t{pixels.columns} * used);
    for (std::size_t y = 0; y < pixels.rows; ++y) {
        for (unsigned index = 0; index < used; ++index) {
            const OPJ_INT32* samples = image.comps[index].data + y * pixels.columns;
            for (std::size_t x = 0; x < pixels.columns; ++x)
                row[x * used + index] = static_cast<Sample>(MoveInto(lowest, range, samples[x]));
        }
        sink(std::span(reinterpret_cast<const std::uint8_t*>(row.data()), row.size() * sizeof(Sample)));
    }
}

template <class Sample>
void ReadSamples(const Bytes& frame, const DMPixelModule& pixels, const opj_image_t& image) {
    const std::span samples(reinterpret_cast<const Sample*>(frame.data()), frame.size() / sizeof(Sample));
    const std::int32_t range = 1 << pixels.bitsStored;
    const std::int32_t lowest = pixels.IsSigned() ? -range / 2 : 0;
    for (std::size_t index = 0; index < samples.size(); ++index)
        image.comps[index % image.numcomps].data[index / image.numcomps] = MoveInto(lowest, range, samples[index]);
}

ImagePointer MakeImage(const Bytes& frame, const DMPixelModule& pixels) {
    opj_image_cmptparm_t component{};
    component.dx = component.dy = 1;
    component.w = pixels.columns;
    component.h = pixels.rows;
    component.prec = pixels.bitsStored;
    component.sgnd = pixels.IsSigned();
    std::vector<opj_image_cmptparm_t> components(pixels.samplesPerPixel, component);
    ImagePointer image(opj_image_create(pixels.samplesPerPixel, components.data(),
                                        pixels.samplesPerPixel == 1 ? OPJ_CLRSPC_GRAY : OPJ_CLRSPC_SRGB),
                       &opj_image_destroy);
    if (!image)
        throw DMException(DMBasicErrorCode::NO_MEMORY, "Out of memory to compress an image.\n");
    image->x1 = pixels.columns;
    image->y1 = pixels.rows;
    if (pixels.BytesPerSample() == 1)
        ReadSamples<std::uint8_t>(frame, pixels, *image);
    else
        ReadSamples<std::uint16_t>(frame, pixels, *image);
    return image;
}

// The ratio is that of all layers together; at 1 nothing is lost.
opj_cparameters_t EncoderParameters(const DMPixelModule& pixels, float ratio) {
    opj_cparameters_t parameters;
    opj_set_default_encoder_parameters(&parameters);
    while (parameters.numresolution > 1 && std::min(pixels.columns, pixels.rows) >> (parameters.numresolution - 1) == 0)
        --parameters.numresolution;

    // Precincts of the two finest resolutions, then of all others.
    parameters.csty = 1;
    parameters.res_spec = parameters.numresolution;
    std::fill_n(parameters.prcw_init, parameters.res_spec, 128);
    std::fill_n(parameters.prcw_init, std::min(2, parameters.res_spec), 256);
    std::copy_n(parameters.prcw_init, parameters.res_spec, parameters.prch_init);

    parameters.prog_order = OPJ_RPCL;
    parameters.tp_on = 1; // a tile part for each resolution
    parameters.tp_flag = 'R';
    parameters.tcp_mct = pixels.samplesPerPixel == 3;

    // Each layer adds half as much again as there is up to then.
    constexpr int layers = 20;
    parameters.cp_disto_alloc = 1;
    parameters.tcp_numlayers = layers;
    for (int layer = 0; layer < layers; ++layer)
        parameters.tcp_rates[layer] = ratio * std::pow(1.5f, static_cast<float>(layers - 1 - layer));
    return parameters;
}

Bytes EncodeImage(opj_image_t& image, const DMPixelModule& pixels, float ratio) {
    const CoreShare cores;
    DMJpeg2000Message message;
    Jpeg2000Output output;
    const Jpeg2000StreamPointer stream = output.Open();
    const CodecPointer codec(opj_create_compress(OPJ_CODEC_J2K), &opj_destroy_codec);
    message.Attach(codec.get());

    opj_cparameters_t parameters = EncoderParameters(pixels, ratio);
    message.Check(opj_setup_encoder(codec.get(), &parameters, &image));
    // Lengths of all packets help to find a part of the image, but they would come on top of a limited size.
    const char* const options[] = {ratio > 1 ? "PLT=NO" : "PLT=YES", nullptr};
    message.Check(opj_encoder_set_extra_options(codec.get(), options));
    opj_codec_set_threads(codec.get(), cores.ThreadsFor(std::uint64_t{pixels.columns} * pixels.rows));
    message.Check(opj_start_compress(codec.get(), &image, stream.get()) && opj_encode(codec.get(), stream.get()) &&
                  opj_end_compress(codec.get(), stream.get()));
    return output.GetBytes();
}

} // namespace

void DMJpeg2000::Encode(const DMCodecSource& native, const DMCodecSink& compressed, const DMPixelModule& pixels) {
    CheckBits(pixels);
    const Bytes frame = ReadAll(native);
    if (frame.size() != pixels.FrameSize() || frame.empty())
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "There are fewer pixels than the header says.\n");
    compressed(EncodeImage(*MakeImage(frame, pixels), pixels, 1));
}

void DMJpeg2000::Decode(const DMCodecSource& compressed, const DMCodecSink& native, const DMPixelModule& pixels) {
    CheckBits(pixels);
    const Bytes data = ReadAll(compressed);
    const ImagePointer image = DecodeImage(FindJpeg2000CodeStream(data), pixels);
    if (pixels.BytesPerSample() == 1)
        WriteSamples<std::uint8_t>(*image, pixels, native);
    else
        WriteSamples<std::uint16_t>(*image, pixels, native);
}

void DMJpeg2000::Transcode(const DMCodecSource& source, const DMCodecSink& sink, float rate,
                           const DMPixelModule& pixels) {
    CheckBits(pixels);
    const Bytes data = ReadAll(source);
    const std::span<const std::uint8_t> codeStream = FindJpeg2000CodeStream(data);
    const std::uint64_t frameBits = pixels.SamplesPerFrame() * pixels.bitsStored;
    const float mostBits = rate * static_cast<float>(pixels.columns) * static_cast<float>(pixels.rows);
    if (rate <= 0 || codeStream.size() * 8 <= mostBits) {
        sink(codeStream);
        return;
    }
    // The library counts the layers only, so headers come on top.
    Bytes limited;
    float excess = 0;
    for (float layerBits = mostBits; layerBits > 0; layerBits -= excess) {
        limited = EncodeImage(*DecodeImage(codeStream, pixels), pixels, static_cast<float>(frameBits) / layerBits);
        excess = static_cast<float>(limited.size() * 8) - mostBits;
        if (excess <= 0)
            break;
    }
    sink(limited);
}

void RegisterJpeg2000Codec() {
    RegisterCodec(DMCodecId::Jpeg2000, DMJpeg2000::Encode, DMJpeg2000::Decode, DMJpeg2000::Transcode);
}
