#include "DicomDataModel/Discs/DicomDirectory.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DicomErrors.h"
#include "DicomDataModel/Network/DicomInput.h"
#include "LumedraInfrastructure/Errors/DMException.h"

#include <dcmtk/dcmdata/dctk.h>

#include <fstream>

namespace {

using Record = DicomDirectory::Record;

// A record with the places in the file of itself, the next one on its level and the first one below; 0 is none.
struct LinkedRecord {
    Record record;
    std::uint32_t offset = 0;
    std::uint32_t next = 0;
    std::uint32_t lower = 0;
};

std::uint32_t ReadOffset(DcmItem& item, const DcmTagKey& tag) {
    Uint32 offset = 0;
    item.findAndGetUint32(tag, offset);
    return offset;
}

// Many writers name files by UIDs, longer than other codes may be.
std::string ReadFileId(DcmItem& item) {
    OFString fileId;
    item.findAndGetOFStringArray(DCM_ReferencedFileID, fileId);
    return fileId.c_str();
}

std::string ReadText(const DMDataset& item, std::uint32_t tag) {
    std::string text;
    item.FindString(tag, text);
    return text;
}

std::uint32_t KeyTag(int recordLevel) {
    switch (recordLevel) {
    case level::Patient:
        return tag::PatientID;
    case level::Study:
        return tag::StudyInstanceUID;
    case level::Series:
        return tag::SeriesInstanceUID;
    default:
        return tag::ReferencedSOPInstanceUIDInFile;
    }
}

std::vector<LinkedRecord> ReadRecords(const DMDataset& dataset) {
    std::vector<LinkedRecord> records;
    DcmSequenceOfItems* sequence = nullptr;
    if (dataset.GetDcmDataset()->findAndGetSequence(DCM_DirectoryRecordSequence, sequence).bad())
        return records;
    // The toolkit's list has one place mark only: links and values are read one after the other, not side by side.
    for (auto* object = sequence->nextInContainer(nullptr); object; object = sequence->nextInContainer(object)) {
        auto& item = dynamic_cast<DcmDirectoryRecord&>(*object);
        records.push_back({.record = {.fileId = ReadFileId(item)},
                           .offset = item.getFileOffset(),
                           .next = ReadOffset(item, DCM_OffsetOfTheNextDirectoryRecord),
                           .lower = ReadOffset(item, DCM_OffsetOfReferencedLowerLevelDirectoryEntity)});
    }
    DMDataset item;
    for (std::size_t index = 0; index < records.size(); ++index) {
        dataset.GetSequenceItem(tag::DirectoryRecordSequence, index, item);
        Record& record = records[index].record;
        std::uint16_t inUse = 0xFFFF;
        item.FindUint16(tag::RecordInUseFlag, inUse);
        record.item = index;
        record.level = inUse ? item.GetLevelFromText(tag::DirectoryRecordType) : -1;
        record.key = ReadText(item, KeyTag(record.level));
    }
    return records;
}

// The records as a tree, however the file lists them. Links may also lead nowhere or in circles: each record is taken
// once, and when some cannot be reached there is no tree.
std::vector<Record> FollowLinks(const std::vector<LinkedRecord>& records, std::uint32_t first) {
    std::unordered_map<std::uint32_t, const LinkedRecord*> unreached;
    for (const LinkedRecord& linked : records)
        unreached.emplace(linked.offset, &linked);

    struct Step {
        std::uint32_t offset;
        int parent;
    };
    std::vector<Step> steps{{first, -1}};
    std::vector<Record> ordered;
    while (!steps.empty()) {
        const Step step = steps.back();
        steps.pop_back();
        const auto found = unreached.find(step.offset);
        if (found == unreached.end())
            continue;
        const LinkedRecord& linked = *found->second;
        unreached.erase(found);
        steps.push_back({linked.next, step.parent});
        steps.push_back({linked.lower, static_cast<int>(ordered.size())});
        ordered.emplace_back(linked.record).parent = step.parent;
    }
    if (std::ranges::any_of(unreached, [](const auto& left) { return left.second->record.level >= 0; }))
        ordered.clear();
    return ordered;
}

// Most writers list each record right before the ones below it.
std::vector<Record> KeepFileOrder(const std::vector<LinkedRecord>& records) {
    int latest[level::WorkList + 1];
    std::ranges::fill(latest, -1);
    std::vector<Record> ordered;
    for (const LinkedRecord& linked : records) {
        Record& record = ordered.emplace_back(linked.record);
        if (record.level < 0)
            continue;
        record.parent = latest[record.level + 1];
        latest[record.level] = static_cast<int>(ordered.size()) - 1;
        std::fill_n(latest, record.level, -1);
    }
    return ordered;
}

void CopyValue(const DMDataset& record, std::uint32_t tag, DMDataset& target) {
    std::string text;
    std::uint16_t number = 0;
    try {
        const auto found = record.FindString(tag, text);
        if (found == DMBasicErrorCode::SUCCESS || found == DMDicomErrorCode::NO_VALUE)
            target.SetValue(tag, text);
        else if (record.FindUint16(tag, number) == DMBasicErrorCode::SUCCESS)
            target.SetUint16(tag, number);
    } catch (const DMException&) {
        // A value that the attribute cannot have is as good as none, and no reason to hide the rest of the disc.
    }
}

} // namespace

