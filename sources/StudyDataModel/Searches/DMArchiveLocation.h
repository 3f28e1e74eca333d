#pragma once

#include "LumedraInfrastructure/Values/DMNamedObject.h"

#include <array>
#include <cstdint>
#include <string>

// Numbered as settings keep them.
enum class ArchiveLocationType : int {
    Archive = 1,        // reached over the network
    DicomDir = 2,       // a disc or folder with a DICOMDIR
    WorklistServer = 3, // of modality work lists
};

// Where studies are to be found. A plain value: lists and queries keep copies of their own.
class DMArchiveLocation : public DMNamedObject {
public:
    using IPAddress = std::array<std::uint8_t, 4>;

    // The host is an IPv4 address. Empty names become "UnNamedArchiveLocation" and "ARCHIVE".
    DMArchiveLocation(const std::string& name, const std::string& host, const std::string& aeTitle, int port,
                      ArchiveLocationType type, const std::string& spoolDirectory, bool master, int imageQuality);
    // Of a medium; the working directory is the process's own.
    DMArchiveLocation(const std::string& name, const std::string& dicomDirDirectory, bool useWorkingDirectory);
    DMArchiveLocation(const DMArchiveLocation& other);
    DMArchiveLocation& operator=(const DMArchiveLocation& other);
    // Which one is the master, and for whom they are, is another question.
    bool operator==(const DMArchiveLocation& other) const;

    ArchiveLocationType GetLocationType() const { return type; }
    void SetLocationType(ArchiveLocationType newType) { type = newType; }
    bool IsMaster() const { return master; }
    void SetMaster(bool isMaster) { master = isMaster; }
    const std::string& GetAETitle() const { return aeTitle; }
    void SetAETitle(std::string title) { aeTitle = std::move(title); }
    const std::string& GetSpoolDirectory() const { return spoolDirectory; }
    void SetSpoolDirectory(std::string directory) { spoolDirectory = std::move(directory); }
    int GetPort() const { return port; }
    void SetPort(int newPort);

    const std::string& GetHostAddress() const { return host; }
    void SetHostAddress(const std::string& address); // kept as it is written
    const IPAddress& GetIPAddress() const { return ipAddress; }
    void SetIPAddress(const IPAddress& address);

    std::string GetDicomDirDirectory() const;
    void SetDicomDirDirectory(const std::string& directory); // takes the place of the working directory, if not empty
    bool GetUseWorkingDirectory() const { return useWorkingDirectory; }
    void SetUseWorkingDirectory(bool use) { useWorkingDirectory = use; }

    // host:port, or the folder of a medium with a backslash at its end. Follows changes of port, host and address at
    // once, any other with the next copy.
    const std::string& GetConnectionString() const { return connectionString; }
    bool IsSameArchive(const DMArchiveLocation& other) const { // whatever its name and the quality of its images
        return connectionString == other.connectionString && aeTitle == other.aeTitle;
    }

    // Of images that the archive sends: 0 as stored, for a local network; 1 compressed without loss; 2 for review.
    int GetImageQuality() const { return imageQuality; }
    void SetImageQuality(int quality) { imageQuality = quality; }
    static std::string GetImageQualityName(int quality); // empty for any other number

    bool IsWorklistServerConfigured() const;

private:
    void ParseHostAddress(const std::string& address);
    void BuildConnectionString();

    bool master = false;
    int port = 0;
    std::string spoolDirectory;
    std::string aeTitle;
    std::string host;
    std::string connectionString;
    IPAddress ipAddress{};
    std::string dicomDirDirectory;
    bool useWorkingDirectory = false;
    ArchiveLocationType type;
    int imageQuality = 0;
};
