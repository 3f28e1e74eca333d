#include "LumedraGUI/Frames/FrameQueries.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "LumedraGUI/Controls/DMQueryToolbar.h"
#include "LumedraGUI/Frames/DMLumedraFrameWnd.h"
#include "LumedraGUI/Frames/FrameBars.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Commands/WorkListCommandIds.h"
#include "Platform/Dialogs/MessageBox.h"
#include "StudyDataModel/Searches/DMSearchFilter.h"
#include "StudyDataModel/Searches/DMSelectionFilter.h"

namespace {

// All others are about the accession number.
bool IsAboutPatientId(unsigned id) {
    constexpr unsigned commands[] = {command::TypePatientId, command::ViewerTogglePatientQueryBar,
                                     command::WorkListTogglePatientQueryBar, command::ViewerQueryPatientId,
                                     command::WorkListQueryPatientId};
    return std::ranges::find(commands, id) != std::end(commands);
}

} // namespace

const platform::CommandMap& FrameQueries::GetCommandMap() const {
    using Queries = FrameQueries;
    static const platform::CommandMap map(
        CommandTarget::GetCommandMap(),
        {
            {command::TypePatientId, &Queries::OnType},
            {command::TypeAccessionNumber, &Queries::OnType},
            {command::ViewerTogglePatientQueryBar, &Queries::OnToggle, &Queries::OnUpdateToggle},
            {command::ViewerToggleAccessionQueryBar, &Queries::OnToggle, &Queries::OnUpdateToggle},
            {command::WorkListTogglePatientQueryBar, &Queries::OnToggle, &Queries::OnUpdateToggle},
            {command::WorkListToggleAccessionQueryBar, &Queries::OnToggle, &Queries::OnUpdateToggle},
            {command::ViewerQueryPatientId, &Queries::OnQuery},
            {command::ViewerQueryAccessionNumber, &Queries::OnQuery},
            {command::WorkListQueryPatientId, &Queries::OnQuery},
            {command::WorkListQueryAccessionNumber, &Queries::OnQuery},
        });
    return map;
}

DMQueryToolbar& FrameQueries::FindBar(unsigned id) const {
    const auto& all = bars.GetQueryToolBars();
    return *std::ranges::find_if(all, [=](const auto& entry) {
                return IsAboutPatientId(entry.first) == IsAboutPatientId(id);
            })->second;
}

void FrameQueries::OnType(unsigned id) {
    constexpr QPoint toMiddle(0, 30); // so that both bars have room there
    const QPoint middle = frame.frameGeometry().center();
    DMQueryToolbar& bar = FindBar(id);
    if (bar.HasFocus())
        return;
    // Another hospital's archive may know somebody else by the same number.
    auto& archives = frame.GetLumedraDocument().GetArchiveLocations();
    const auto* const asked = archives.GetMasterArchiveLocation();
    bar.NameArchive(asked && archives.GetCount() > 1 ? asked->GetName() : "");
    bar.ComeForTyping(IsAboutPatientId(id) ? middle - toMiddle : middle + toMiddle);
}

void FrameQueries::OnToggle(unsigned id) {
    DMQueryToolbar& bar = FindBar(id);
    const bool show = bar.isHidden();
    bar.GoBack();
    bar.setVisible(show);
}

void FrameQueries::OnUpdateToggle(platform::CommandState& state) {
    state.enabled = !frame.IsFullScreen();
    state.checked = !FindBar(state.id).isHidden();
}

// Of the patient it is the most recent study. An accession number names one study, a beginning with an asterisk
// several.
void FrameQueries::OnQuery(unsigned id) {
    DMQueryToolbar& bar = FindBar(id);
    bar.GoBack();
    const std::string text = bar.GetQueryText();
    if (text.empty())
        return;
    const bool isPatientId = IsAboutPatientId(id);
    const DMDicomAttribute key(isPatientId ? tag::PatientID : tag::AccessionNumber, text);
    const DMSearchFilter search("", {key}, isPatientId);
    DMLumedraDoc& document = frame.GetLumedraDocument();
    platform::RunApplicationCommand(command::ClearImageDisplay);
    document.GetQueries().QueryWithAdHocProfile(search, DMSelectionFilter::ByNumber(key), false);
}
