#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"

#include "DicomDataModel/Discs/DiscFiles.h"
#include "LumedraDataModel/LoadResourceString.h"
#include "LumedraDataModel/Queries/FindPACSProfiles.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationsSetting.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraDataModel/Settings/Archives/IsLocalAddress.h"
#include "LumedraDataModel/Settings/DMPermission.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "LumedraInfrastructure/Settings/DMRegistryRecord.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

#include <filesystem>

namespace {

std::string DescribeArchive(const DMArchiveLocation& location) {
    return LoadResourceString(text::ArchiveLocation) + ": " + LoadResourceString(text::NetworkArchive) + "\r\n - " +
           LoadResourceString(text::HostAddress) + ": " + location.GetHostAddress() + "\r\n - " +
           LoadResourceString(text::PortNumber) + ": " + std::to_string(location.GetPort()) + "\r\n - " +
           LoadResourceString(text::AETitle) + ": \r\n\t" + location.GetAETitle() + "\r\n - " +
           LoadResourceString(text::SpoolDirectory) + ": \r\n\t" + location.GetSpoolDirectory() + "\r\n - " +
           LoadResourceString(text::ImageQuality) + ": \r\n\t" +
           DMArchiveLocation::GetImageQualityName(location.GetImageQuality()) + "\r\n - " +
           LoadResourceString(location.IsMaster() ? text::MasterYes : text::MasterNo);
}

std::string DescribeMedium(const DMArchiveLocation& location) {
    const bool isWorkingDirectory = location.GetUseWorkingDirectory();
    return LoadResourceString(text::ArchiveLocation) + ": " + LoadResourceString(text::Dicomdir) + "\r\n - " +
           LoadResourceString(text::DicomdirDirectory) + ": " +
           (isWorkingDirectory ? std::string() : location.GetDicomDirDirectory()) + "\r\n - " +
           LoadResourceString(text::UseWorkingDirectory) + ": " +
           LoadResourceString(isWorkingDirectory ? text::Yes : text::No);
}

std::string Describe(const DMArchiveLocation& location) {
    switch (location.GetLocationType()) {
    case ArchiveLocationType::Archive:
        return DescribeArchive(location);
    case ArchiveLocationType::DicomDir:
        return DescribeMedium(location);
    default:
        return {};
    }
}

// Who has got a disc with a viewer wants to see that disc.
std::unique_ptr<DMArchiveLocation> MakeDefaultLocation() {
    const std::string name = platform::LoadString(text::Local);
    if (IsViewerOnDisc())
        return std::make_unique<DMArchiveLocation>(name, "", true);
    return std::make_unique<DMArchiveLocation>(name, "127.0.0.1", "Archive", 104, ArchiveLocationType::Archive,
                                               "C:\\SPOOL\\", false, 0);
}

// What the user has stored comes before what an administrator has stored for all.
constexpr const char* masterKey = "MasterArchiveLocation";
constexpr const char* masterValue = "Location Name";

std::string LoadMasterName(bool perUser) {
    std::string name;
    DMEasyPersist::ReadString(masterKey, masterValue, name, perUser);
    return name;
}

void SaveMasterName(const std::string& name, bool perUser) {
    RequireSaved(DMEasyPersist::WriteString(masterKey, masterValue, name, perUser),
                 "Could not save the master archive location.\n", perUser);
}

bool IsForAll(const DMArchiveLocation& location) {
    return location.IsReadOnly() && GetPermission().IsAdministrator();
}

bool MayRemove(const DMArchiveLocation& location) {
    return !location.IsReadOnly() || GetPermission().IsAdministrator();
}

} // namespace

bool DMArchiveLocationList::LoadArchiveLocations() {
    if (!DMArchiveLocationsSetting(*this, lastSeen).Load())
        ImportOlderArchiveLocations();
    LoadMaster();
    return GetCount() > 0;
}

