#include "LumedraDataModel/Settings/Archives/DMArchiveLocationsSetting.h"

#include "LumedraInfrastructure/Errors/Log.h"

namespace {

constexpr const char* countName = "Number of Archive Locations";

// The values of a location in the registry. Those that its type does not need are empty.
struct StoredLocation {
    StoredLocation() = default;
    explicit StoredLocation(const DMArchiveLocation& location);

    const std::string& GetName() const { return name; }
    bool operator==(const StoredLocation&) const = default;

    void Exchange(DMRegistryRecord& record);
    std::unique_ptr<DMArchiveLocation> MakeLocation() const; // null when the type is none that is kept here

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
    bool isCopy = false; // the user's, of the machine's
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
    if (isCopy || record.IsLoading())
        record.ExchangeOptional("Copy of the Machine's", isCopy);
}

std::unique_ptr<DMArchiveLocation> StoredLocation::MakeLocation() const {
    std::unique_ptr<DMArchiveLocation> location;
    if (type == static_cast<int>(ArchiveLocationType::Archive)) {
        location = std::make_unique<DMArchiveLocation>(name, host, aeTitle, port, ArchiveLocationType::Archive,
                                                       spoolDirectory, master, imageQuality);
        location->SetHostAddress(host); // as it was written
    } else if (type == static_cast<int>(ArchiveLocationType::DicomDir))
        location = std::make_unique<DMArchiveLocation>(name, dicomDirDirectory, useWorkingDirectory);
    if (location)
        location->SetReadOnly(readOnly);
    return location;
}

using StoredLocations = std::vector<StoredLocation>;

// Which location is the master for one user must not become so for all.
StoredLocations ToStored(const DMVectorManager<DMArchiveLocation>& locations, bool isReadOnly) {
    StoredLocations stored;
    for (const auto& location : locations)
        if (location->IsReadOnly() == isReadOnly)
            stored.emplace_back(*location).master &= !isReadOnly;
    return stored;
}

// What an administrator has imported for the machine may have been a user's own.
bool Read(const std::string& key, bool perUser, StoredLocations& stored) {
    bool isStored = false;
    const auto read = [&](DMRegistryRecord& element, int) {
        stored.emplace_back().Exchange(element);
        stored.back().readOnly |= !perUser;
    };
    DMRegistryRecord::Load(key, perUser, [&](DMRegistryRecord& record) {
        isStored = true;
        record.ExchangeList(countName, 0, read);
    });
    return isStored;
}

int Write(const std::string& key, bool perUser, StoredLocations stored) {
    return DMRegistryRecord::Save(key, perUser, [&](DMRegistryRecord& record) {
        if (!stored.empty())
            record.ExchangeList(countName, static_cast<int>(stored.size()), [&](DMRegistryRecord& element, int index) {
                stored[static_cast<std::size_t>(index)].Exchange(element);
            });
    });
}

} // namespace

bool DMArchiveLocationsSetting::IsSame(const DMArchiveLocation& one, const DMArchiveLocation& other) {
    StoredLocation stored(one);
    stored.master = other.IsMaster();
    stored.readOnly = other.IsReadOnly();
    return stored == StoredLocation(other);
}

bool DMArchiveLocationsSetting::Load() {
    const bool hasMachineLocations = Load(false);
    memory.RememberMachine(locations);
    const bool hasUserLocations = Load(true);
    return hasMachineLocations || hasUserLocations;
}

bool DMArchiveLocationsSetting::Load(bool perUser) {
    std::set<std::string> taken;
    for (const auto& location : locations)
        taken.insert(location->GetName());
    StoredLocations all;
    const bool isStored = Read(GetName(), perUser, all);
    for (const StoredLocation& stored : all) {
        auto location = stored.MakeLocation();
        const bool isHidden = taken.contains(stored.name);
        if (!location)
            LogTrace(LogLevel::Error, "The archive location '" + stored.name + "' is of an unknown type.\n");
        else
            (isHidden ? memory.hidden : locations).Add(std::move(location));
        if (isHidden && stored.isCopy)
            memory.copies.insert(stored.name);
    }
    return isStored;
}

// The machine first: a location that has just become read-only must not get lost between the two.
bool DMArchiveLocationsSetting::Save() {
    const int result = SaveForMachine();
    const bool isSaved = result == platform::ERROR_SUCCESS || result == platform::ERROR_ACCESS_DENIED;
    return isSaved && SaveForUser() == platform::ERROR_SUCCESS;
}

std::vector<std::string> DMArchiveLocationsSetting::GetNamesForMachine() const {
    StoredLocations all;
    Read(GetName(), false, all);
    std::vector<std::string> names;
    std::ranges::transform(all, std::back_inserter(names), &StoredLocation::GetName);
    return names;
}

std::unique_ptr<DMArchiveLocation> DMArchiveLocationsSetting::FindOthersChange(const std::string& name) const {
    StoredLocations all;
    Read(GetName(), false, all);
    const auto stored = std::ranges::find(all, name, &StoredLocation::GetName);
    auto location = stored == all.end() ? nullptr : stored->MakeLocation();
    const auto* const known = FindByName(memory.machine, name);
    if (!location || (known && IsSame(*known, *location)))
        return nullptr;
    const auto* const former = FindByName(locations, name);
    location->SetMaster(former && former->IsMaster());
    return location;
}

bool DMArchiveLocationsSetting::TakeOthersChange(const std::string& name) {
    const auto changed = FindOthersChange(name);
    if (changed)
        memory.TakeOver(locations, *changed);
    return changed != nullptr;
}

int DMArchiveLocationsSetting::SaveForMachine() {
    platform::RegistryTransaction transaction(GetRegistryStore(platform::RegistryRoot::LocalMachine));
    StoredLocations stored;
    Read(GetName(), false, stored);
    int result =
        Write(GetName(), false, MergeEntries(ToStored(memory.machine, true), ToStored(locations, true), stored));
    if (result == platform::ERROR_SUCCESS)
        result = transaction.Commit();
    if (result == platform::ERROR_SUCCESS)
        memory.RememberMachine(locations);
    return result;
}

int DMArchiveLocationsSetting::SaveForUser() {
    StoredLocations stored = ToStored(locations, false);
    for (const auto& location : memory.hidden)
        stored.emplace_back(*location).isCopy = memory.copies.contains(location->GetName());
    return Write(GetName(), true, std::move(stored));
}
