#pragma once

#include "Disctor/DiscSession.h"
#include "Platform/Windows/WeakPointer.h"

#include <cstdint>
#include <set>
#include <string>
#include <utility>
#include <vector>

class DMDataset;
class DMImage;

// Puts images on a disc. When it is full, it is written, and the others go on the next one.
class DiscFiller {
public:
    using Images = std::vector<std::pair<std::string, platform::WeakPointer<DMImage>>>; // with their UIDs

    // Adds to the UIDs of what is on the disc, and on earlier ones.
    DiscFiller(const DiscSession& disc, std::set<std::string>& copied) : disc(disc), copied(copied) {}

    // False when it has to stop, so that the disc is not whole. What is too large for any disc is told and left out.
    bool Add(const Images& images);

private:
    bool BeginStudy(const std::string& study, std::uintmax_t size);
    bool ProvideRoom(const std::string& study, std::uintmax_t size);
    bool AddImage(const DMDataset& image, const std::string& uid, const std::string& name);

    const DiscSession disc;
    std::set<std::string>& copied;
};