void DMArchiveLocationList::LoadMaster() {
    for (const bool perUser : {true, false})
        if (const auto* const stored = FindArchiveLocation(LoadMasterName(perUser)))
            return MarkMaster(*stored);
    // Earlier versions marked it in the list.
    const auto marked = std::ranges::find_if(*this, [](const auto& location) { return location->IsMaster(); });
    if (marked != end() && IsForAll(**marked) && LoadMasterName(false).empty())
        SaveMasterName((*marked)->GetName(), false);
}

void DMArchiveLocationList::MarkMaster(const DMArchiveLocation& master) {
    for (const auto& location : *this)
        location->SetMaster(location.get() == &master);
}

// Earlier versions kept them by their names.
void DMArchiveLocationList::ImportOlderArchiveLocations() {
    constexpr const char* olderKey = "DataBaseLocations";
    DMRegistryRecord::Load(olderKey, true, [this](DMRegistryRecord& record) {
        record.LoadNamedKeys([this](DMRegistryRecord& element, const std::string& name) {
            std::string aeTitle, host, spoolDirectory;
            int port = 104;
            bool isMaster = false, isReadOnly = false;
            element.Exchange("Application Entity Title", aeTitle);
            element.Exchange("IP address", host);
            element.Exchange("Spool Directory", spoolDirectory);
            element.Exchange("Port Number", port, 0, 65535);
            element.Exchange("Master", isMaster);
            element.Exchange("readOnly", isReadOnly);
            auto location = std::make_unique<DMArchiveLocation>(name, host, aeTitle, port, ArchiveLocationType::Archive,
                                                                spoolDirectory, isMaster, 0);
            location->SetReadOnly(isReadOnly);
            Add(std::move(location));
        });
    });
    DMRegistry(olderKey, {}, true).DeleteKey();
}

void DMArchiveLocationList::LoadAnew() {
    DMArchiveLocationList stored(profiles);
    stored.LoadArchiveLocations();
    for (const auto& location : stored) {
        const auto* const known = FindArchiveLocation(location->GetName());
        Update(known ? *known : *location, *location);
        std::erase_if(lastSeen, [&](const auto& former) { return former.HasName(location->GetName()); });
        lastSeen.push_back(*location);
    }
    EnsureSingleMasterArchiveLocation();
}

void DMArchiveLocationList::SaveArchiveLocations() {
    RequireSaved(DMArchiveLocationsSetting(*this, lastSeen).Save(), "Could not save the archive locations.\n");
}

void DMArchiveLocationList::CreateDefaultArchiveLocation(bool afterDamage) {
    auto location = MakeDefaultLocation();
    location->SetReadOnly(!afterDamage && GetPermission().IsAdministrator());
    Add(std::move(location));
    std::ignore = DMArchiveLocationsSetting(*this, lastSeen).Save(); // else it is saved in the end
}

bool DMArchiveLocationList::ReplaceBuiltInArchive() {
    const auto builtIn = std::ranges::find_if(
        *this, [](const auto& location) { return !location->IsReadOnly() && *location == *MakeDefaultLocation(); });
    const auto setUp = std::ranges::find_if(*this, [](const auto& location) {
        return location->IsReadOnly() && location->GetLocationType() == ArchiveLocationType::Archive;
    });
    if (builtIn == end() || setUp == end())
        return false;
    const auto asksBuiltIn = [&](const auto& profile) { return profile.GetArchiveLocation() == builtIn->get(); };
    for (auto* const profile : FindPACSProfiles(profiles, asksBuiltIn))
        profile->SetArchiveLocation(setUp->get());
    DeleteArchiveLocation((*builtIn)->GetName());
    return true;
}

bool DMArchiveLocationList::EnsureSingleMasterArchiveLocation() {
    if (GetCount() == 0)
        return false;
    auto master = std::ranges::find_if(*this, [](const auto& location) { return location->IsMaster(); });
    if (master == end()) // a disc can store nothing
        master = std::ranges::find(*this, ArchiveLocationType::Archive,
                                   [](const auto& location) { return location->GetLocationType(); });
    MarkMaster(master == end() ? **begin() : **master);
    return true;
}

