#include "LumedraGUI/Dialogs/Archives/EditQueries.h"

#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Queries/QueryPACSProfile.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraGUI/Dialogs/Searches/RunCustomQuery.h"
#include "Platform/Windows/FrameWindow.h"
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

void EditQueries(DMLumedraDoc& document, const std::function<void()>& edit) {
    const DMPACSProfileManager& profiles = document.GetPACSProfileManager();
    const Query before(*profiles.GetSelectedProfile());
    edit();
    DMPACSProfile& selected = *profiles.GetSelectedProfile();
    const bool wasAsked = document.GetOperations().GetLastObserver() || !document.GetWorkList().GetChildren().empty();
    if (Query(selected) == before || !wasAsked)
        return;
    if (selected.IsAdHocQuery())
        RunCustomQuery(document, selected, platform::GetWindowInUse());
    else
        QueryPACSProfile(document, selected);
}
