#include "LumedraGUI/Dialogs/Archives/CopyToArchive.h"

#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraGUI/Dialogs/Archives/DMSelectDataBaseLocationDialog.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

namespace {

// The newest first.
std::vector<std::string> GetOtherArchives(const DMArchiveLocationList& locations, const DMArchiveLocation& source) {
    std::vector<std::string> names;
    for (const auto& location : locations)
        if (location.get() != &source && location->GetLocationType() == ArchiveLocationType::Archive)
            names.insert(names.begin(), location->GetName());
    return names;
}

} // namespace

void CopyToArchive(DMLumedraDoc& document, QWidget* parent) {
    const DMPACSProfile& profile = *document.GetPACSProfileManager().GetSelectedProfile();
    const DMArchiveLocationList& locations = document.GetArchiveLocations();
    const DMArchiveLocation* const source = profile.GetArchiveLocation();
    if (!source)
        return (void)platform::ShowMessageBox(platform::LoadString(text::NoImagesSelected));
    if (source->GetLocationType() != ArchiveLocationType::Archive)
        return (void)platform::ShowMessageBox(
            "Images of a disc come into an archive by \"Import Selected Images\" in the menu "
            "\"Quality Control\", which checks whose they are.");
    const auto archives = GetOtherArchives(locations, *source);
    if (archives.empty())
        return (void)platform::ShowMessageBox(platform::LoadString(text::OnlyOneArchive));
    if (!document.GetCurrentWorkList().HasSelectedImages())
        return (void)platform::ShowMessageBox(platform::LoadString(text::NoImagesSelected));

    DMSelectDataBaseLocationDialog dialog("Select Archive Location", "Select an Archive Location to &copy to...",
                                          archives, archives.front(), parent);
    if (dialog.DoModal() != platform::IDOK)
        return;
    const DMArchiveLocation& destination = *locations.FindArchiveLocation(dialog.GetChosenName());
    if (destination.GetAETitle().empty())
        return (void)platform::ShowMessageBox(platform::LoadString(text::DestinationWithoutTitle));
    // The list of images may have changed meanwhile.
    DMLumedraWorkflow(document.GetOperations().CreateObserver())
        .CopyTo(document.GetCurrentWorkList().GetSelectedImageElements(), profile, destination);
}
