#include "LumedraGUI/Dialogs/Searches/RunCustomQuery.h"

#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Queries/QueryPACSProfile.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfile.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraGUI/Dialogs/Searches/DMDicomAttributesEditDialog.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

namespace {

// Has the profile look for something else for a while.
class OtherSearchFilter {
public:
    OtherSearchFilter(DMPACSProfile& profile, DMSearchFilter& other)
        : profile(profile), own(profile.GetSearchFilter()) {
        profile.SetSearchFilter(&other);
    }
    ~OtherSearchFilter() { profile.SetSearchFilter(own); }

private:
    DMPACSProfile& profile;
    DMSearchFilter* const own;
};

} // namespace

void RunCustomQuery(DMLumedraDoc& document, DMPACSProfile& profile, QWidget* parent) {
    if (!HasArchiveToAsk(document, profile)) // to be said before the user types for nothing
        return;
    const std::string caption = platform::LoadString(text::CustomQuery) + " - " + profile.GetName();
    DMDicomAttributesEditDialog dialog(caption, profile.GetQueryFilter(), parent);
    // Profiles can have changed while the dialog was open.
    if (dialog.DoModal() != platform::IDOK || !document.GetPACSProfileManager().Contains(&profile))
        return;
    DMSearchFilter custom = profile.GetQueryFilter();
    custom.SetAttributes(dialog.GetCollection().GetAttributes());
    const OtherSearchFilter forThisQuery(profile, custom);
    QueryPACSProfile(document, profile);
}
