#include "archive/Objects/ObjectStore.h"

#include "archive/Objects/PrivateAttributes.h"

#include <charconv>
#include <chrono>
#include <ctime>
#include <iostream>

namespace archive {

namespace {

// When the file came in: its time stays with it through all changes.
std::tm ReceptionTime(const std::filesystem::path& file) {
    const auto time = std::chrono::file_clock::to_sys(std::filesystem::last_write_time(file));
    const auto seconds = std::chrono::floor<std::chrono::seconds>(time).time_since_epoch().count();
    std::tm local{};
    localtime_r(&seconds, &local);
    return local;
}

std::string Format(const std::tm& time, const char* format) {
    std::array<char, 16> text;
    return std::string(text.data(), std::strftime(text.data(), text.size(), format, &time));
}

std::string NameOf(unsigned number) {
    std::array<char, 16> name;
    return std::string(name.data(), std::snprintf(name.data(), name.size(), "%08u.dcm", number));
}

ObjectPointer ReadObject(const std::filesystem::path& path, unsigned number) {
    DcmFileFormat file;
    if (file.loadFileUntilTag(path.c_str(), EXS_Unknown, EGL_noChange, DCM_MaxReadLength, ERM_autoDetect, DCM_PixelData)
            .bad())
        return nullptr;
    auto object = std::make_shared<StoredObject>();
    object->number = number;
    object->transferSyntax = file.getDataset()->getOriginalXfer();
    object->attributes = ReadRecord(*file.getDataset());
    if (object->Uid().empty())
        return nullptr;
    auto& values = object->attributes.values;
    const auto received = ReceptionTime(path);
    values[attribute::ReceptionDate] = Format(received, "%Y%m%d");
    values[attribute::ReceptionTime] = Format(received, "%H%M%S");
    values[attribute::FileName] = NameOf(number);
    values[attribute::DiskNumber] = "0";
    values[attribute::Archived] = "Y";
    return object;
}

// All of the file at once: the toolkit would otherwise come back for large values, when the file may have changed.
std::unique_ptr<DcmFileFormat> LoadWhole(const std::filesystem::path& path) {
    auto file = std::make_unique<DcmFileFormat>();
    if (file->loadFile(path.c_str(), EXS_Unknown, EGL_noChange, DCM_UndefinedLength).bad())
        return nullptr;
    return file;
}

bool Save(DcmFileFormat& file, const std::filesystem::path& path) {
    return file.saveFile(path.c_str(), file.getDataset()->getCurrentXfer(), EET_UndefinedLength, EGL_recalcGL).good();
}

} // namespace

ObjectStore::ObjectStore(std::filesystem::path given) : folder(std::move(given)) {
    std::filesystem::create_directories(folder);
    ReadFolder();
}

std::filesystem::path ObjectStore::PathOf(unsigned number) const {
    return folder / NameOf(number);
}

std::filesystem::path ObjectStore::NewCopyOf(unsigned number) const {
    return PathOf(number).replace_extension(".new");
}

void ObjectStore::ReadFolder() {
    for (const auto& entry : std::filesystem::directory_iterator(folder)) {
        const auto name = entry.path().stem().string();
        unsigned number = 0;
        if (entry.path().extension() != ".dcm" ||
            std::from_chars(name.data(), name.data() + name.size(), number).ptr != name.data() + name.size())
            continue; // a copy that was not finished, or nothing of ours
        lastNumber = std::max(lastNumber, number);
        if (auto object = ReadObject(entry.path(), number))
            AddToIndex(std::move(object));
        else
            std::cerr << "Left out, cannot be read: " << entry.path() << '\n';
    }
}

void ObjectStore::AddToIndex(ObjectPointer object) {
    const std::unique_lock lock(indexLock);
    numbers[object->Uid()] = object->number;
    objects[object->number] = std::move(object);
}

// Only what can be read again takes the place of what was there.
bool ObjectStore::TakeNewCopy(unsigned number) {
    auto object = ReadObject(NewCopyOf(number), number);
    if (!object) {
        std::filesystem::remove(NewCopyOf(number));
        return false;
    }
    std::filesystem::rename(NewCopyOf(number), PathOf(number));
    AddToIndex(std::move(object));
    return true;
}

void ObjectStore::Import(const std::filesystem::path& fileOrFolder) {
    if (std::filesystem::is_directory(fileOrFolder)) {
        std::vector<std::filesystem::path> entries;
        for (const auto& entry : std::filesystem::directory_iterator(fileOrFolder))
            entries.push_back(entry.path());
        std::ranges::sort(entries);
        for (const auto& entry : entries)
            Import(entry);
        return;
    }
    const std::lock_guard lock(changing);
    const auto object = ReadObject(fileOrFolder, 0);
    if (!object || Find(object->Uid()))
        return;
    std::filesystem::copy_file(fileOrFolder, NewCopyOf(++lastNumber),
                               std::filesystem::copy_options::overwrite_existing);
    TakeNewCopy(lastNumber);
}

std::vector<ObjectPointer> ObjectStore::Objects() const {
    const std::shared_lock lock(indexLock);
    std::vector<ObjectPointer> all;
    all.reserve(objects.size());
    for (const auto& [number, object] : objects)
        all.push_back(object);
    return all;
}

ObjectPointer ObjectStore::Find(const std::string& uid) const {
    const std::shared_lock lock(indexLock);
    const auto number = numbers.find(uid);
    return number == numbers.end() ? nullptr : objects.at(number->second);
}

std::vector<std::string> ObjectStore::FindAll(const DcmTagKey& tag, const std::string& value) const {
    std::vector<std::string> uids;
    for (const auto& object : Objects())
        if (object->attributes.Value(tag) == value)
            uids.push_back(object->Uid());
    return uids;
}

std::unique_ptr<DcmFileFormat> ObjectStore::Load(const StoredObject& object) const {
    return object.disk == 0 ? LoadWhole(PathOf(object.number)) : nullptr;
}

bool ObjectStore::Store(std::unique_ptr<DcmDataset> data) {
    OFString uid;
    data->findAndGetOFString(DCM_SOPInstanceUID, uid);
    DcmFileFormat file(data.release(), OFFalse);
    const std::lock_guard lock(changing);
    const auto held = Find(uid.c_str());
    const auto number = held ? held->number : ++lastNumber;
    return Save(file, NewCopyOf(number)) && TakeNewCopy(number);
}

bool ObjectStore::Delete(const std::string& uid) {
    const std::lock_guard lock(changing);
    const auto object = Find(uid);
    if (!object || !std::filesystem::remove(PathOf(object->number)))
        return false;
    const std::unique_lock index(indexLock);
    numbers.erase(uid);
    objects.erase(object->number);
    return true;
}

bool ObjectStore::MoveToDisk(const std::string& uid, int disk) {
    const std::lock_guard lock(changing);
    const auto object = Find(uid);
    if (!object)
        return false;
    auto moved = std::make_shared<StoredObject>(*object);
    moved->disk = disk;
    moved->attributes.values[attribute::DiskNumber] = std::to_string(disk);
    AddToIndex(std::move(moved));
    return true;
}

bool ObjectStore::ChangeObjects(const std::vector<std::string>& uids, const Change& change,
                                const ProgressReport& report) {
    const std::lock_guard lock(changing);
    std::vector<ObjectPointer> changed;
    const auto forEach = [&](ChangeStep step, const auto& action) {
        for (std::size_t i = 0; i < uids.size(); ++i) {
            if (!action(i))
                return false;
            if (report)
                report(step, static_cast<int>((i + 1) * 100 / uids.size()));
        }
        return true;
    };
    const auto modify = [&](std::size_t i) {
        const auto object = Find(uids[i]);
        const auto file = object ? Load(*object) : nullptr;
        if (!file)
            return false;
        changed.push_back(object);
        return change(*file->getDataset()) && Save(*file, NewCopyOf(object->number));
    };
    const auto verify = [&](std::size_t i) {
        const auto copy = ReadObject(NewCopyOf(changed[i]->number), changed[i]->number);
        return copy && copy->Uid() == uids[i];
    };
    const auto replace = [&](std::size_t i) {
        const auto number = changed[i]->number;
        std::filesystem::last_write_time(NewCopyOf(number), std::filesystem::last_write_time(PathOf(number)));
        return TakeNewCopy(number);
    };
    if (forEach(ChangeStep::Modify, modify) && forEach(ChangeStep::Verify, verify))
        return forEach(ChangeStep::Replace, replace);
    for (const auto& object : changed)
        std::filesystem::remove(NewCopyOf(object->number));
    return false;
}

} // namespace archive
