#pragma once

#include "DicomDataModel/DataSets/DMDataset.h"

#include <filesystem>
#include <mutex>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

// The directory of a medium: what its DICOMDIR says about the patients, studies, series and images on it. It is read
// once, when it is made; any thread may ask.
class DicomDirectory {
public:
    struct Record {
        int level = -1;
        std::string key;      // Patient ID, or the UID of the study, series or image
        std::string fileId;   // of an image
        int parent = -1;      // the record one level up, by its place among them; -1 when there is none
        std::size_t item = 0; // its place in the file
    };

    // UIDs alone do not name an image: a device may have begun its numbers anew. What is not known is empty.
    struct ImageKeys {
        std::string sopInstanceUid;
        std::string seriesInstanceUid;
        std::string studyInstanceUid;
        std::string patientId;
    };

    explicit DicomDirectory(const std::filesystem::path& path);
    DicomDirectory(const DicomDirectory&) = delete;
    DicomDirectory& operator=(const DicomDirectory&) = delete;

    const std::string& GetIdentity() const { return identity; }
    // Another medium has another one, also where its writer gives all of them the same UID, or none. Empty when there
    // is no such file.
    static std::string Identify(const std::filesystem::path& path);

    // Each before the ones below it. Those out of use, and of kinds that are not shown, have the level -1.
    const std::vector<Record>& GetRecords() const { return records; }

    const Record* GetParent(const Record& record) const {
        return record.parent < 0 ? nullptr : &records[static_cast<std::size_t>(record.parent)];
    }

    // The record itself or the one above it on this level. Null when the directory does not tell.
    const Record* FindAncestor(const Record& record, int level) const;
    // Whether the record lies below the one with this key. True when the key is not known.
    bool IsBelow(const Record& record, int level, const std::string& key) const;

    // The ID of the image's file; null when there is none. When several patients have the image, the ID of the wanted
    // one's.
    const std::string* FindImage(const ImageKeys& wanted) const;

    // Adds those of the attributes to the data set that the record holds and the data set does not. False when the
    // record does not tell its character set.
    bool CopyValues(const Record& record, std::span<const std::uint32_t> tags, DMDataset& target) const;

private:
    const std::string identity;
    std::unique_ptr<DMDataset> dataset;
    std::vector<Record> records;
    std::unordered_multimap<std::string_view, const Record*> images; // by their UIDs
    mutable std::mutex lock;                                         // one thread at a time may read the data set
    mutable DMDataset lastRead;
};
