#include "LumedraInfrastructure/DMEasyPersist.h"

#include <iostream>
#include <string>

// Tells a workstation without archives about the practice archive and the practice disc.
int main(int argc, char** argv) {
    if (argc != 4) {
        std::cerr << "practice-settings ARCHIVE-TITLE PORT DISC-FOLDER\n";
        return 2;
    }
    DWORD count = 0;
    if (DMEasyPersist::ReadDWORD("ArchiveLocations", "Number of Archive Locations", count, true))
        return 0;
    constexpr DWORD networkArchive = 1, dicomdir = 2;
    const auto add = [&](const char* name, DWORD type, const std::string& title, DWORD port, const std::string& disc) {
        const std::string key = "ArchiveLocations\\" + std::to_string(count++);
        return DMEasyPersist::WriteString(key, "Location Name", name, true) &&
               DMEasyPersist::WriteDWORD(key, "Archive Type", type, true) &&
               DMEasyPersist::WriteString(key, "Application Entity Title", title, true) &&
               DMEasyPersist::WriteString(key, "IP address", type == networkArchive ? "127.0.0.1" : "", true) &&
               DMEasyPersist::WriteDWORD(key, "Port Number", port, true) &&
               DMEasyPersist::WriteString(key, "Spool Directory", "C:\\SPOOL\\", true) &&
               DMEasyPersist::WriteDWORD(key, "Master", type == networkArchive, true) &&
               DMEasyPersist::WriteString(key, "DICOMDIR Directory", disc, true);
    };
    const bool written = add("Local", networkArchive, argv[1], static_cast<DWORD>(std::stoul(argv[2])), "") &&
                         add("Practice disc", dicomdir, "", 0, argv[3]) &&
                         DMEasyPersist::WriteDWORD("ArchiveLocations", "Number of Archive Locations", count, true);
    if (!written)
        std::cerr << "The settings cannot be written\n";
    return written ? 0 : 1;
}
