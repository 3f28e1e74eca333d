#include "LumedraInfrastructure/Settings/DMEasyPersist.h"

#include <iostream>
#include <string>

namespace {

constexpr bool perUser = true, perMachine = false;
constexpr const char *locationList = "ArchiveLocations", *locationCount = "Number of Archive Locations";
constexpr const char *archiveName = "Local", *discName = "Practice disc";

constexpr const char *profileList = "PACSProfiles", *profileCount = "numberOfSubKeys";
constexpr struct {
    const char *name, *location, *filter;
    bool asksForCriteria;
} profiles[] = {{"Local Today", archiveName, "Today", false},
                {"Local All Archive", archiveName, "", false},
                {"Query Criteria", archiveName, "", true},
                {"Practice disc", discName, "", false}};

std::string KeyOf(DWORD location) {
    return "ArchiveLocations\\" + std::to_string(location);
}

bool AddLocation(DWORD location, const char* name, const std::string& title, const std::string& disc) {
    constexpr DWORD networkArchive = 1, dicomdir = 2;
    const bool isArchive = disc.empty();
    const std::string key = KeyOf(location);
    return DMEasyPersist::WriteString(key, "Location Name", name, perUser) &&
           DMEasyPersist::WriteDWORD(key, "Archive Type", isArchive ? networkArchive : dicomdir, perUser) &&
           DMEasyPersist::WriteString(key, "Application Entity Title", title, perUser) &&
           DMEasyPersist::WriteString(key, "IP address", isArchive ? "127.0.0.1" : "", perUser) &&
           DMEasyPersist::WriteDWORD(key, "Port Number", 0, perUser) &&
           DMEasyPersist::WriteString(key, "Spool Directory", "C:\\SPOOL\\", perUser) &&
           DMEasyPersist::WriteDWORD(key, "Master", isArchive, perUser) &&
           DMEasyPersist::WriteString(key, "DICOMDIR Directory", disc, perUser);
}

bool AddLocations(const std::string& archiveTitle, const std::string& disc) {
    DWORD known = 0;
    return DMEasyPersist::ReadDWORD(locationList, locationCount, known, perUser) ||
           (AddLocation(0, archiveName, archiveTitle, "") && AddLocation(1, discName, "", disc) &&
            DMEasyPersist::WriteDWORD(locationList, locationCount, 2, perUser));
}

// The workstation's own, and one for the disc.
bool AddProfiles() {
    DWORD count = 0;
    if (DMEasyPersist::ReadDWORD(profileList, profileCount, count, perUser))
        return true;
    bool isAdded = true;
    for (const auto& [name, location, filter, asksForCriteria] : profiles) {
        const std::string key = "PACSProfiles\\" + std::to_string(count++);
        isAdded &= DMEasyPersist::WriteString(key, "PACS Profile Name", name, perUser) &&
                   DMEasyPersist::WriteString(key, "DataBase Location Name", location, perUser) &&
                   DMEasyPersist::WriteString(key, "Search Filter Name", filter, perUser) &&
                   DMEasyPersist::WriteDWORD(key, "adHocQuery", asksForCriteria, perUser) &&
                   DMEasyPersist::WriteDWORD(key, "ShowWorkListViewer", true, perUser);
    }
    return isAdded && DMEasyPersist::WriteDWORD(profileList, profileCount, count, perUser);
}

// The last study with the same modality belongs beside a new one.
bool WriteRelevantStudies() {
    constexpr DWORD modality = 0x00080060;
    return DMEasyPersist::WriteDWORD("RelevantStudy\\Criteria1\\DicomAttribute1", "Tag", modality, perMachine);
}

// Both ports may be others at each start.
bool WritePorts(DWORD archivePort, DWORD ownPort) {
    DWORD locations = 0;
    DMEasyPersist::ReadDWORD(locationList, locationCount, locations, perUser);
    for (DWORD location = 0; location < locations; ++location) {
        std::string name;
        if (DMEasyPersist::ReadString(KeyOf(location), "Location Name", name, perUser) && name == archiveName &&
            !DMEasyPersist::WriteDWORD(KeyOf(location), "Port Number", archivePort, perUser))
            return false;
    }
    return DMEasyPersist::WriteDWORD("DicomConnectivity", "Port Number", ownPort, perMachine);
}

} // namespace

// Tells a workstation about the practice archive, and a new one also about the practice disc.
int main(int argc, char** argv) {
    if (argc != 5) {
        std::cerr << "practice-settings ARCHIVE-TITLE ARCHIVE-PORT OWN-PORT DISC-FOLDER\n";
        return 2;
    }
    const auto toPort = [](const char* text) { return static_cast<DWORD>(std::stoul(text)); };
    const bool written = AddLocations(argv[1], argv[4]) && AddProfiles() && WriteRelevantStudies() &&
                         WritePorts(toPort(argv[2]), toPort(argv[3]));
    if (!written)
        std::cerr << "The settings cannot be written\n";
    return written ? 0 : 1;
}
