#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

// Data sets, in implicit VR little endian, and what goes over the network, byte by byte, so that it can also be wrong.
namespace test {

inline constexpr std::uint32_t undefinedLength = 0xFFFFFFFF;

inline std::string Number(std::uint32_t value, int bytes) {
    std::string text;
    for (int i = 0; i < bytes; ++i)
        text += static_cast<char>(value >> 8 * i);
    return text;
}

inline std::string Header(std::uint32_t tag, std::uint32_t length) {
    return Number(tag >> 16, 2) + Number(tag, 2) + Number(length, 4);
}

inline std::string Element(std::uint32_t tag, std::string_view value) {
    return Header(tag, static_cast<std::uint32_t>(value.size())) + std::string(value);
}

inline std::string Repeat(const std::string& text, int times) {
    std::string result;
    for (int i = 0; i < times; ++i)
        result += text;
    return result;
}

// Content sequences one inside the other, all of undefined length.
inline std::string NestedSequences(int depth) {
    const auto begin = Header(0x0040A730, undefinedLength) + Header(0xFFFEE000, undefinedLength);
    const auto end = Header(0xFFFEE00D, 0) + Header(0xFFFEE0DD, 0);
    return Repeat(begin, depth) + Repeat(end, depth);
}

inline std::string BigEndian(std::size_t value, int bytes) {
    const std::string number = Number(static_cast<std::uint32_t>(value), bytes);
    return {number.rbegin(), number.rend()};
}

// A part of a request for an association.
inline std::string Item(char type, const std::string& content, int length = -1) {
    return std::string{type, 0} + BigEndian(length < 0 ? content.size() : static_cast<std::size_t>(length), 2) +
           content;
}
inline std::string Request(const std::string& items, std::string calledTitle = "WS") {
    calledTitle.resize(16, ' ');
    const std::string content =
        std::string("\0\x01\0\0", 4) + calledTitle + "CALLER          " + std::string(32, '\0') + items;
    return std::string("\x01\0", 2) + BigEndian(content.size(), 4) + content;
}

// Of a message without data set unless it is said to have one.
inline std::string Command(int command, bool hasDataset, const std::string& sopInstanceUid = "1.23") {
    constexpr int withoutDataset = 0x0101;
    return Element(0x00000002, std::string("1.2.840.10008.1.1") + '\0') +
           Element(0x00000100, Number(static_cast<std::uint32_t>(command), 2)) + Element(0x00000110, Number(7, 2)) +
           Element(0x00000800, Number(hasDataset ? 1 : withoutDataset, 2)) + Element(0x00001000, sopInstanceUid);
}

// A packet with a part of a message.
enum class Fragment : char { Dataset = 0, Command = 1, LastOfDataset = 2, LastOfCommand = 3 };
inline std::string Packet(int contextId, Fragment kind, const std::string& bytes) {
    return std::string("\x04\0", 2) + BigEndian(bytes.size() + 6, 4) + BigEndian(bytes.size() + 2, 4) +
           static_cast<char>(contextId) + static_cast<char>(kind) + bytes;
}

inline std::span<const std::byte> AsBytes(const std::string& text) {
    return std::as_bytes(std::span(text));
}

} // namespace test
