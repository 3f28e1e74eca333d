#pragma once

#include <cstddef>
#include <span>

// Whether these bytes are a request for an association that holds together: each item lies within the one around it.
// The toolkit's parser loses memory with others.
bool IsAssociationRequest(std::span<const std::byte> pdu);

// The first bytes of every message of the protocol; they tell its length.
inline constexpr std::size_t pduHeadLength = 6;
std::size_t GetPduLength(std::span<const std::byte> head); // the head included
