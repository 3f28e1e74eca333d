#include "DicomDataModel/Network/DicomIdentity.h"

#include <random>

std::string GenerateUid() {
    // With the root, 94 random bits just fill the 64 characters that an identifier may have.
    static thread_local std::random_device random;
    std::uniform_int_distribution<std::uint64_t> first;
    std::uniform_int_distribution<std::uint32_t> second(0, 999'999'999);
    return UidRoot + std::string(".1.4.") + std::to_string(first(random)) + '.' + std::to_string(second(random));
}
