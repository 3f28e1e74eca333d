#include "StudyDataModel/Searches/DMArchiveLocation.h"

#include "DicomDataModel/DataSets/DicomStrings.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

#include <filesystem>
#include <system_error>

namespace {

std::string TextOrDefault(const std::string& text, unsigned defaultId) {
    return text.empty() ? platform::LoadString(defaultId) : text;
}

std::string FormatIPAddress(const DMArchiveLocation::IPAddress& address) {
    std::string text;
    for (const int number : address)
        text += (text.empty() ? "" : ".") + std::to_string(number);
    return text;
}

std::string GetWorkingDirectory() {
    std::error_code error;
    auto directory = std::filesystem::current_path(error).string();
    if (error)
        throw DMException(DMBasicErrorCode::POINTER_INVALID,
                          "Unable to retrieve the current working directory.\nLast error code: " +
                              std::to_string(error.value()) + ".\n");
    return directory;
}

} // namespace

DMArchiveLocation::DMArchiveLocation(const std::string& name, const std::string& host, const std::string& aeTitle,
                                     int port, ArchiveLocationType type, const std::string& spoolDirectory, bool master,
                                     int imageQuality)
    : DMNamedObject(TextOrDefault(name, text::UnnamedArchiveLocation)),
      master(master),
      port(port),
      spoolDirectory(spoolDirectory),
      aeTitle(TextOrDefault(aeTitle, text::DefaultAETitle)),
      type(type),
      imageQuality(imageQuality) {
    ParseHostAddress(host);
    SetIPAddress(ipAddress);
}

DMArchiveLocation::DMArchiveLocation(const std::string& name, const std::string& dicomDirDirectory,
                                     bool useWorkingDirectory)
    : DMNamedObject(TextOrDefault(name, text::UnnamedArchiveLocation)),
      dicomDirDirectory(dicomDirDirectory),
      useWorkingDirectory(useWorkingDirectory),
      type(ArchiveLocationType::DicomDir) {
    SetIPAddress({});
}

DMArchiveLocation::DMArchiveLocation(const DMArchiveLocation& other)
    : DMNamedObject(other.GetName()), type(other.type) {
    *this = other;
}

DMArchiveLocation& DMArchiveLocation::operator=(const DMArchiveLocation& other) {
    if (this == &other)
        return *this;
    dicomDirDirectory = other.GetDicomDirDirectory(); // first, since it may fail
    DMNamedObject::operator=(other);
    master = other.master;
    port = other.port;
    spoolDirectory = other.spoolDirectory;
    aeTitle = other.aeTitle;
    host = other.host;
    ipAddress = other.ipAddress;
    useWorkingDirectory = other.useWorkingDirectory;
    type = other.type;
    imageQuality = other.imageQuality;
    BuildConnectionString();
    return *this;
}

bool DMArchiveLocation::operator==(const DMArchiveLocation& other) const {
    return HasName(other.GetName()) && IsSameArchive(other) && type == other.type &&
           spoolDirectory == other.spoolDirectory && useWorkingDirectory == other.useWorkingDirectory &&
           imageQuality == other.imageQuality;
}

void DMArchiveLocation::SetPort(int newPort) {
    port = newPort;
    BuildConnectionString();
}

void DMArchiveLocation::SetHostAddress(const std::string& address) {
    host = address;
    ParseHostAddress(address);
    BuildConnectionString();
}

// Numbers that are missing stay as they were, and of too great ones the lowest byte counts.
void DMArchiveLocation::ParseHostAddress(const std::string& address) {
    const auto numbers = SplitString(address, '.');
    for (std::size_t i = 0; i < std::min(numbers.size(), ipAddress.size()); ++i)
        ipAddress[i] = static_cast<std::uint8_t>(LeadingInteger(numbers[i]));
}

void DMArchiveLocation::SetIPAddress(const IPAddress& address) {
    ipAddress = address;
    host = FormatIPAddress(address);
    BuildConnectionString();
}

std::string DMArchiveLocation::GetDicomDirDirectory() const {
    return useWorkingDirectory ? GetWorkingDirectory() : dicomDirDirectory;
}

void DMArchiveLocation::SetDicomDirDirectory(const std::string& directory) {
    dicomDirDirectory = directory;
    if (!directory.empty())
        useWorkingDirectory = false;
}

void DMArchiveLocation::BuildConnectionString() {
    switch (type) {
    case ArchiveLocationType::Archive:
    case ArchiveLocationType::WorklistServer:
        connectionString = host + ":" + std::to_string(port);
        break;
    case ArchiveLocationType::DicomDir:
        dicomDirDirectory = GetDicomDirDirectory();
        connectionString = dicomDirDirectory + "\\";
        break;
    default: // from damaged settings
        connectionString.clear();
    }
}

std::string DMArchiveLocation::GetImageQualityName(int quality) {
    constexpr unsigned names[] = {text::DiagnosticQualityIntranet, text::DiagnosticQualityInternet,
                                  text::ReviewQuality};
    return quality >= 0 && quality < 3 ? platform::LoadString(names[quality]) : std::string();
}

bool DMArchiveLocation::IsWorklistServerConfigured() const {
    return type == ArchiveLocationType::WorklistServer && host != "127.0.0.1";
}
