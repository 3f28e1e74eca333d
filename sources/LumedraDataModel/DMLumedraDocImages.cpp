#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/ImageLoadOrder.h"
#include "LumedraDataModel/MatchingProtocols.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "Platform/CommandTarget.h"

// Hanging protocols, and the images on their way into them.

const std::vector<DMHangingProtocol>& DMLumedraDoc::FindMatchingHangingProtocols(bool rebuild) {
    if (!rebuild)
        return candidateProtocols;
    candidateProtocols = FindMatchingProtocols(GetCurrentWorkList(), hangingProtocolManager, monitorManager);
    return candidateProtocols;
}

void DMLumedraDoc::SelectHangingProtocol(const DMHangingProtocol& protocol) {
    hangingProtocolManager.SelectHangingProtocol(protocol.GetName());
}

void DMLumedraDoc::SelectMatchingHangingProtocol() {
    if (const auto* protocol = ChooseProtocol(candidateProtocols, GetCurrentWorkList()))
        SelectHangingProtocol(*protocol);
}

bool DMLumedraDoc::BuildDisplaySets(std::size_t maximumNumberOfMonitors) {
    hasStructuredReport = false;
    return displaySets.BuildDisplaySets(maximumNumberOfMonitors);
}

bool DMLumedraDoc::MergeDisplaySets() {
    UpdateAllViews(nullptr, hint::PresentationOutdated);
    return displaySets.MergeDisplaySets();
}

DMLumedraDoc::Elements DMLumedraDoc::GetImageLoadOrder() const {
    if (hangingProtocolManager.GetCount() == 0)
        return {};
    return ::GetImageLoadOrder(workList, *GetSelectedHangingProtocol(), displaySets);
}

void DMLumedraDoc::OnImageLoaded(DMImage& image) {
    if (!image.IsLoaded())
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Invalid image.\n");
    DMDisplaySetManager::DisplaySets changed;
    displaySets.AddImageToDisplaySets(&image, changed);

    if (image.IsMammoTechnicianReport())
        platform::RunApplicationCommand(command::ShowTechniciansReport, image);
    else if (image.IsStructuredReport())
        hasStructuredReport = true;
    if (hasStructuredReport && !platform::RunApplicationCommand(command::IsReportWindowVisible))
        platform::RunApplicationCommand(command::ShowReportWindow);

    if (changed.empty())
        return;
    DMDisplaySetVectorHint hint(std::move(changed));
    UpdateAllViews(nullptr, hint::DisplaySetsChanged, &hint);
}
