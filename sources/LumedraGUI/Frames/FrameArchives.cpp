#include "LumedraGUI/Frames/FrameArchives.h"

#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Queries/QueryPACSProfile.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraGUI/Dialogs/Archives/CopyToArchive.h"
#include "LumedraGUI/Dialogs/Archives/EditArchiveLocations.h"
#include "LumedraGUI/Dialogs/Archives/EditDicomNetwork.h"
#include "LumedraGUI/Dialogs/Archives/EditPacsProfiles.h"
#include "LumedraGUI/Dialogs/Searches/EditSearchFilters.h"
#include "LumedraGUI/Dialogs/Searches/RunCustomQuery.h"
#include "LumedraGUI/Frames/DMLumedraFrameWnd.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

namespace {

// What the work list holds the answer to.
struct Query {
    explicit Query(const DMPACSProfile& profile)
        : profile(profile.GetUniqueId()),
          criteria(profile.GetQueryFilter().GetAttributes()),
          showsResultsOnly(profile.ShowsQueryResultsOnly()) {
        if (const auto* const location = profile.GetArchiveLocation())
            archive = location->GetConnectionString() + location->GetAETitle();
    }
    bool operator==(const Query&) const = default;

    int profile;
    std::string archive;
    std::vector<DMDicomAttribute> criteria;
    bool showsResultsOnly;
};

} // namespace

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

template <FrameArchives::Edit edit>
void FrameArchives::Open() {
    edit(frame.GetLumedraDocument(), &frame);
}

template <FrameArchives::Edit edit>
void FrameArchives::OpenForQueries() {
    EditQueries(edit);
}

// The work list follows when the selected profile asks for something else then: what it holds must be what the archive
// of the profile has, since that is asked for the images. It also follows when an archive did not answer, which is why
// its address is edited.
void FrameArchives::EditQueries(const std::function<Edit>& edit) {
    DMLumedraDoc& document = frame.GetLumedraDocument();
    const DMPACSProfileManager& profiles = document.GetPACSProfileManager();
    const Query before(*profiles.GetSelectedProfile());
    edit(document, &frame);
    DMPACSProfile& selected = *profiles.GetSelectedProfile();
    const bool wasAsked = document.GetOperations().GetLastObserver() || !document.GetWorkList().GetChildren().empty();
    if (Query(selected) == before || !wasAsked)
        return;
    if (selected.IsAdHocQuery())
        RunCustomQuery(document, selected, &frame);
    else
        QueryPACSProfile(document, selected);
}

void FrameArchives::EditProfile(DMPACSProfile* profile) {
    EditQueries([=](DMLumedraDoc& document, QWidget* parent) {
        if (document.GetPACSProfileManager().Contains(profile))
            EditPacsProfile(document, *profile, parent);
    });
}

void FrameArchives::OnEditCurrentProfile() {
    EditProfile(frame.GetLumedraDocument().GetPACSProfileManager().GetSelectedProfile());
}

// The default profile is none of the user's.
void FrameArchives::OnUpdateEditCurrentProfile(platform::CommandState& state) {
    DMPACSProfileManager& profiles = frame.GetLumedraDocument().GetPACSProfileManager();
    state.enabled = !frame.IsLockedMode() && profiles.GetSelectedProfile() != profiles.GetDefaultProfile();
}

void FrameArchives::OnUpdateCopyToArchive(platform::CommandState& state) {
    state.enabled = frame.GetLumedraDocument().GetCurrentWorkList().HasSelectedImages();
}
