#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

// Data sets byte by byte in implicit VR little endian, so that they can also be wrong.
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

inline std::span<const std::byte> AsBytes(const std::string& text) {
    return std::as_bytes(std::span(text));
}

} // namespace test
