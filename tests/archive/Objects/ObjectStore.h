#pragma once

#include "archive/Objects/Record.h"

#include <filesystem>
#include <functional>
#include <mutex>
#include <shared_mutex>
#include <unordered_map>

namespace archive {

struct StoredObject {
    unsigned number = 0; // in the order of arrival; it names the file
    int disk = 0;        // not 0: offline, on the disk of that number
    E_TransferSyntax transferSyntax = EXS_Unknown;
    Record attributes;

    const std::string& Uid() const { return attributes.Value(DCM_SOPInstanceUID); }
};

using ObjectPointer = std::shared_ptr<const StoredObject>;

// The steps of a change, each told as it goes on with the part that is done, in percent.
enum class ChangeStep { Modify, Verify, Replace };
using ProgressReport = std::function<void(ChangeStep, int percent)>;

// The objects of the archive: one file each in a folder, named by a number, and an index of their attributes in memory,
// which is read again at each start. All operations may be called from any thread.
class ObjectStore {
public:
    explicit ObjectStore(std::filesystem::path folder);

    // Takes copies of DICOM files, or of all in a folder and its sub-folders, but for objects that it holds already.
    void Import(const std::filesystem::path& fileOrFolder);

    std::vector<ObjectPointer> Objects() const; // in the order of their arrival
    ObjectPointer Find(const std::string& uid) const;
    // The UIDs of those that hold this value, such as all of a study.
    std::vector<std::string> FindAll(const DcmTagKey& tag, const std::string& value) const;

    // Nothing when the object's disk is not in the drive or its file cannot be read.
    std::unique_ptr<DcmFileFormat> Load(const StoredObject& object) const;

    // A second object of the same UID takes the place of the first.
    bool Store(std::unique_ptr<DcmDataset> data);
    bool Delete(const std::string& uid);
    bool MoveToDisk(const std::string& uid, int disk);

    // Changes objects together: all of them, or none when one cannot be changed.
    using Change = std::function<bool(DcmDataset&)>; // false: it cannot be made
    bool ChangeObjects(const std::vector<std::string>& uids, const Change& change, const ProgressReport& report = {});

private:
    std::filesystem::path PathOf(unsigned number) const;
    std::filesystem::path NewCopyOf(unsigned number) const; // a file on its way in, left over only by a killed archive
    void ReadFolder();
    bool TakeNewCopy(unsigned number);
    void AddToIndex(ObjectPointer object);

    const std::filesystem::path folder;
    std::mutex changing; // held while files change; taken before the index lock
    mutable std::shared_mutex indexLock;
    std::map<unsigned, ObjectPointer> objects;
    std::unordered_map<std::string, unsigned> numbers; // by SOP Instance UID
    unsigned lastNumber = 0;
};

} // namespace archive