std::string DicomDirectory::Identify(const std::filesystem::path& path) {
    std::string beginning(1000, '\0'); // with the UID and the first patient
    std::ifstream file(path, std::ios::binary);
    file.read(beginning.data(), std::ssize(beginning));
    std::error_code error;
    const auto size = std::filesystem::file_size(path, error);
    const auto time = std::filesystem::last_write_time(path, error).time_since_epoch().count();
    return error || file.gcount() == 0 ? "" : beginning + std::to_string(size) + ' ' + std::to_string(time);
}

DicomDirectory::DicomDirectory(const std::filesystem::path& path) : identity(Identify(path)) {
    DcmFileFormat file;
    constexpr const char* whatHelps =
        "The DICOMDIR cannot be read. If the images can, the program dcmmkdir makes a new "
        "one, on a copy of the disc.\n";
    ThrowDicomConditionError(ReadDicomFile(path, file), whatHelps + path.string());
    dataset = std::make_unique<DMDataset>(std::unique_ptr<DcmDataset>(file.getAndRemoveDataset()));
    if (!dataset->HasDataset() || dataset->GetDcmDataset()->isEmpty())
        throw DMException(DMDicomErrorCode::ARCHIVE_NOT_FOUND, "DicomDir Media not found in " + path.string());

    const std::vector<LinkedRecord> found = ReadRecords(*dataset);
    const std::uint32_t first =
        ReadOffset(*dataset->GetDcmDataset(), DCM_OffsetOfTheFirstDirectoryRecordOfTheRootDirectoryEntity);
    records = FollowLinks(found, first);
    if (records.empty())
        records = KeepFileOrder(found);
    for (const Record& record : records)
        if (record.level == level::Image && !record.fileId.empty())
            images.emplace(record.key, &record);
}

const Record* DicomDirectory::FindAncestor(const Record& record, int level) const {
    const Record* ancestor = &record;
    while (ancestor && ancestor->level != level)
        ancestor = GetParent(*ancestor);
    return ancestor;
}

bool DicomDirectory::IsBelow(const Record& record, int level, const std::string& key) const {
    const Record* const ancestor = FindAncestor(record, level);
    return key.empty() || (ancestor && ancestor->key == key);
}

const std::string* DicomDirectory::FindImage(const ImageKeys& wanted) const {
    const auto [first, last] = images.equal_range(wanted.sopInstanceUid);
    const Record* found = nullptr;
    const auto rank = [&](const Record* image) {
        const Record* const patient = FindAncestor(*image, level::Patient);
        return std::pair(!patient || patient->key != wanted.patientId, image);
    };
    for (const auto& [uid, image] : std::ranges::subrange(first, last))
        if (IsBelow(*image, level::Study, wanted.studyInstanceUid) &&
            IsBelow(*image, level::Series, wanted.seriesInstanceUid) && (!found || rank(image) < rank(found)))
            found = image;
    return found ? &found->fileId : nullptr;
}

bool DicomDirectory::CopyValues(const Record& record, std::span<const std::uint32_t> tags, DMDataset& target) const {
    const std::lock_guard guard(lock);
    dataset->GetSequenceItem(tag::DirectoryRecordSequence, record.item, lastRead);
    for (const std::uint32_t tag : tags)
        if (target.ContainsTag(tag) != DMBasicErrorCode::SUCCESS)
            CopyValue(lastRead, tag, target);
    return !lastRead.FindValue(tag::SpecificCharacterSet).value_or("").empty();
}
