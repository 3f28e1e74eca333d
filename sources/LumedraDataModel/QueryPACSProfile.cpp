#include "LumedraDataModel/QueryPACSProfile.h"

#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/MainWindowMessages.h"
#include "LumedraDataModel/Settings/DMPACSProfileManager.h"
#include "LumedraDataModel/ViewHints.h"
#include "Platform/CommandTarget.h"
#include "Platform/Messages.h"

void QueryPACSProfile(DMLumedraDoc& document, DMPACSProfile& profile) {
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
