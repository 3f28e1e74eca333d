#pragma once

#include "Disctor/DiscSession.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfile.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"

#include <atomic>
#include <cstddef>
#include <filesystem>
#include <functional>
#include <map>
#include <set>
#include <span>
#include <stop_token>
#include <string>
#include <vector>

class DMDataset;
class DMImage;

// Loads images from their archive, puts them on a disc and deletes them from their work list, which nobody else uses.
class DiscFiller {
public:
    using WriteDisc = std::function<bool()>; // false when the others are not to go on the next one

    // A full disc is written, not on the user-interface thread.
    DiscFiller(const DiscSession& disc, ArchiveOperations& operations, const DMPACSProfile& profile,
               std::set<std::string> wholeStudies, WriteDisc writeFullDisc);

    // They take the place of the same images on this disc, and whole studies that of all that it had of them. False
    // when it has to stop.
    bool Add(std::vector<DMImage*> images);

    // "3 of 4 images are missing.", and whom images name who is not their patient. Empty when all is well.
    std::string DescribeDoubts() const;

private:
    struct LoadedImage {
        std::string name; // on the disc
        DMDataset* dataset;
    };
    using Images = std::span<DMImage* const>;

    bool AddAll(Images images, std::atomic<std::size_t>& count, const std::stop_token& stop);
    std::vector<LoadedImage> Load(Images images, const std::stop_token& stop);
    LoadedImage Check(DMImage& image);
    bool AddImage(const LoadedImage& image);
    void FindFormer();
    void RemoveFormer(const DMDataset& image);

    const DiscSession disc;
    const ArchiveOperations::Observer observer;
    DMArchiveLocation location; // sends images in full quality
    DMPACSProfile profile;
    const std::set<std::string> wholeStudies; // their UIDs
    const WriteDisc writeFullDisc;

    std::uintmax_t size = 0;                             // of the disc
    std::map<std::string, std::filesystem::path> former; // what was on it before, by UIDs
    std::size_t total = 0, missing = 0, number = 0;
    std::string failure;              // why the first one is missing
    std::set<std::string> otherNames; // in images
};
