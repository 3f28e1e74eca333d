#include "LumedraDataModel/QueryPACSProfile.h"

#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/MainWindowMessages.h"
#include "LumedraDataModel/Settings/DMPACSProfileManager.h"
#include "LumedraDataModel/ViewHints.h"
#include "Platform/CommandTarget.h"
#include "Platform/MessageBox.h"
#include "Platform/Messages.h"
#include "Platform/StringTable.h"
#include "Platform/TextIds.h"

bool HasArchiveToAsk(const DMPACSProfile& profile) {
    if (profile.GetArchiveLocation())
        return true;
    const auto& name = profile.GetMissingLocationName();
    platform::ShowMessageBox(name.empty() ? platform::LoadString(text::ProfileWithoutLocation)
                                          : platform::FormatString(text::MissingLocation, {profile.GetName(), name}));
    return false;
}

void QueryPACSProfile(DMLumedraDoc& document, DMPACSProfile& profile) {
    if (!HasArchiveToAsk(profile))
        return;
    platform::RunApplicationCommand(command::CancelAllOperations);
    platform::RunApplicationCommand(command::ClearImageDisplay);
    if (profile.ShowsWorkListViewer())
        platform::RunApplicationCommand(command::RaiseWorkList);
    document.UpdateAllViews(nullptr, hint::WorkListEmptied);
    document.ActivatePACSProfile(&profile);
    document.UpdateAllViews(nullptr, hint::WorkListOutdated);
}

void RefreshWorkList(DMLumedraDoc& document) {
    DMPACSProfile& profile = *document.GetPACSProfileManager().GetSelectedProfile();
    if (!profile.IsAdHocQuery())
        return QueryPACSProfile(document, profile);
    platform::RunApplicationCommand(command::CancelAllOperations);
    platform::PostMessage(document.GetMainWindow(), message::AskCustomQuery,
                          reinterpret_cast<std::uintptr_t>(&profile));
}
