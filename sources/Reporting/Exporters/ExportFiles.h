#pragma once

#include "Reporting/Exporters/DMExportErrorCode.h"

#include <filesystem>
#include <functional>
#include <string>

class QIODevice;

// Exported files never take the place of others. To be sure of a name, also where other stations use the folder, the
// functions that begin with Make make an empty file and return its path. They throw when nothing can be written there.

// "Scan.PNG", then "Scan-0002.PNG" to "Scan-9999.PNG". Empty without a base name, or when all of these are taken.
std::filesystem::path MakeNumberedFileName(const std::filesystem::path& folder, const std::string& baseName,
                                           const std::string& extension);
// The first of these names that nobody has taken yet, to be proposed. Makes no file.
std::filesystem::path FindFreeFileName(const std::filesystem::path& folder, const std::string& baseName,
                                       const std::string& extension);
// "20070105-143000.PNG", then "20070105-143000-1.PNG", counting on in hexadecimal.
std::filesystem::path MakeTimestampFileName(const std::filesystem::path& folder, const std::string& extension,
                                            const DMErrorCode& failure = DMExportErrorCode::WriteFailed);

// Gives a file a free name of the second kind, in one step. Returns its new path.
std::filesystem::path RenameToTimestampName(const std::filesystem::path& folder, const std::filesystem::path& file,
                                            const std::string& extension);

// Fills a file that one of these has made. Write answers false when it fails. A file that cannot be written whole is
// deleted, and WriteFailed thrown.
void WriteNewFile(const std::filesystem::path& path, const std::function<bool(QIODevice& file)>& write);
