#include "DicomDataModel/Codecs/DMCodec.h"

#include "DicomDataModel/Codecs/DMJpeg2000.h"

#include <list>
#include <mutex>

DMCodec::DMCodec(DMCodecId id, Function encode, Function decode, TranscodeFunction transcode)
    : id(id), encode(std::move(encode)), decode(std::move(decode)), transcode(std::move(transcode)) {}

void DMCodec::Encode(const DMCodecSource& source, const DMCodecSink& sink, const DMPixelModule& pixels) const {
    if (encode)
        encode(source, sink, pixels);
}

void DMCodec::Decode(const DMCodecSource& source, const DMCodecSink& sink, const DMPixelModule& pixels) const {
    if (decode)
        decode(source, sink, pixels);
}

void DMCodec::Transcode(const DMCodecSource& source, const DMCodecSink& sink, float rate,
                        const DMPixelModule& pixels) const {
    if (transcode)
        transcode(source, sink, rate, pixels);
}

namespace {

// Codecs are only ever added, so that a codec once found stays valid.
struct Registry {
    std::mutex lock;
    std::list<DMCodec> codecs;
};

Registry& TheRegistry() {
    static Registry registry;
    return registry;
}

const DMCodec* Find(const Registry& registry, DMCodecId id) {
    const auto found = std::ranges::find(registry.codecs, id, &DMCodec::GetId);
    return found == registry.codecs.end() ? nullptr : &*found;
}

// The program's own codec is there before main.
[[maybe_unused]] const bool isJpeg2000Registered = (RegisterJpeg2000Codec(), true);

} // namespace

void RegisterCodec(DMCodecId id, DMCodec::Function encode, DMCodec::Function decode,
                   DMCodec::TranscodeFunction transcode) {
    Registry& registry = TheRegistry();
    const std::lock_guard guard(registry.lock);
    if (!Find(registry, id))
        registry.codecs.emplace_back(id, std::move(encode), std::move(decode), std::move(transcode));
}

const DMCodec* FindCodec(DMCodecId id) {
    Registry& registry = TheRegistry();
    const std::lock_guard guard(registry.lock);
    return Find(registry, id);
}
