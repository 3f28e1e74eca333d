#include "LumedraGUI/Dialogs/Archives/EditArchiveLocations.h"

#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "LumedraDataModel/Settings/Archives/DMDicomNetworkConfiguration.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileFolderList.h"
#include "LumedraDataModel/Settings/DMPermission.h"
#include "LumedraDataModel/Settings/DocumentSettings.h"
#include "LumedraGUI/Dialogs/Archives/DMDataBaseLocationEditDialog.h"
#include "LumedraGUI/Dialogs/Archives/DMSelectDataBaseLocationDialog.h"
#include "LumedraGUI/Dialogs/Common/EditList.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

namespace {

// A disc can store nothing.
std::vector<std::string> GetNamesOfArchives(const DMArchiveLocationList& locations) {
    std::vector<std::string> names;
    for (const auto& location : locations)
        if (location->GetLocationType() == ArchiveLocationType::Archive)
            names.push_back(location->GetName());
    return names;
}

} // namespace

std::string EditArchiveLocations(DMLumedraDoc& document, QWidget* parent) {
    DMArchiveLocationList& locations = document.GetArchiveLocations();
    DMPACSProfileFolderList& profiles = document.GetPACSProfileFolders(); // which know locations by their names
    const auto edit = [&](const DMArchiveLocation& location) {
        DMDataBaseLocationEditDialog dialog(location, GetOtherNames(locations, location),
                                            document.GetDicomNetwork().GetDicomConnectivity(), parent);
        if (dialog.DoModal() != platform::IDOK)
            return;
        locations.UpdateArchiveLocation(location, dialog.GetLocation());
        document.GetSettings().FollowArchives();
        profiles.SavePACSProfiles();
    };
    bool isMasterGone = false;
    const auto remove = [&](const std::string& name) {
        const auto* const master = locations.GetMasterArchiveLocation();
        const bool isMaster = master && master == locations.FindArchiveLocation(name);
        locations.DeleteArchiveLocation(name);
        locations.SaveArchiveLocations();
        isMasterGone |= isMaster && !locations.FindArchiveLocation(name);
    };
    const DMArchiveLocation newLocation({}, "127.0.0.1", {}, 104, ArchiveLocationType::Archive, "C:\\SPOOL\\", false,
                                        0);
    locations.LoadAnew();
    const std::string made =
        EditList({.caption = platform::LoadString(text::ArchiveLocations),
                  .getNames = [&] { return locations.GetNames(); },
                  .getDescriptions = [&] { return locations.DescribeArchiveLocations(); },
                  .mayRemove = [&](const std::string& name) { return locations.MayDeleteArchiveLocation(name); },
                  .remove = remove,
                  .create = [&] { edit(newLocation); },
                  .edit = [&](const std::string& name) { edit(*locations.FindArchiveLocation(name)); }},
                 parent);
    if (isMasterGone && GetNamesOfArchives(locations).size() > 1) // patients are looked up there by their numbers
        ChooseMasterArchiveLocation(document, parent);
    return made;
}

void ChooseMasterArchiveLocation(DMLumedraDoc& document, QWidget* parent) {
    DMArchiveLocationList& locations = document.GetArchiveLocations();
    const DMArchiveLocation* const master = locations.GetMasterArchiveLocation();
    if (!master)
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Master Archive Location not found.\n");
    const std::vector<std::string> names = GetNamesOfArchives(locations);
    const bool isOffered = std::ranges::find(names, master->GetName()) != names.end();
    DMSelectDataBaseLocationDialog dialog("Set Master Archive Location", "Set one archive location to &master:", names,
                                          isOffered || names.empty() ? master->GetName() : names.front(), parent);
    if (!GetPermission().IsAdministrator() || names.empty())
        dialog.MarkReadOnly();
    if (dialog.DoModal() == platform::IDOK)
        locations.SetMasterArchiveLocation(locations.FindArchiveLocation(dialog.GetChosenName()));
}
