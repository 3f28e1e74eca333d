#include "LumedraDataModel/QueryPACSProfile.h"

#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Settings/DMPACSProfile.h"
#include "LumedraDataModel/ViewHints.h"
#include "Platform/CommandTarget.h"

void QueryPACSProfile(DMLumedraDoc& document, DMPACSProfile& profile) {
    platform::RunApplicationCommand(command::CancelAllOperations);
    platform::RunApplicationCommand(command::ClearImageDisplay);
    if (profile.ShowsWorkListViewer())
        platform::RunApplicationCommand(command::RaiseWorkList);
    document.UpdateAllViews(nullptr, hint::WorkListEmptied);
    document.ActivatePACSProfile(&profile);
    document.UpdateAllViews(nullptr, hint::WorkListOutdated);
}
