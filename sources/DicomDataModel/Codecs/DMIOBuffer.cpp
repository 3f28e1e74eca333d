#include "DicomDataModel/Codecs/DMIOBuffer.h"

#include "DicomDataModel/Codecs/DMPixelData.h"
#include "LumedraInfrastructure/Errors/Log.h"

#include <algorithm>

namespace {

constexpr std::size_t pieceSize = 1 << 16;

DMCodecSink AppendTo(std::vector<std::uint8_t>& target) {
    return [&target](std::span<const std::uint8_t> bytes) {
        target.insert(target.end(), bytes.begin(), bytes.end());
        return bytes.size();
    };
}

const DMCodec* FindCodecOrLog(DMCodecId id) {
    const DMCodec* codec = FindCodec(id);
    if (!codec)
        LogTrace(LogLevel::Error, "Unknown Transfer Syntax");
    return codec;
}

} // namespace

void DMIOBuffer::SetMode(Mode newMode, DMCodecId codec) {
    mode = newMode;
    codecId = codec;
    equal = newMode == Mode::Verify;
}

bool DMIOBuffer::GetNextFragment() {
    available = {};
    buffer.clear();
    if (mode == Mode::Raw && owner.IsEncapsulated()) {
        available = owner.NextFragment();
        return !available.empty();
    }
    if (mode != Mode::Encode && !owner.IsEncapsulated())
        return LoadNative();

    const DMCodec* codec = FindCodecOrLog(codecId);
    if (!codec)
        return false;
    try {
        return owner.IsEncapsulated() ? LoadFromFrame(*codec) : LoadEncoded(*codec);
    } catch (const std::exception&) {
        LogTrace(LogLevel::Error, "Exception in DMIOBuffer::GetNextFragment");
        equal = false;
        if (mode == Mode::Verify)
            return false;
        throw;
    }
}

bool DMIOBuffer::LoadNative() {
    if (reader) {
        buffer.resize(pieceSize);
        available = std::span(buffer).first(reader(buffer));
    } else {
        const std::span<const std::uint8_t> rest = owner.GetNativeBytes().subspan(nativePosition);
        available = rest.first(std::min(rest.size(), pieceSize));
        nativePosition += available.size();
    }
    return !available.empty();
}

bool DMIOBuffer::LoadEncoded(const DMCodec& codec) {
    const DMPixelModule& pixels = owner.GetPixelModule();
    std::vector<std::uint8_t> frame(
        reader ? pixels.FrameSize() : std::min<std::uint64_t>(pixels.FrameSize(), owner.GetNativeBytes().size()));
    frame.resize(reader ? reader(frame) : owner.ReadNative(frame));
    if (frame.empty())
        return false;
    codec.Encode(ReadFragments({frame}), AppendTo(buffer), pixels);
    available = buffer;
    return true;
}

bool DMIOBuffer::LoadFromFrame(const DMCodec& codec) {
    const DMPixelModule& pixels = owner.GetPixelModule();
    const std::vector<DMPixelData::Fragment> frame = owner.NextFrame();
    if (frame.empty())
        return false;
    if (mode == Mode::Transcode) {
        codec.Transcode(ReadFragments(frame), AppendTo(buffer), rate, pixels);
    } else if (mode == Mode::Verify) {
        codec.Decode(
            ReadFragments(frame), [this](std::span<const std::uint8_t> bytes) { return Compare(bytes); }, pixels);
    } else {
        codec.Decode(ReadFragments(frame), AppendTo(buffer), pixels);
    }
    if (mode == Mode::Encode) {
        const DMCodec* target = FindCodecOrLog(owner.GetTargetCodec());
        if (!target)
            return false;
        const std::vector<std::uint8_t> native = std::exchange(buffer, {});
        target->Encode(ReadFragments({native}), AppendTo(buffer), pixels);
    }
    available = buffer;
    return true;
}

std::size_t DMIOBuffer::Compare(std::span<const std::uint8_t> bytes) {
    std::vector<std::uint8_t> expected(bytes.size());
    const bool isComplete = reference && reference->ReadNative(expected) == expected.size();
    equal = equal && isComplete && std::ranges::equal(expected, bytes);
    return bytes.size();
}

std::size_t DMIOBuffer::Read(std::span<std::uint8_t> target) {
    std::size_t count = 0;
    while (count < target.size() && (!available.empty() || GetNextFragment())) {
        const std::size_t copied = std::min(available.size(), target.size() - count);
        std::ranges::copy(available.first(copied), target.begin() + static_cast<std::ptrdiff_t>(count));
        available = available.subspan(copied);
        count += copied;
    }
    return count;
}
