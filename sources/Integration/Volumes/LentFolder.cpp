#include "Integration/Volumes/LentFolder.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/System/NativePath.h"
#include "Platform/System/Process.h"

#include <QCoreApplication>
#include <QTimer>

#include <fcntl.h>
#include <fstream>
#include <sys/file.h>
#include <unistd.h>

using namespace std::chrono_literals;

namespace fs = std::filesystem;

namespace {

fs::path GetRecordFolder() {
    return platform::NativePath("C:\\temp\\LentFolders");
}

std::vector<fs::path> FindRecords() {
    std::error_code noFolder;
    std::vector<fs::path> records;
    for (const auto& entry : fs::directory_iterator(GetRecordFolder(), noFolder))
        records.push_back(entry.path());
    return records;
}

bool IsInUse(const fs::path& record) {
    const int file = open(record.c_str(), O_RDONLY | O_CLOEXEC);
    const bool isInUse = file >= 0 && flock(file, LOCK_EX | LOCK_NB) != 0;
    close(file);
    return isInUse;
}

// Former versions noted names that came with the images, and could lead anywhere.
bool IsOurs(const std::string& name) {
    return name.ends_with(".dcm") && name.find_first_not_of("0123456789.dcm") == name.npos;
}

// What cannot be deleted stays on record for the next time.
void DeleteFiles(const fs::path& record) {
    std::ifstream lines(record);
    std::string folder, name;
    std::getline(lines, folder);
    std::error_code failure;
    while (!failure && std::getline(lines, name))
        if (IsOurs(name))
            fs::remove(fs::path(folder) / name, failure);
    if (failure)
        return;
    fs::remove(folder, failure); // unless there is something else in it
    fs::remove(record, failure);
}

// Some programs hand what they get to the one of them that runs already, and end. So all have to have ended.
bool DeleteUnlessInUse() {
    const auto records = FindRecords();
    if (std::ranges::any_of(records, IsInUse))
        return false;
    std::ranges::for_each(records, DeleteFiles);
    return true;
}

} // namespace

LentFolder::LentFolder(const fs::path& parent, const std::vector<std::string>& names) {
    std::string folder = parent / "LumedraXXXXXX";
    std::error_code failure;
    fs::create_directories(parent, failure);
    fs::create_directories(GetRecordFolder(), failure);
    if (!mkdtemp(folder.data())) // for this user alone
        throw DMException(
            DMBasicErrorCode::FUNCTION_FAILED,
            "The directory specified for the temporary DICOM image files is not valid, please check your settings");
    path = folder;
    const fs::path recordPath = GetRecordFolder() / path.filename();
    record = open(recordPath.c_str(), O_CREAT | O_EXCL | O_WRONLY | O_CLOEXEC, S_IRUSR | S_IWUSR);
    std::ofstream lines(recordPath);
    lines << folder << '\n';
    for (const std::string& name : names)
        lines << name << '\n';
    if (record >= 0 && flock(record, LOCK_EX) == 0 && lines.flush())
        return;
    close(record);
    fs::remove(recordPath, failure);
    fs::remove(path, failure);
    throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "There is no room to note the temporary files.\n");
}

LentFolder::~LentFolder() {
    close(record);
    DeleteUnused();
}

bool LentFolder::LendTo(const std::string& program, const std::vector<std::string>& arguments) {
    fcntl(record, F_SETFD, 0); // the program inherits it
    return platform::StartProcess(program, arguments);
}

void LentFolder::DeleteUnused() {
    if (DeleteUnlessInUse())
        return;
    auto* const timer = new QTimer(QCoreApplication::instance());
    QObject::connect(timer, &QTimer::timeout, timer, platform::Guarded([timer] {
                         if (DeleteUnlessInUse())
                             timer->deleteLater();
                     }));
    timer->start(2s);
}
