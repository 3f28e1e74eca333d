#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>

class DMArchiveLocation;
class DMDicomTreeElement;

// As the archive has him
struct StudyOwner {
    std::string Describe() const; // "Doe, John (4711)"

    std::string id, name, birthDate, sex;
};

// What the user knows of a study, which may leave the work list while he reads it.
struct ListedStudy {
    explicit ListedStudy(const DMDicomTreeElement& study);

    struct Series {
        using Sides = std::map<std::uint32_t, std::string>; // of a radiograph, by the tags that tell them

        std::string modality;
        std::map<std::string, Sides> images; // by their UIDs, as below
    };

    std::string uid;
    std::string missingCharacterSet; // of the archive's answers
    StudyOwner owner;
    std::map<std::string, Series> series; // without reports and the like
};

// What has become of it in the archive since. Images are named by their UIDs.
struct StudyNews {
    bool isTold = false; // else the archive is away, or too slow
    bool isGone = false;
    std::optional<StudyOwner> newOwner;
    std::set<std::string> newImages;
    std::set<std::string> goneImages;
    std::set<std::string> imagesWithOtherSide; // than they had
};

// Takes 5 seconds at most, while the user waits. Throws when he does not. On a disc, or without an archive, nothing
// changes.
StudyNews AskForNews(const ListedStudy& study, const DMArchiveLocation* archive);
