#pragma once

#include "Disctor/DiscSession.h"
#include "Platform/Windows/WeakPointer.h"
#include "WorklistViewer/Discs/StoredMarks.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <set>
#include <stop_token>
#include <string>
#include <utility>
#include <vector>

class DMDataset;
class DMImage;
class DiscContent;

// Puts images on a disc. When it is full, it is written, and the others go on the next one.
class DiscFiller {
public:
    using Images = std::vector<std::pair<std::string, platform::WeakPointer<DMImage>>>; // with their UIDs
    using WriteDisc = std::function<bool(const DiscContent&)>; // false when that fails, or the user does not want it

    // Gives the images the marks that were stored since they were loaded. Adds to the UIDs of what has been copied.
    DiscFiller(const DiscSession& disc, const StoredMarks& marks, std::set<std::string>& copied,
               WriteDisc writeFullDisc)
        : disc(disc), marks(marks), copied(copied), writeFullDisc(std::move(writeFullDisc)) {}

    // They take the place of the same images on this disc. False when it has to stop, so that the disc is not whole.
    // What is too large for any disc is told and left out.
    bool Add(const Images& images);

private:
    void RemoveFormer(const std::set<std::string>& uids, const std::stop_token& stop);
    std::unique_ptr<DMDataset> Copy(DMImage& image, const std::string& uid) const;
    bool BeginStudy(const std::string& study, std::uintmax_t size);
    bool ProvideRoom(const std::string& study, std::uintmax_t size);
    bool AddImage(const DMDataset& image, const std::string& uid, const std::string& name);

    const DiscSession disc;
    const StoredMarks& marks;
    std::set<std::string>& copied;
    const WriteDisc writeFullDisc; // not on the user-interface thread
};
