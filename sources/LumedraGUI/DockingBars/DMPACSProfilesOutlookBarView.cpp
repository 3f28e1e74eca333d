#include "LumedraGUI/DockingBars/DMPACSProfilesOutlookBarView.h"

#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Queries/QueryPACSProfile.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfile.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileFolderList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraGUI/Dialogs/Archives/EditPacsProfiles.h"
#include "LumedraGUI/Dialogs/Archives/EditQueries.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Drawing/Picture.h"
#include "Platform/Windows/FrameWindow.h"

#include <algorithm>

namespace {

// All windows open the folder that was opened last in any of them, and mark the selected profile once one was used.
int lastOpenedFolder = 0;
bool isAnyUsed = false;

QIcon GetProfileIcon(const DMPACSProfile& profile) {
    constexpr unsigned largeImages = 5006;
    return platform::Picture(largeImages, profile.IsAdHocQuery() ? 3 : 0).GetIcon();
}

} // namespace

DMPACSProfilesOutlookBarView::DMPACSProfilesOutlookBarView(const platform::CreateContext& context, QWidget* parent)
    : DMOutlookBarView(context, parent) {
    bar.onItemClicked = [this](int item) { ActivateItemProfile(item); };
    bar.onEditItem = [this](int item) { EditProfile(item); };
    bar.onFolderOpened = [this](int folder) { OnFolderOpened(folder); };
    bar.onFolderRenamed = [this](int folder, const std::string& name) {
        DMLumedraDoc& document = GetLumedraDocument();
        document.GetPACSProfileFolders().RenamePACSProfileFolder(folder, name);
        ShowAndSaveProfiles(document);
    };
}

void DMPACSProfilesOutlookBarView::OnUpdate(View*, int hint, platform::Payload*) {
    switch (hint) {
    case 0:
    case hint::ViewersShown:
    case hint::DocumentReady:
    case hint::PACSProfilesChanged:
        ShowProfiles();
        break;
    case hint::WorkListOutdated:
        isAnyUsed = true;
        ShowSelectedProfile();
        break;
    }
}

void DMPACSProfilesOutlookBarView::ShowProfiles() {
    DMLumedraDoc& document = GetLumedraDocument();
    const DMPACSProfile* selected = document.GetPACSProfileManager().GetSelectedProfile();
    bar.RemoveAllFolders();
    profiles.clear();
    for (const auto& folder : document.GetPACSProfileFolders()) {
        const int index = bar.AddFolder(folder->GetName());
        profiles.push_back(folder->GetProfiles());
        for (const DMPACSProfile* profile : profiles.back()) {
            bar.AddItem(index, profile->GetName(), GetProfileIcon(*profile));
            if (profile == selected)
                lastOpenedFolder = index;
        }
    }
    bar.OpenFolder(lastOpenedFolder);
    if (isAnyUsed)
        ShowSelectedProfile();
}

void DMPACSProfilesOutlookBarView::ShowSelectedProfile() {
    DMPACSProfileManager& manager = GetLumedraDocument().GetPACSProfileManager();
    bar.HighlightItem(OutlookBar::none, OutlookBar::none);
    if (manager.GetSelectedProfile() == manager.GetDefaultProfile())
        return;
    for (std::size_t folder = 0; folder < profiles.size(); ++folder) {
        const auto found = std::ranges::find(profiles[folder], manager.GetSelectedProfile());
        if (found == profiles[folder].end())
            continue;
        lastOpenedFolder = static_cast<int>(folder);
        bar.OpenFolder(lastOpenedFolder);
        bar.HighlightItem(lastOpenedFolder, static_cast<int>(found - profiles[folder].begin()));
        return;
    }
}

DMPACSProfile& DMPACSProfilesOutlookBarView::GetProfile(int item) const {
    const int folder = bar.GetOpenFolder();
    if (folder == OutlookBar::none || item < 0 ||
        item >= static_cast<int>(profiles[static_cast<std::size_t>(folder)].size()))
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Pointer to the PACS-profile is not valid.\n");
    return *profiles[static_cast<std::size_t>(folder)][static_cast<std::size_t>(item)];
}

void DMPACSProfilesOutlookBarView::ActivateItemProfile(int item) {
    AskAndQueryPACSProfile(GetLumedraDocument(), GetProfile(item));
}

void DMPACSProfilesOutlookBarView::EditProfile(int item) {
    DMLumedraDoc& document = GetLumedraDocument();
    DMPACSProfile& profile = GetProfile(item);
    EditQueries(document, [&] { EditPacsProfile(document, profile, platform::GetWindowInUse()); });
}

void DMPACSProfilesOutlookBarView::OnFolderOpened(int folder) {
    lastOpenedFolder = folder;
    DMLumedraDoc& document = GetLumedraDocument();
    const auto& shown = profiles[static_cast<std::size_t>(folder)];
    const auto selected = std::ranges::find(shown, document.GetPACSProfileManager().GetSelectedProfile());
    if (selected != shown.end())
        bar.HighlightItem(folder, static_cast<int>(selected - shown.begin()));
    document.UpdateAllViews(this, hint::PACSProfilesChanged);
}
