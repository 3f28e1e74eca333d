#include "DicomDataModel/Codecs/Jpeg2000Stream.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr std::size_t chunk = 1 << 16;
constexpr auto endOfStream = static_cast<OPJ_SIZE_T>(-1);

} // namespace

Jpeg2000StreamPointer Jpeg2000Input::Open() {
    Jpeg2000StreamPointer stream(opj_stream_create(chunk, OPJ_TRUE), &opj_stream_destroy);
    opj_stream_set_user_data(stream.get(), this, nullptr);
    opj_stream_set_user_data_length(stream.get(), bytes.size());
    opj_stream_set_read_function(stream.get(), [](void* buffer, OPJ_SIZE_T length, void* user) {
        auto& self = *static_cast<Jpeg2000Input*>(user);
        const std::size_t count = std::min<std::size_t>(length, self.bytes.size() - self.position);
        if (count == 0)
            return endOfStream;
        std::memcpy(buffer, self.bytes.data() + self.position, count);
        self.position += count;
        return OPJ_SIZE_T{count};
    });
    opj_stream_set_skip_function(stream.get(), [](OPJ_OFF_T length, void* user) {
        auto& self = *static_cast<Jpeg2000Input*>(user);
        const auto left = static_cast<OPJ_OFF_T>(self.bytes.size() - self.position);
        if (length < 0 || left == 0)
            return OPJ_OFF_T{-1};
        self.position += static_cast<std::size_t>(std::min(length, left));
        return std::min(length, left);
    });
    opj_stream_set_seek_function(stream.get(), [](OPJ_OFF_T offset, void* user) {
        auto& self = *static_cast<Jpeg2000Input*>(user);
        if (offset < 0 || static_cast<std::size_t>(offset) > self.bytes.size())
            return OPJ_BOOL{OPJ_FALSE};
        self.position = static_cast<std::size_t>(offset);
        return OPJ_BOOL{OPJ_TRUE};
    });
    return stream;
}

Jpeg2000StreamPointer Jpeg2000Output::Open() {
    Jpeg2000StreamPointer stream(opj_stream_create(chunk, OPJ_FALSE), &opj_stream_destroy);
    opj_stream_set_user_data(stream.get(), this, nullptr);
    opj_stream_set_write_function(stream.get(), [](void* buffer, OPJ_SIZE_T length, void* user) {
        auto& self = *static_cast<Jpeg2000Output*>(user);
        self.bytes.resize(std::max<std::size_t>(self.bytes.size(), self.position + length));
        std::memcpy(self.bytes.data() + self.position, buffer, length);
        self.position += length;
        return length;
    });
    opj_stream_set_skip_function(stream.get(), [](OPJ_OFF_T length, void* user) {
        static_cast<Jpeg2000Output*>(user)->position += static_cast<std::size_t>(length);
        return length;
    });
    opj_stream_set_seek_function(stream.get(), [](OPJ_OFF_T offset, void* user) {
        static_cast<Jpeg2000Output*>(user)->position = static_cast<std::size_t>(offset);
        return OPJ_BOOL{OPJ_TRUE};
    });
    return stream;
}
