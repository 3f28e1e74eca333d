#include "DicomDataModel/Network/ReceivedData.h"

#include "Platform/System/Memory.h"

#include <dcmtk/dcmdata/dcerror.h>

#include <cstring>
#include <new>

namespace {

constexpr std::size_t megabyte = 1024 * 1024;
constexpr std::size_t firstBlockLength = 16 * megabyte;
constexpr std::size_t blockLength = 32 * megabyte; // the system gets such blocks back as soon as they are freed
constexpr std::size_t mostPutBack = 1024;

} // namespace

ReceivedData::Block& ReceivedData::GetBlockWithRoom() {
    if (blocks.back().size() < (blocks.size() == 1 ? firstBlockLength : blockLength))
        return blocks.back();
    // The system would rather end the program than refuse a block.
    if (platform::GetAvailableMemory() < 4 * blockLength)
        throw std::bad_alloc();
    blocks.emplace_back().reserve(blockLength);
    return blocks.back();
}

void ReceivedData::Append(std::span<const std::byte> bytes) {
    length += bytes.size();
    rest += bytes.size();
    while (!bytes.empty()) {
        Block& block = GetBlockWithRoom();
        const std::size_t room = (blocks.size() == 1 ? firstBlockLength : blockLength) - block.size();
        const auto part = bytes.first(std::min(room, bytes.size()));
        block.insert(block.end(), part.begin(), part.end());
        bytes = bytes.subspan(part.size());
    }
}

void ReceivedData::Clear() {
    blocks.resize(1);
    blocks.front().clear();
    length = current = position = rest = 0;
    firstToFree = 1;
    condition = EC_Normal;
}

std::span<const std::byte> ReceivedData::TakeNext(std::size_t count) {
    if (position == blocks[current].size()) {
        ++current;
        position = 0;
    }
    const Block& block = blocks[current];
    const auto part = std::span(block).subspan(position, std::min(count, block.size() - position));
    position += part.size();
    rest -= part.size();
    if (part.size() >= mostPutBack)
        for (; firstToFree < current; ++firstToFree)
            blocks[firstToFree] = Block();
    return part;
}

offile_off_t ReceivedData::read(void* buffer, offile_off_t count) {
    auto* target = static_cast<std::byte*>(buffer);
    auto* const end = target + std::min(static_cast<std::size_t>(count), rest);
    const auto read = end - target;
    while (target != end) {
        const auto part = TakeNext(static_cast<std::size_t>(end - target));
        std::memcpy(target, part.data(), part.size());
        target += part.size();
    }
    return read;
}

offile_off_t ReceivedData::skip(offile_off_t count) {
    const std::size_t end = rest - std::min(static_cast<std::size_t>(count), rest);
    const std::size_t skipped = rest - end;
    while (rest > end)
        TakeNext(rest - end);
    return static_cast<offile_off_t>(skipped);
}

void ReceivedData::putback(offile_off_t count) {
    auto left = static_cast<std::size_t>(count);
    rest += left;
    for (; left > position && current > 0 && !blocks[current - 1].empty(); position = blocks[--current].size())
        left -= position;
    if (left > position)
        condition = EC_PutbackFailed;
    else
        position -= left;
}
