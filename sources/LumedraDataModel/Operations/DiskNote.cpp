#include "LumedraDataModel/Operations/DiskNote.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/System/NativePath.h"

#include <QDataStream>
#include <QDateTime>
#include <QFile>
#include <QMap>
#include <QSysInfo>
#include <QThreadPool>

#include <atomic>
#include <fcntl.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

using StoredFields = QMap<QByteArray, QByteArray>;

// Homes may be shared by several machines, and the user may work at two of them.
fs::path GetFolder(const std::string& subject) {
    return platform::NativePath("C:\\Unfinished") / QSysInfo::machineHostName().toStdString() / subject;
}

// Names sort by their time.
std::string MakeFileName() {
    static std::atomic<int> count = 0;
    return std::to_string(QDateTime::currentMSecsSinceEpoch()) + '-' + std::to_string(getpid()) + '-' +
           std::to_string(1'000'000 + ++count);
}

// A killed program leaves what it has written, but a power failure does not, until this has been done.
void SyncToDisk(const fs::path& path) {
    const int descriptor = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    fsync(descriptor);
    close(descriptor);
}

} // namespace

DiskNote::DiskNote(const std::string& subject, Fields newFields)
    : file(GetFolder(subject) / MakeFileName()), fields(std::move(newFields)) {
    Write();
}

bool DiskNote::Keep() {
    if (!isWritten)
        Write();
    return isWritten;
}

void DiskNote::Write() {
    std::error_code failure;
    fs::create_directories(file.parent_path(), failure);
    QFile device(file);
    if (device.open(QIODevice::WriteOnly | QIODevice::NewOnly, QFile::ReadOwner | QFile::WriteOwner)) {
        StoredFields stored;
        for (const auto& [name, value] : fields)
            stored.insert(QByteArray::fromStdString(name), QByteArray::fromStdString(value));
        QDataStream stream(&device);
        stream << stored;
        device.close(); // some file servers tell only now that there is no room
        isWritten = stream.status() == QDataStream::Ok && device.error() == QFile::NoError;
    }
    if (!isWritten) {
        LogTrace(LogLevel::Error, "No note could be written: " + device.errorString().toStdString());
        return Done(); // half of it may be there
    }
    QThreadPool::globalInstance()->start([path = file] {
        SyncToDisk(path);
        SyncToDisk(path.parent_path());
    });
}

// False when it was cut off in the middle.
bool DiskNote::Read() {
    QFile device(file);
    StoredFields stored;
    QDataStream stream(&device);
    if (device.open(QIODevice::ReadOnly))
        stream >> stored;
    for (auto entry = stored.cbegin(); entry != stored.cend(); ++entry)
        fields[entry.key().toStdString()] = entry.value().toStdString();
    isWritten = stream.status() == QDataStream::Ok && !fields.empty();
    return isWritten;
}

const std::string& DiskNote::Get(const std::string& field) const {
    const auto found = fields.find(field);
    if (found == fields.end())
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "A note of unfinished work has no " + field + ".\n");
    return found->second;
}

std::string DiskNote::GetTime() const {
    const auto time = std::strtoll(file.filename().c_str(), nullptr, 10);
    return QDateTime::fromMSecsSinceEpoch(time).toString("yyyy-MM-dd hh:mm").toStdString();
}

void DiskNote::Done() const {
    std::error_code failure;
    fs::remove(file, failure);
    if (failure)
        LogTrace(LogLevel::Error, "A note of finished work could not be removed: " + failure.message());
}

std::vector<DiskNote> DiskNote::FindLeft(const std::string& subject) {
    std::error_code failure;
    const fs::path folder = GetFolder(subject);
    std::vector<DiskNote> notes;
    bool isAnyClosed = false; // as when somebody else has copied it from a broken machine
    for (const auto& entry : fs::directory_iterator(folder, failure)) {
        DiskNote note(entry.path());
        if (note.Read()) {
            notes.push_back(std::move(note));
        } else if (access(entry.path().c_str(), R_OK) != 0) {
            isAnyClosed = true;
        } else {
            LogTrace(LogLevel::Error, "A note of unfinished work was cut off.");
            note.Done();
        }
    }
    if (isAnyClosed || failure == std::errc::permission_denied)
        platform::ShowMessageBox("Work that waits on this workstation to be finished, such as measurements that an "
                                 "archive has not got yet, cannot be read. You have to be the owner of\n" +
                                 folder.string() + "\nand its files. Then start Lumedra again.");
    std::ranges::sort(notes, {}, &DiskNote::file);
    return notes;
}

void DiskNote::TellLeft(const std::string& subject, const std::string& introduction, const std::string& field) {
    const auto notes = FindLeft(subject);
    std::string text = introduction;
    for (const DiskNote& note : notes)
        text += "\n\n" + note.GetTime() + ": " + note.GetFields().at(field);
    if (!notes.empty() && platform::ShowMessageBox(text) == platform::IDOK)
        std::ranges::for_each(notes, &DiskNote::Done);
}
