#include "LumedraDataModel/Queries/QueryPACSProfile.h"

#include "DicomDataModel/Discs/DiscFiles.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraDataModel/ViewHints.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/CommandTarget.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

namespace {

// Has the profile select something else for a while.
class OtherSelection {
public:
    OtherSelection(DMPACSProfile& profile, const DMSelectionFilter& other)
        : profile(profile), own(profile.GetSelectionFilter()) {
        profile.SetSelectionFilter(other);
    }
    ~OtherSelection() { profile.SetSelectionFilter(own); }

private:
    DMPACSProfile& profile;
    const DMSelectionFilter own;
};

DMSelectionFilter SelectWanted(const DMPACSProfile& customQuery) {
    for (const std::uint32_t tag : {tag::AccessionNumber, tag::PatientID}) {
        const std::string typed = customQuery.GetQueryFilter().GetAttributeDisplayValue(tag).value_or("");
        if (const QString number = QString::fromStdString(typed).trimmed(); !number.isEmpty())
            return DMSelectionFilter::ByNumber(DMDicomAttribute(tag, number.toStdString()));
    }
    return customQuery.GetSelectionFilter();
}

// What a list selects when it is asked for once more: the same, and nobody in the place of a patient who has gone. But
// a disc without him is another one. New criteria may name whom the user wants.
DMSelectionFilter GetSelection(const DMPACSProfile& profile, DMLumedraDoc& document) {
    DMSelectionFilter selection = profile.GetSelectionFilter();
    const auto* const location = profile.GetArchiveLocation();
    const bool isMedium = location && location->GetLocationType() == ArchiveLocationType::DicomDir;
    if (!profile.IsAdHocQuery() && &profile == document.GetPACSProfileManager().GetSelectedProfile()) {
        selection.KeepStudies();
        if (!isMedium)
            selection.ReplaceNoPatient();
    }
    return profile.IsAdHocQuery() && selection.GetKeys().empty() ? SelectWanted(profile) : selection;
}

DMSelectionFilter SelectAgain(const DMWorkList& workList, const DMDicomAttributesContainer& newValues) {
    std::vector<DMDicomAttribute> keys;
    if (const auto* const destination = newValues.FindAttribute(tag::StudyInstanceUID))
        keys.push_back(*destination);
    for (const auto* const study : workList.GetSelectedStudies())
        keys.emplace_back(tag::StudyInstanceUID, study->GetAttributeValue(tag::StudyInstanceUID).value_or(""));
    DMSelectionFilter selection(SelectionType::MatchingStudies, keys);
    selection.ReplaceNoPatient();
    return selection;
}

void QueryAndSelect(DMLumedraDoc& document, DMPACSProfile& profile, const DMSelectionFilter& selection) {
    if (!HasArchiveToAsk(document, profile))
        return;
    platform::RunApplicationCommand(command::CancelAllOperations);
    platform::RunApplicationCommand(command::ClearImageDisplay);
    if (profile.ShowsWorkListViewer())
        platform::RunApplicationCommand(command::RaiseWorkList);
    document.UpdateAllViews(nullptr, hint::WorkListEmptied);
    const OtherSelection forThisQuery(profile, selection);
    document.GetQueries().ActivatePACSProfile(&profile);
    document.UpdateAllViews(nullptr, hint::WorkListOutdated);
}

} // namespace

bool HasArchiveToAsk(DMLumedraDoc& document, DMPACSProfile& profile) {
    if (profile.GetArchiveLocation())
        return true;
    const std::string name = profile.GetMissingLocationName();
    auto& locations = document.GetArchiveLocations();
    if (!name.empty())
        locations.LoadAnew();
    if (auto* const location = locations.FindArchiveLocation(name)) {
        profile.SetArchiveLocation(location);
        return true;
    }
    platform::ShowMessageBox(name.empty() ? platform::LoadString(text::ProfileWithoutLocation)
                                          : platform::FormatString(text::MissingLocation, {profile.GetName(), name}));
    return false;
}

void QueryPACSProfile(DMLumedraDoc& document, DMPACSProfile& profile) {
    QueryAndSelect(document, profile, GetSelection(profile, document));
}

void AskAndQueryPACSProfile(DMLumedraDoc& document, DMPACSProfile& profile) {
    if (!profile.IsAdHocQuery())
        return QueryPACSProfile(document, profile);
    platform::PostToUserInterfaceThread([profile = platform::WeakPointer(&profile)] {
        if (auto* const present = profile.Get())
            platform::RunApplicationCommand(command::AskCustomQuery, *present);
    });
}

void ShowChangedArchive(DMLumedraDoc& document, const DMDicomAttributesContainer& newValues) {
    DMPACSProfile& profile = *document.GetPACSProfileManager().GetSelectedProfile();
    const DMSelectionFilter selection = SelectAgain(document.GetWorkList(), newValues);
    document.GetQueries().FollowStudies(selection.GetKeys(), newValues);
    QueryAndSelect(document, profile, selection);
}

void ShowDiscOfViewer(DMLumedraDoc& document) {
    auto* const profile = document.GetPACSProfileManager().FindProfile(platform::LoadString(text::LocalAllArchive));
    const auto* const location = profile ? profile->GetArchiveLocation() : nullptr;
    if (location && location->GetUseWorkingDirectory() && IsViewerOnDisc())
        QueryPACSProfile(document, *profile);
}

void RefreshWorkList(DMLumedraDoc& document) {
    AskAndQueryPACSProfile(document, *document.GetPACSProfileManager().GetSelectedProfile());
}
