#include "DicomDataModel/Network/AssociationRequestPdu.h"

namespace {

using Bytes = std::span<const std::byte>;

constexpr std::size_t maximalUidLength = 64;
constexpr std::size_t titleLength = 16;
constexpr std::size_t calledTitle = pduHeadLength + 4; // after the protocol version
constexpr std::size_t callingTitle = calledTitle + titleLength;
constexpr std::size_t fixedLength = callingTitle + titleLength + 32; // with room for more

std::size_t GetNumber(Bytes bytes, std::size_t position) {
    return std::to_integer<std::size_t>(bytes[position]) << 8 | std::to_integer<std::size_t>(bytes[position + 1]);
}

// Items follow each other to the end, each with its type, an empty byte, the length and the content.
template <class Rule>
bool AreItems(Bytes bytes, Rule isValid) {
    while (!bytes.empty()) {
        if (bytes.size() < 4 || bytes.size() - 4 < GetNumber(bytes, 2))
            return false;
        const Bytes content = bytes.subspan(4, GetNumber(bytes, 2));
        if (!isValid(std::to_integer<int>(bytes[0]), content))
            return false;
        bytes = bytes.subspan(4 + content.size());
    }
    return true;
}

bool IsTitle(Bytes title) {
    const auto first = std::ranges::find_if(title, [](std::byte letter) { return letter != std::byte(' '); });
    return first != title.end() && *first != std::byte(0);
}

bool IsUid(Bytes content) {
    return content.size() <= maximalUidLength;
}

bool IsPresentationContext(Bytes content) {
    int transferSyntaxes = 0;
    const auto isValid = [&](int type, Bytes item) {
        transferSyntaxes += type == 0x40;
        return (type != 0x30 && type != 0x40) || IsUid(item);
    };
    return content.size() >= 4 && AreItems(content.subspan(4), isValid) && transferSyntaxes > 0;
}

bool IsRole(Bytes content) {
    return content.size() >= 4 && GetNumber(content, 0) + 4 <= content.size();
}

bool IsExtendedNegotiation(Bytes content) {
    return content.size() >= 2 && GetNumber(content, 0) + 2 <= content.size();
}

// A second text, the password, only belongs to the kind with a name and a password.
bool IsUserIdentity(Bytes content) {
    if (content.size() < 6 || GetNumber(content, 2) + 6 > content.size())
        return false;
    const std::size_t first = GetNumber(content, 2);
    const std::size_t second = GetNumber(content, 4 + first);
    return first + second + 6 == content.size() && (second == 0 || content[0] == std::byte(2));
}

bool IsUserInformation(Bytes content) {
    int identities = 0;
    return AreItems(content, [&](int type, Bytes item) {
        switch (type) {
        case 0x51: // longest message
            return item.size() == 4;
        case 0x52: // implementation class
        case 0x55: // and its version
            return IsUid(item);
        case 0x54:
            return IsRole(item);
        case 0x56:
            return IsExtendedNegotiation(item);
        case 0x58:
            return IsUserIdentity(item) && ++identities == 1;
        default:
            return type != 0x59; // which is only for answers
        }
    });
}

} // namespace

std::size_t GetPduLength(Bytes head) {
    return pduHeadLength + (GetNumber(head, 2) << 16 | GetNumber(head, 4));
}

bool IsAssociationRequest(Bytes pdu) {
    if (pdu.size() < fixedLength || pdu[0] != std::byte(1) || GetPduLength(pdu) != pdu.size() ||
        !IsTitle(pdu.subspan(calledTitle, titleLength)) || !IsTitle(pdu.subspan(callingTitle, titleLength)))
        return false;
    int userInformation = 0;
    return AreItems(pdu.subspan(fixedLength), [&](int type, Bytes item) {
        switch (type) {
        case 0x10: // application context
            return IsUid(item);
        case 0x20:
            return IsPresentationContext(item);
        case 0x50:
            return IsUserInformation(item) && ++userInformation == 1;
        default:
            return type != 0x21; // which is only for answers
        }
    });
}
