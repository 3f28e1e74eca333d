#include "Reporting/Exporters/ExportFiles.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "Reporting/Exporters/DMExportErrorCode.h"

#include <QDateTime>
#include <QFile>

#include <cstdio>

namespace {

QString ToQString(const std::filesystem::path& path) {
    return QString::fromStdString(path.string());
}

bool Exists(const std::filesystem::path& path) {
    return std::filesystem::exists(std::filesystem::symlink_status(path));
}

// False when there is such a file.
bool Create(const std::filesystem::path& path, const DMErrorCode& failure = DMExportErrorCode::WriteFailed) {
    QFile file(ToQString(path));
    if (file.open(QIODevice::WriteOnly | QIODevice::NewOnly))
        return true;
    if (!Exists(path))
        throw MakeExportException(failure, path.string() + "\n" + file.errorString().toStdString());
    return false;
}

constexpr int lastNumber = 9999;

std::filesystem::path GetNumberedPath(const std::filesystem::path& folder, const std::string& baseName, int number,
                                      const std::string& extension) {
    char counter[] = "-0000";
    std::snprintf(counter, sizeof counter, "-%04d", number);
    return folder / (baseName + (number > 1 ? counter : "") + "." + extension);
}

std::filesystem::path MakeTimestampName(const std::filesystem::path& folder, int attempt,
                                        const std::string& extension) {
    const std::string time = QDateTime::currentDateTime().toString("yyyyMMdd-HHmmss").toStdString();
    const std::string number = attempt > 0 ? "-" + QString::number(attempt, 16).toStdString() : "";
    return folder / (time + number + "." + extension);
}

} // namespace

std::filesystem::path MakeNumberedFileName(const std::filesystem::path& folder, const std::string& baseName,
                                           const std::string& extension) {
    if (baseName.empty())
        return {};
    for (int number = 1; number <= lastNumber; ++number)
        if (const auto path = GetNumberedPath(folder, baseName, number, extension); Create(path))
            return path;
    return {};
}

std::filesystem::path FindFreeFileName(const std::filesystem::path& folder, const std::string& baseName,
                                       const std::string& extension) {
    int number = 1;
    while (number < lastNumber && Exists(GetNumberedPath(folder, baseName, number, extension)))
        ++number;
    return GetNumberedPath(folder, baseName, number, extension);
}

std::filesystem::path MakeTimestampFileName(const std::filesystem::path& folder, const std::string& extension,
                                            const DMErrorCode& failure) {
    for (int attempt = 0;; ++attempt)
        if (const auto path = MakeTimestampName(folder, attempt, extension); Create(path, failure))
            return path;
}

std::filesystem::path RenameToTimestampName(const std::filesystem::path& folder, const std::filesystem::path& file,
                                            const std::string& extension) {
    for (int attempt = 0;; ++attempt) {
        const auto path = MakeTimestampName(folder, attempt, extension);
        if (QFile::rename(ToQString(file), ToQString(path))) // replaces nothing
            return path;
        if (!Exists(path))
            throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "Failed to rename file\n");
    }
}

void WriteNewFile(const std::filesystem::path& path, const std::function<bool(QIODevice& file)>& write) {
    QFile file(ToQString(path));
    if (file.open(QIODevice::WriteOnly)) {
        const bool isWritten = write(file);
        const bool isFlushed = file.flush(); // only this may tell why the rest could not be written
        if (isWritten && isFlushed && file.error() == QFile::NoError)
            return;
    }
    const QString reason = file.errorString();
    file.close();
    QFile::remove(file.fileName()); // the file itself refuses after an error
    throw MakeExportException(DMExportErrorCode::WriteFailed, path.string() + "\n" + reason.toStdString());
}
