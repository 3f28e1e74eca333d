#include "DicomDataModel/DicomIdentity.h"

#include <algorithm>
#include <random>

std::string GenerateUid() {
    std::random_device random;
    unsigned __int128 uuid = 0;
    for (int part = 0; part < 4; ++part)
        uuid = uuid << 32 | random();
    // Version 4, variant 1: a UUID of random numbers.
    constexpr auto ones = [](int count, int from) {
        return ((static_cast<unsigned __int128>(1) << count) - 1) << from;
    };
    uuid = (uuid & ~ones(4, 76)) | static_cast<unsigned __int128>(4) << 76;
    uuid = (uuid & ~ones(2, 62)) | static_cast<unsigned __int128>(2) << 62;

    std::string digits;
    for (; uuid != 0; uuid /= 10)
        digits += static_cast<char>('0' + static_cast<int>(uuid % 10));
    std::ranges::reverse(digits);
    return "2.25." + digits;
}
