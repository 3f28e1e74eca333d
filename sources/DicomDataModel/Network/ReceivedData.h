#pragma once

#include <dcmtk/dcmdata/dcistrma.h>

#include <cstddef>
#include <span>
#include <vector>

// What has come of a data set, to be read once. A long one lies in blocks that are freed while it is read, so that it
// is never in memory twice.
class ReceivedData : public DcmProducer {
public:
    ReceivedData() = default;
    explicit ReceivedData(std::span<const std::byte> bytes) { Append(bytes); }

    void Append(std::span<const std::byte> bytes); // throws std::bad_alloc when the system has no room for it
    std::size_t GetLength() const { return length; }
    // Also after it was moved from. Keeps some memory for the next one: fresh memory costs more than filling it.
    void Clear();

    // For the toolkit
    OFBool good() const override { return condition.good(); }
    OFCondition status() const override { return condition; }
    OFBool eos() override { return rest == 0; }
    offile_off_t avail() override { return static_cast<offile_off_t>(rest); }
    offile_off_t read(void* buffer, offile_off_t count) override;
    offile_off_t skip(offile_off_t count) override;
    void putback(offile_off_t count) override;

private:
    using Block = std::vector<std::byte>;

    Block& GetBlockWithRoom();
    std::span<const std::byte> TakeNext(std::size_t count); // as much as lies in one block

    std::vector<Block> blocks{1};
    std::size_t length = 0;
    // What is not read yet begins here.
    std::size_t current = 0, position = 0;
    std::size_t rest = 0;
    std::size_t firstToFree = 1; // the first block is the one that is kept
    OFCondition condition = EC_Normal;
};
