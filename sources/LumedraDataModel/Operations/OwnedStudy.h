#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

class DMArchiveLocation;
class DMDicomTreeElement;

// A study and whose it is, as stored.
struct OwnedStudy {
    struct Patient {
        std::string id;
        std::string name;
        std::string birthDate;

        bool operator==(const Patient&) const = default;
        bool IsSameAs(const Patient& other) const; // though differently written
        std::string Describe() const;
    };

    explicit OwnedStudy(const std::function<std::string(std::uint32_t)>& find);

    std::string uid;
    Patient patient;
};

using StudyKey = std::pair<std::uint32_t, std::string>; // a tag and its value

// Asks the archive for the studies of each key while the user waits. Throws when it does not tell, or is silent for so
// long.
std::vector<OwnedStudy> FindOwnedStudies(const std::set<StudyKey>& keys, const DMArchiveLocation& archive,
                                         std::chrono::seconds longestSilence);

using StudiesOfImages = std::multimap<std::string, std::string>; // their UIDs, by those of the images

StudiesOfImages ReadStudiesOfImages(const std::vector<DMDicomTreeElement*>& images);

// An archive may have one image in several studies.
bool IsInStudy(const StudiesOfImages& images, const StudiesOfImages::value_type& image);

// Asks the archive in which studies it has these images. It tells of none when it cannot look for images alone. Throws
// when it is busy, or silent for so long.
StudiesOfImages FindStudiesOfImages(const StudiesOfImages& images, const DMArchiveLocation& archive,
                                    std::chrono::seconds longestSilence);

// "Doe, John, ID 4711", or several: whose these images are in the archive, which has them in the present studies. Empty
// when there are none.
std::string DescribeOwners(const StudiesOfImages& images, const StudiesOfImages& present,
                           const DMArchiveLocation& archive, std::chrono::seconds longestSilence);
