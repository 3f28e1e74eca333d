#include "archive/Transcoding/Jpeg2000.h"

#include <openjpeg.h>

#include <algorithm>
#include <cstring>
#include <memory>

namespace archive {

namespace {

using Codec = std::unique_ptr<opj_codec_t, decltype(&opj_destroy_codec)>;
using Image = std::unique_ptr<opj_image_t, decltype(&opj_image_destroy)>;
using Stream = std::unique_ptr<opj_stream_t, decltype(&opj_stream_destroy)>;

struct Source {
    std::span<const std::uint8_t> bytes;
    std::size_t place = 0;
};

OPJ_SIZE_T Read(void* buffer, OPJ_SIZE_T size, void* data) {
    auto& source = *static_cast<Source*>(data);
    const auto count = std::min(size, source.bytes.size() - source.place);
    if (count == 0)
        return static_cast<OPJ_SIZE_T>(-1);
    std::memcpy(buffer, source.bytes.data() + source.place, count);
    source.place += count;
    return count;
}

OPJ_OFF_T Skip(OPJ_OFF_T size, void* data) {
    auto& source = *static_cast<Source*>(data);
    const auto left = static_cast<OPJ_OFF_T>(source.bytes.size() - source.place);
    const auto count = std::clamp<OPJ_OFF_T>(size, 0, left);
    source.place += static_cast<std::size_t>(count);
    return count;
}

OPJ_BOOL Seek(OPJ_OFF_T place, void* data) {
    auto& source = *static_cast<Source*>(data);
    if (place < 0 || static_cast<std::size_t>(place) > source.bytes.size())
        return OPJ_FALSE;
    source.place = static_cast<std::size_t>(place);
    return OPJ_TRUE;
}

OPJ_SIZE_T Write(void* buffer, OPJ_SIZE_T size, void* data) {
    auto& bytes = *static_cast<std::vector<std::uint8_t>*>(data);
    const auto* first = static_cast<const std::uint8_t*>(buffer);
    bytes.insert(bytes.end(), first, first + size);
    return size;
}

// Where the sample of a pixel lies in the frame.
std::size_t PlaceOf(std::size_t pixel, unsigned sample, const FrameFormat& format) {
    const auto pixels = std::size_t(format.rows) * format.columns;
    return (format.inPlanes ? sample * pixels + pixel : pixel * format.samples + sample) * format.bytesPerSample;
}

OPJ_INT32 ReadSample(const std::uint8_t* place, const FrameFormat& format) {
    const int value = format.bytesPerSample == 1 ? place[0] : place[0] | place[1] << 8;
    const int unusedBits = 32 - static_cast<int>(format.bitsStored);
    const auto highest = static_cast<std::uint32_t>(value) << unusedBits;
    return format.isSigned ? static_cast<OPJ_INT32>(highest) >> unusedBits
                           : static_cast<OPJ_INT32>(highest >> unusedBits);
}

bool Agrees(const opj_image_t& image, const FrameFormat& format) {
    return image.numcomps == format.samples &&
           std::all_of(image.comps, image.comps + image.numcomps, [&](const opj_image_comp_t& component) {
               return component.w == format.columns && component.h == format.rows && component.data;
           });
}

} // namespace

std::vector<std::uint8_t> EncodeJpeg2000(std::span<const std::uint8_t> frame, const FrameFormat& format) {
    std::vector<opj_image_cmptparm_t> components(format.samples);
    for (auto& component : components) {
        component.dx = component.dy = 1;
        component.w = format.columns;
        component.h = format.rows;
        component.prec = format.bitsStored;
        component.sgnd = format.isSigned;
    }
    const Image image(
        opj_image_create(format.samples, components.data(), format.samples == 1 ? OPJ_CLRSPC_GRAY : OPJ_CLRSPC_SRGB),
        opj_image_destroy);
    if (!image)
        return {};
    image->x1 = format.columns;
    image->y1 = format.rows;
    for (unsigned sample = 0; sample < format.samples; ++sample)
        for (std::size_t pixel = 0; pixel < std::size_t(format.rows) * format.columns; ++pixel)
            image->comps[sample].data[pixel] = ReadSample(frame.data() + PlaceOf(pixel, sample, format), format);

    opj_cparameters_t parameters;
    opj_set_default_encoder_parameters(&parameters);
    parameters.tcp_numlayers = 1;
    parameters.cp_disto_alloc = 1;
    parameters.tcp_mct = 0; // the colours stay as the data set names them
    while (parameters.numresolution > 1 && std::min(format.rows, format.columns) >> (parameters.numresolution - 1) == 0)
        --parameters.numresolution;
    std::vector<std::uint8_t> bytes;
    const Codec codec(opj_create_compress(OPJ_CODEC_J2K), opj_destroy_codec);
    const Stream stream(opj_stream_default_create(OPJ_FALSE), opj_stream_destroy);
    opj_stream_set_write_function(stream.get(), Write);
    opj_stream_set_user_data(stream.get(), &bytes, nullptr);
    const bool encoded = opj_setup_encoder(codec.get(), &parameters, image.get()) &&
                         opj_start_compress(codec.get(), image.get(), stream.get()) &&
                         opj_encode(codec.get(), stream.get()) && opj_end_compress(codec.get(), stream.get());
    return encoded ? bytes : std::vector<std::uint8_t>();
}

bool DecodeJpeg2000(std::span<const std::uint8_t> bytes, const FrameFormat& format, std::span<std::uint8_t> frame) {
    Source source{bytes};
    const Codec codec(opj_create_decompress(OPJ_CODEC_J2K), opj_destroy_codec);
    const Stream stream(opj_stream_default_create(OPJ_TRUE), opj_stream_destroy);
    opj_stream_set_read_function(stream.get(), Read);
    opj_stream_set_skip_function(stream.get(), Skip);
    opj_stream_set_seek_function(stream.get(), Seek);
    opj_stream_set_user_data(stream.get(), &source, nullptr);
    opj_stream_set_user_data_length(stream.get(), bytes.size());
    opj_dparameters_t parameters;
    opj_set_default_decoder_parameters(&parameters);
    opj_image_t* decoded = nullptr;
    const bool readable =
        opj_setup_decoder(codec.get(), &parameters) && opj_read_header(stream.get(), codec.get(), &decoded);
    const Image image(decoded, opj_image_destroy);
    // The sizes of the head are compared before memory is taken for them.
    if (!readable || image->x1 - image->x0 != format.columns || image->y1 - image->y0 != format.rows ||
        !opj_decode(codec.get(), stream.get(), image.get()) || !Agrees(*image, format))
        return false;
    for (unsigned sample = 0; sample < format.samples; ++sample) {
        for (std::size_t pixel = 0; pixel < std::size_t(format.rows) * format.columns; ++pixel) {
            const auto value = image->comps[sample].data[pixel];
            auto* place = frame.data() + PlaceOf(pixel, sample, format);
            place[0] = static_cast<std::uint8_t>(value);
            if (format.bytesPerSample == 2)
                place[1] = static_cast<std::uint8_t>(value >> 8);
        }
    }
    return true;
}

} // namespace archive
