#include "LumedraDataModel/Settings/Archives/DMArchiveLocationsSetting.h"

#include "LumedraInfrastructure/Errors/Log.h"
#include "LumedraInfrastructure/Settings/DMRegistryRecord.h"

#include <optional>

namespace {

constexpr const char* countName = "Number of Archive Locations";

// The values of a location in the registry. Those that its type does not need are empty.
struct StoredLocation {
    StoredLocation() = default;
    explicit StoredLocation(const DMArchiveLocation& location);

    void Exchange(DMRegistryRecord& record);
    std::optional<DMArchiveLocation> MakeLocation() const; // nothing when the type is none that is kept here

    std::string name;
    bool readOnly = false;
    int type = 0;
    std::string aeTitle;
    std::string host;
    std::string spoolDirectory;
    int port = 0;
    bool master = false;
    std::string dicomDirDirectory;
    bool useWorkingDirectory = false;
    int imageQuality = 0;
};

StoredLocation::StoredLocation(const DMArchiveLocation& location)
    : name(location.GetName()), readOnly(location.IsReadOnly()), type(static_cast<int>(location.GetLocationType())) {
    if (location.GetLocationType() == ArchiveLocationType::Archive) {
        aeTitle = location.GetAETitle();
        host = location.GetHostAddress();
        spoolDirectory = location.GetSpoolDirectory();
        port = location.GetPort();
        master = location.IsMaster();
        imageQuality = location.GetImageQuality();
    } else if (location.GetLocationType() == ArchiveLocationType::DicomDir) {
        dicomDirDirectory = location.GetDicomDirDirectory();
        useWorkingDirectory = location.GetUseWorkingDirectory();
    }
}

void StoredLocation::Exchange(DMRegistryRecord& record) {
    record.Exchange("Location Name", name);
    record.Exchange("readOnly", readOnly);
    record.Exchange("Archive Type", type);
    record.Exchange("Application Entity Title", aeTitle);
    record.Exchange("IP address", host);
    record.Exchange("Spool Directory", spoolDirectory);
    record.Exchange("Port Number", port, 0, 65535);
    record.Exchange("Master", master);
    record.Exchange("DICOMDIR Directory", dicomDirDirectory);
    record.Exchange("Use working directory", useWorkingDirectory);
    record.Exchange("Image Quality Transfer", imageQuality, 0, 2);
}

std::optional<DMArchiveLocation> StoredLocation::MakeLocation() const {
    std::optional<DMArchiveLocation> location;
    if (type == static_cast<int>(ArchiveLocationType::Archive)) {
        location.emplace(name, host, aeTitle, port, ArchiveLocationType::Archive, spoolDirectory, master, imageQuality);
        location->SetHostAddress(host); // as it was written
    } else if (type == static_cast<int>(ArchiveLocationType::DicomDir))
        location.emplace(name, dicomDirDirectory, useWorkingDirectory);
    if (location)
        location->SetReadOnly(readOnly);
    return location;
}

} // namespace

DMArchiveLocationsSetting::Entries DMArchiveLocationsSetting::Read(bool perUser) const {
    Entries locations;
    const auto read = [&](DMRegistryRecord& element, int) {
        StoredLocation stored;
        stored.Exchange(element);
        stored.readOnly = !perUser; // what an administrator has imported for the machine may have been a user's own
        if (const auto location = stored.MakeLocation())
            locations.push_back(*location);
        else
            LogTrace(LogLevel::Error, "The archive location '" + stored.name + "' is of an unknown type.\n");
    };
    DMRegistryRecord::Load(GetName(), perUser,
                           [&](DMRegistryRecord& record) { record.ExchangeList(countName, 0, read); });
    return locations;
}

int DMArchiveLocationsSetting::Write(bool perUser, Entries locations) {
    const auto write = [&](DMRegistryRecord& element, int index) {
        StoredLocation stored(locations[static_cast<std::size_t>(index)]);
        stored.master &= perUser;
        stored.Exchange(element);
    };
    return DMRegistryRecord::Save(GetName(), perUser, [&](DMRegistryRecord& record) {
        if (!locations.empty())
            record.ExchangeList(countName, static_cast<int>(locations.size()), write);
    });
}