DMArchiveLocation* DMArchiveLocationList::GetMasterArchiveLocation() {
    if (!EnsureSingleMasterArchiveLocation())
        return nullptr;
    return std::ranges::find_if(*this, [](const auto& location) { return location->IsMaster(); })->get();
}

void DMArchiveLocationList::SetMasterArchiveLocation(DMArchiveLocation* location) {
    if (!location)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Passed archive location is 0.\n");
    MarkMaster(*location);
    profiles.GetDefaultProfile()->SetArchiveLocation(location);
    SaveArchiveLocations();
    const bool isForAll = IsForAll(*location);
    if (isForAll)
        SaveMasterName(location->GetName(), false);
    SaveMasterName(isForAll ? "" : location->GetName(), true);
}

DMArchiveLocation* DMArchiveLocationList::FindWorkingArchiveLocation() {
    auto* selected = profiles.GetSelectedProfile()->GetArchiveLocation();
    const bool isMedium = selected && selected->GetLocationType() != ArchiveLocationType::Archive;
    return isMedium ? GetMasterArchiveLocation() : selected;
}

DMArchiveLocation* DMArchiveLocationList::GetWorkingArchiveLocation() {
    if (auto* location = FindWorkingArchiveLocation())
        return location;
    const bool hasSelected = profiles.GetSelectedProfile()->GetArchiveLocation() != nullptr;
    throw DMException(DMBasicErrorCode::POINTER_INVALID,
                      hasSelected ? "The master location is invalid.\n" : "Invalid archive location.\n");
}

bool DMArchiveLocationList::IsSelectedArchiveLocal() const {
    const auto* location = profiles.GetSelectedProfile()->GetArchiveLocation();
    return location && location->GetLocationType() == ArchiveLocationType::Archive &&
           IsLocalAddress(location->GetIPAddress());
}

void DMArchiveLocationList::UpdateArchiveLocation(const DMArchiveLocation& location, const DMArchiveLocation& values) {
    const std::string formerName = location.GetName(), newName = values.GetName();
    Update(location, values);
    SaveArchiveLocations();
    for (const bool perUser : {true, false})
        if (newName != formerName && LoadMasterName(perUser) == formerName && (perUser || IsForAll(values)))
            SaveMasterName(newName, perUser);
}

bool DMArchiveLocationList::MayDeleteArchiveLocation(std::string_view name) const {
    const auto* location = FindArchiveLocation(name);
    if (!location)
        return false;
    if (!MayRemove(*location)) {
        std::string refusal = platform::FormatString(text::CannotRemoveArchiveLocation, {name});
        std::erase(refusal, '.');
        platform::ShowMessageBox(refusal + ", " + LoadResourceString(text::OnlyAdministratorCanRemove));
        return false;
    }
    const auto users =
        FindPACSProfiles(profiles, [=](const auto& profile) { return profile.GetArchiveLocation() == location; });
    if (!users.empty())
        platform::ShowMessageBox(platform::FormatString(text::ArchiveLocationInUse, {name}) + ListNames(users));
    return users.empty();
}

void DMArchiveLocationList::DeleteArchiveLocation(std::string_view name) {
    if (!MayDeleteArchiveLocation(name))
        return;
    const auto* location = FindArchiveLocation(name);
    auto& defaultProfile = *profiles.GetDefaultProfile();
    const bool isUsedByDefault = defaultProfile.GetArchiveLocation() == location;
    Remove(location);
    if (isUsedByDefault)
        defaultProfile.SetArchiveLocation(GetMasterArchiveLocation());
}

std::vector<std::string> DMArchiveLocationList::DescribeArchiveLocations() const {
    std::vector<std::string> texts;
    std::ranges::transform(*this, std::back_inserter(texts), [](const auto& location) { return Describe(*location); });
    return texts;
}
