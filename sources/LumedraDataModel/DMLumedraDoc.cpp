#include "LumedraDataModel/DMLumedraDoc.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "LumedraDataModel/Hanging/ImageHanging.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraDataModel/Queries/MarkedStudies.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraDataModel/Settings/DocumentSettings.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "LumedraInfrastructure/Undo/CCommandHistory.h"
#include "Platform/System/Memory.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/Images/DMFrameSelection.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "StudyDataModel/WorkList/GetPatientNames.h"

namespace {

bool HasLoadedImages(const DMDicomTreeElement& element) {
    const auto* const image = dynamic_cast<const DMImage*>(&element);
    return (image && image->IsLoaded()) ||
           std::ranges::any_of(element.GetChildren(), [](const auto& child) { return HasLoadedImages(*child); });
}

} // namespace

DMLumedraDoc::DMLumedraDoc()
    : settings(std::make_unique<DocumentSettings>()),
      operations(std::make_unique<ArchiveOperations>(*this)),
      workList(std::make_unique<DMWorkList>()),
      emptyWorkList(std::make_unique<DMWorkList>()),
      displaySets(
          std::make_unique<DMDisplaySetManager>(*workList, settings->hangingProtocolManager, settings->pictorialIndex)),
      frameSelection(std::make_unique<DMFrameSelection>()),
      hanging(std::make_unique<ImageHanging>(*this, *settings, *workList, *displaySets)),
      queries(std::make_unique<WorkListQueries>(*this, *settings, *operations, *hanging, *workList)),
      markedStudies(std::make_unique<MarkedStudies>([this] { ShowMarks(); })) {
    workList->SetRemovalHandler([this](const auto& ancestor) { BeforeRemoval(ancestor); });
}

DMLumedraDoc::~DMLumedraDoc() {
    operations->CancelAllOperations();
}

bool DMLumedraDoc::OnNewDocument() {
    if (!Document::OnNewDocument())
        return false;
    queries->LoadSelectedPatient();
    settings->Load();
    return true;
}

void DMLumedraDoc::SaveSettings() {
    queries->SaveSelectedPatient();
    settings->Save();
}

void DMLumedraDoc::OnCloseDocument() {
    operations->CancelAllOperations();
    workList->SetSelected(false, true, true);
    queries->ReleaseUnselectedImages();
    Document::OnCloseDocument();
}

// Whoever points to the elements, or to their frames, has to let go.
void DMLumedraDoc::BeforeRemoval(const DMDicomTreeElement& ancestor) {
    if (HasLoadedImages(ancestor)) {
        CCommandHistory::Instance().Clear(); // commands may point to them
        platform::ReturnFreeMemorySoon();
    }
    DMRemovalHint hint(ancestor);
    try {
        UpdateAllViews(nullptr, hint::ElementsRemoved, &hint);
    } catch (const std::exception& exception) { // which keeps nothing from going
        LogTrace(LogLevel::Error, std::string("A view has not let go of what is removed: ") + exception.what());
    }
    frameSelection->ReleaseElementsBelow(ancestor);
    displaySets->ReleaseElementsBelow(ancestor);
}

// What the user has configured

DMPACSProfileManager& DMLumedraDoc::GetPACSProfileManager() {
    return settings->profileManager;
}

DMPACSProfileFolderList& DMLumedraDoc::GetPACSProfileFolders() {
    return settings->profileFolders;
}

DMSearchFilterList& DMLumedraDoc::GetSearchFilters() {
    return settings->searchFilters;
}

DMArchiveLocationList& DMLumedraDoc::GetArchiveLocations() {
    return settings->archiveLocations;
}

DMDicomNetworkConfiguration& DMLumedraDoc::GetDicomNetwork() {
    return settings->dicomNetwork;
}

DMPrinterList& DMLumedraDoc::GetPrinters() {
    return settings->printers;
}

DMDicomOverlayConfigurationList& DMLumedraDoc::GetDicomOverlayConfigurations() {
    return settings->overlayConfigurations;
}

DMWindowLevelManager& DMLumedraDoc::GetWindowLevelManager() {
    return settings->windowLevelManager;
}

DMHangingProtocolManager& DMLumedraDoc::GetHangingProtocolManager() {
    return settings->hangingProtocolManager;
}

const DMPictorialIndexConfiguration& DMLumedraDoc::GetPictorialIndexConfiguration() const {
    return settings->pictorialIndex;
}

const DMNavigationConfiguration& DMLumedraDoc::GetNavigationConfiguration() const {
    return settings->navigation;
}

DMMonitorManager& DMLumedraDoc::GetMonitorManager() {
    return settings->monitorManager;
}

// Archive operations

void DMLumedraDoc::StoreDatasetToArchive(DMDataset& dataset, const DMArchiveLocation* location) {
    if (!location)
        location = settings->profileManager.GetSelectedProfile()->GetArchiveLocation();
    if (!location)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Invalid pointer to the archive location.\n");
    if (location->GetLocationType() == ArchiveLocationType::DicomDir)
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, platform::LoadString(text::DicomdirWorkListNotSaved));
    std::string sopClassUid;
    dataset.GetValueString(tag::SOPClassUID, sopClassUid);
    storedObjects.insert(dataset.FindValue(tag::SOPInstanceUID).value_or("")); // also when the archive does not answer
    DMLumedraWorkflow::StoreDataset(dataset, *location, sopClassUid, false);
}

void DMLumedraDoc::MarkDiagnosed(DMDicomTreeElement& study, bool isDiagnosed, const std::function<void()>& onStored) {
    const auto showMark = [this, onStored](const DMException* refusal) {
        if (!refusal && onStored)
            onStored();
        ShowMarks();
    };
    operations->GetAttributeWriter().Store(study, tag::Diagnosed, isDiagnosed ? "Y" : "N",
                                           *settings->profileManager.GetSelectedProfile(), showMark);
}

// In the lists
void DMLumedraDoc::ShowMarks() {
    DMDicomHint hint(level::Patient);
    UpdateAllViews(nullptr, hint::ElementsLoaded, &hint);
}

bool DMLumedraDoc::AreImagesShownOrComing() const {
    return imagesShown || operations->IsLoadingImages();
}

// The work list

DMWorkList& DMLumedraDoc::GetCurrentWorkList() {
    return queries->IsWorkListBeingFilled() ? *emptyWorkList : *workList;
}

void DMLumedraDoc::UpdateTitle() {
    const auto& current = GetCurrentWorkList();
    SetTitle(current.HasSelectedPatient() ? GetPatientNames(*current.GetSelectedPatient(), NamedBy::SelectedStudies)
                                          : "");
}
