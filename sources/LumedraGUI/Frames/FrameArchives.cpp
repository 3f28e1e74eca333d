#include "LumedraGUI/Frames/FrameArchives.h"

#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraGUI/Dialogs/Archives/CopyToArchive.h"
#include "LumedraGUI/Dialogs/Archives/EditArchiveLocations.h"
#include "LumedraGUI/Dialogs/Archives/EditDicomNetwork.h"
#include "LumedraGUI/Dialogs/Archives/EditPacsProfiles.h"
#include "LumedraGUI/Dialogs/Archives/EditQueries.h"
#include "LumedraGUI/Dialogs/Searches/EditSearchFilters.h"
#include "LumedraGUI/Frames/DMLumedraFrameWnd.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

const platform::CommandMap& FrameArchives::GetCommandMap() const {
    using Archives = FrameArchives;
    static const platform::CommandMap map(
        CommandTarget::GetCommandMap(),
        {
            {command::EditArchiveLocations, &Archives::OpenForQueries<EditArchiveLocations>},
            {command::EditSearchFilters, &Archives::OpenForQueries<EditSearchFilters>},
            {command::EditPacsProfiles, &Archives::OpenForQueries<EditPacsProfiles>},
            {command::EditPacsProfileFolders, &Archives::OpenForQueries<EditPacsProfileFolders>},
            {command::EditCurrentPacsProfile, &Archives::OnEditCurrentProfile, &Archives::OnUpdateEditCurrentProfile},
            {command::SetMasterArchiveLocation, &Archives::Open<ChooseMasterArchiveLocation>},
            {command::CopyToArchive, &Archives::Open<CopyToArchive>, &Archives::OnUpdateCopyToArchive},
            {command::ConfigureDicomConnectivity, &Archives::Open<EditDicomConnectivity>},
            {command::ConfigureWorkListServer, &Archives::Open<EditWorkListServer>},
        });
    return map;
}

template <auto edit>
void FrameArchives::Open() {
    edit(frame.GetLumedraDocument(), &frame);
}

template <auto edit>
void FrameArchives::OpenForQueries() {
    EditQueries(frame.GetLumedraDocument(), [this] { edit(frame.GetLumedraDocument(), &frame); });
}

void FrameArchives::OnEditCurrentProfile() {
    DMLumedraDoc& document = frame.GetLumedraDocument();
    DMPACSProfile& profile = *document.GetPACSProfileManager().GetSelectedProfile();
    EditQueries(document, [&] { EditPacsProfile(document, profile, &frame); });
}

// The default profile is none of the user's.
void FrameArchives::OnUpdateEditCurrentProfile(platform::CommandState& state) {
    DMPACSProfileManager& profiles = frame.GetLumedraDocument().GetPACSProfileManager();
    state.enabled = !frame.IsLockedMode() && profiles.GetSelectedProfile() != profiles.GetDefaultProfile();
}

void FrameArchives::OnUpdateCopyToArchive(platform::CommandState& state) {
    state.enabled = frame.GetLumedraDocument().GetCurrentWorkList().HasSelectedImages();
}
