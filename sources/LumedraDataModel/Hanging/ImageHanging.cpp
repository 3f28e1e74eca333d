#include "LumedraDataModel/Hanging/ImageHanging.h"

#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "LumedraDataModel/Hanging/ImageLoadOrder.h"
#include "LumedraDataModel/Hanging/MatchingProtocols.h"
#include "LumedraDataModel/Monitors/FitHangingProtocols.h"
#include "LumedraDataModel/Settings/DocumentSettings.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/CommandTarget.h"
#include "StudyDataModel/Images/DMFrameSelection.h"
#include "StudyDataModel/Images/ExaminationRecord.h"

#include <dcmtk/dcmdata/dcuid.h>

#include <algorithm>

namespace {

// It would cover the images. What a computer has found in them (CAD) is to be read after them.
bool WaitsUntilOpenedAlone(const DMImage& report) {
    constexpr std::string_view findingsOfComputers[] = {UID_MammographyCADSRStorage, UID_ChestCADSRStorage,
                                                        UID_ColonCADSRStorage};
    return IsExaminationRecord(report) ||
           std::ranges::find(findingsOfComputers, report.GetAttributeValue(tag::SOPClassUID).value_or("")) !=
               std::end(findingsOfComputers);
}

} // namespace

ImageHanging::ImageHanging(DMLumedraDoc& document, DocumentSettings& settings, const DMWorkList& workList,
                           DMDisplaySetManager& displaySets)
    : document(document), settings(settings), workList(workList), displaySets(displaySets) {}

const std::vector<DMHangingProtocol>& ImageHanging::FindMatchingHangingProtocols(bool rebuild) {
    if (!rebuild)
        return candidateProtocols;
    candidateProtocols =
        FindMatchingProtocols(document.GetCurrentWorkList(), settings.hangingProtocolManager, settings.monitorManager);
    return candidateProtocols;
}

void ImageHanging::SelectMatchingHangingProtocol() {
    const auto* const match =
        ChooseProtocol(candidateProtocols, document.GetCurrentWorkList(), settings.monitorManager);
    if (!match)
        return;
    selectedMatch = match->GetName();
    settings.hangingProtocolManager.SelectHangingProtocol(selectedMatch);
}

void ImageHanging::FollowSelection() {
    FindMatchingHangingProtocols(true);
    const auto* const selected = settings.hangingProtocolManager.GetSelectedHangingProtocol();
    if (!selected || selected->GetName() == selectedMatch)
        SelectMatchingHangingProtocol();
}

bool ImageHanging::BuildDisplaySets() {
    if (!HasMonitors(*settings.hangingProtocolManager.GetSelectedHangingProtocol(), settings.monitorManager)) {
        FindMatchingHangingProtocols(true); // the monitors have changed since it was selected
        SelectMatchingHangingProtocol();
    }
    if (!displaySets.BuildDisplaySets(
            GetShownMonitors(*settings.hangingProtocolManager.GetSelectedHangingProtocol(), settings.monitorManager)))
        return false;
    document.GetFrameSelection().KeepOnly(displaySets.GetExpectedImages()); // nobody sees the others any more
    return true;
}

bool ImageHanging::MergeDisplaySets() {
    document.UpdateAllViews(nullptr, hint::PresentationOutdated);
    return displaySets.MergeDisplaySets();
}

std::vector<DMDicomTreeElement*> ImageHanging::GetImageLoadOrder() const {
    return ::GetImageLoadOrder(workList, displaySets);
}

void ImageHanging::OnImageLoaded(DMImage& image) {
    if (!image.IsLoaded())
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Invalid image.\n");
    DMDisplaySetManager::DisplaySets changed;
    displaySets.AddImageToDisplaySets(&image, changed);

    if (image.IsMammoTechnicianReport())
        platform::RunApplicationCommand(command::ShowTechniciansReport, image);
    else if (image.IsStructuredReport() && (!WaitsUntilOpenedAlone(image) || AreOnlyReportsOpened()))
        platform::RunApplicationCommand(command::ShowReport, image);

    if (changed.empty())
        return;
    bool isSelected = false;
    for (const DMDisplaySet* const displaySet : changed)
        isSelected |= document.GetFrameSelection().OnImageAdded(image, displaySet->weak_from_this());
    DMDisplaySetVectorHint hint(std::move(changed));
    document.UpdateAllViews(nullptr, hint::DisplaySetsChanged, &hint);
    if (isSelected)
        document.UpdateAllViews(nullptr, hint::FrameSelectionChanged);
}

void ImageHanging::OnLoadedImagesFiled() {
    for (const DMDisplaySet* const displaySet : displaySets.GetDisplaySets(DMDisplaySetManager::Reports::Excluded))
        document.GetFrameSelection().FollowStack(*displaySet);
}

bool ImageHanging::AreOnlyReportsOpened() const {
    return displaySets.GetAllDisplaySets(DMDisplaySetManager::Reports::Excluded).empty();
}
