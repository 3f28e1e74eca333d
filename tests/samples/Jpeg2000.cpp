#include "samples/Jpeg2000.h"

#include <openjpeg.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <memory>
#include <stdexcept>

namespace samples {

namespace {

template <auto destroy>
struct Destroy {
    void operator()(auto* object) const { destroy(object); }
};
using Image = std::unique_ptr<opj_image_t, Destroy<opj_image_destroy>>;
using Codec = std::unique_ptr<opj_codec_t, Destroy<opj_destroy_codec>>;
using Stream = std::unique_ptr<opj_stream_t, Destroy<opj_stream_destroy>>;

// A growing block of memory that the encoder writes to like a file
struct Memory {
    std::vector<std::uint8_t> bytes;
    std::size_t place = 0;
};

OPJ_SIZE_T Write(void* source, OPJ_SIZE_T size, void* user) {
    auto& memory = *static_cast<Memory*>(user);
    memory.bytes.resize(std::max(memory.bytes.size(), memory.place + size));
    std::memcpy(memory.bytes.data() + memory.place, source, size);
    memory.place += size;
    return size;
}

OPJ_BOOL Seek(OPJ_OFF_T place, void* user) {
    static_cast<Memory*>(user)->place = static_cast<std::size_t>(place);
    return OPJ_TRUE;
}

OPJ_OFF_T Skip(OPJ_OFF_T distance, void* user) {
    static_cast<Memory*>(user)->place += static_cast<std::size_t>(distance);
    return distance;
}

Stream StreamTo(Memory& memory) {
    Stream stream(opj_stream_default_create(OPJ_FALSE));
    opj_stream_set_user_data(stream.get(), &memory, nullptr);
    opj_stream_set_write_function(stream.get(), Write);
    opj_stream_set_seek_function(stream.get(), Seek);
    opj_stream_set_skip_function(stream.get(), Skip);
    return stream;
}

Image ToImage(const Frame& frame) {
    std::array<opj_image_cmptparm_t, 3> components{};
    for (auto& component : components) {
        component.dx = component.dy = 1;
        component.w = static_cast<OPJ_UINT32>(frame.columns);
        component.h = static_cast<OPJ_UINT32>(frame.rows);
        component.prec = static_cast<OPJ_UINT32>(frame.bitsStored);
    }
    const auto samples = static_cast<std::size_t>(frame.samples);
    Image image(opj_image_create(static_cast<OPJ_UINT32>(samples), components.data(),
                                 samples == 3 ? OPJ_CLRSPC_SRGB : OPJ_CLRSPC_GRAY));
    if (!image)
        throw std::bad_alloc();
    image->x1 = components[0].w;
    image->y1 = components[0].h;

    const std::size_t width = frame.bitsStored > 8 ? 2 : 1;
    const std::size_t pixels = static_cast<std::size_t>(frame.columns) * static_cast<std::size_t>(frame.rows);
    for (std::size_t pixel = 0; pixel < pixels; ++pixel)
        for (std::size_t sample = 0; sample < samples; ++sample) {
            const std::uint8_t* bytes = &frame.bytes[(pixel * samples + sample) * width];
            image->comps[sample].data[pixel] = width == 2 ? bytes[0] | bytes[1] << 8 : bytes[0];
        }
    return image;
}

} // namespace

std::vector<std::uint8_t> EncodeJpeg2000(const Frame& frame, bool lossless) {
    opj_cparameters_t parameters;
    opj_set_default_encoder_parameters(&parameters);
    parameters.tcp_numlayers = 1;
    parameters.cp_disto_alloc = 1;
    parameters.tcp_rates[0] = lossless ? 0 : 10;
    parameters.irreversible = lossless ? 0 : 1;
    parameters.tcp_mct = frame.samples == 3;
    // Each resolution halves the image; there have to be pixels left.
    while (parameters.numresolution > 1 && std::min(frame.columns, frame.rows) >> (parameters.numresolution - 1) == 0)
        --parameters.numresolution;

    Memory memory;
    const auto image = ToImage(frame);
    const Codec codec(opj_create_compress(OPJ_CODEC_J2K));
    const auto stream = StreamTo(memory);
    if (!opj_setup_encoder(codec.get(), &parameters, image.get()) ||
        !opj_start_compress(codec.get(), image.get(), stream.get()) || !opj_encode(codec.get(), stream.get()) ||
        !opj_end_compress(codec.get(), stream.get()))
        throw std::runtime_error("The image cannot be compressed");
    return memory.bytes;
}

} // namespace samples
