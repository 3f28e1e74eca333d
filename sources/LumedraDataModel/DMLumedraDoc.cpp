#include "LumedraDataModel/DMLumedraDoc.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "LumedraDataModel/Hanging/ImageHanging.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraDataModel/Settings/DocumentSettings.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "LumedraInfrastructure/Undo/CCommandHistory.h"
#include "Platform/System/Memory.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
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
      queries(std::make_unique<WorkListQueries>(*this, *settings, *operations, *workList)),
      hanging(std::make_unique<ImageHanging>(*this, *settings, *workList)) {
    workList->SetRemovalHandler([this](const auto& ancestor) { BeforeRemoval(ancestor); });
}

DMLumedraDoc::~DMLumedraDoc() {
    CancelAllOperations();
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
    CancelAllOperations();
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
    hanging->ReleaseElementsBelow(ancestor);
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

void DMLumedraDoc::SaveWindowLevels() {
    settings->SaveWindowLevels();
}

DMHangingProtocolManager& DMLumedraDoc::GetHangingProtocolManager() {
    return settings->hangingProtocolManager;
}

void DMLumedraDoc::SaveHangingProtocols() {
    settings->SaveHangingProtocols();
}

const DMPictorialIndexConfiguration& DMLumedraDoc::GetPictorialIndexConfiguration() const {
    return settings->pictorialIndex;
}

void DMLumedraDoc::SetPictorialIndexConfiguration(const DMPictorialIndexConfiguration& configuration) {
    settings->pictorialIndex = configuration;
    settings->SavePictorialIndexConfiguration();
}

const DMNavigationConfiguration& DMLumedraDoc::GetNavigationConfiguration() const {
    return settings->navigation;
}

void DMLumedraDoc::SetNavigationConfiguration(const DMNavigationConfiguration& configuration) {
    settings->navigation = configuration;
    settings->SaveNavigationConfiguration();
}

DMMonitorManager& DMLumedraDoc::GetMonitorManager() {
    return settings->monitorManager;
}

void DMLumedraDoc::AddOrUpdateVirtualMonitor(const DMVirtualMonitor* existing, const DMVirtualMonitor& edited) {
    settings->AddOrUpdateVirtualMonitor(existing, edited);
}

bool DMLumedraDoc::MayDeleteVirtualMonitor(const std::string& name) const {
    return settings->MayDeleteVirtualMonitor(name);
}

void DMLumedraDoc::DeleteVirtualMonitor(const std::string& name) {
    settings->DeleteVirtualMonitor(name);
}

void DMLumedraDoc::FollowMonitors() {
    settings->FollowMonitors();
}

void DMLumedraDoc::SaveVirtualMonitors() {
    settings->SaveVirtualMonitors();
}

// Archive operations

void DMLumedraDoc::SetMainWindow(const platform::WindowHandle& window) {
    operations->SetMainWindow(window);
}

const platform::WindowHandle& DMLumedraDoc::GetMainWindow() const {
    return operations->GetMainWindow();
}

std::shared_ptr<DMLumedraDocObserver> DMLumedraDoc::CreateObserver() {
    return operations->CreateObserver();
}

std::shared_ptr<DMLumedraDocObserver> DMLumedraDoc::GetLastObserver() const {
    return operations->GetLastObserver();
}

std::vector<std::shared_ptr<DMLumedraDocObserver>> DMLumedraDoc::GetRunningOperations() const {
    return operations->GetRunning();
}

void DMLumedraDoc::CancelAllOperations() {
    operations->CancelAll();
}

void DMLumedraDoc::StoreDatasetToArchive(DMDataset& dataset, const DMArchiveLocation* location) {
    if (!location)
        location = settings->profileManager.GetSelectedProfile()->GetArchiveLocation();
    if (!location)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Invalid pointer to the archive location.\n");
    if (location->GetLocationType() == ArchiveLocationType::DicomDir)
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, platform::LoadString(text::DicomdirWorkListNotSaved));
    std::string sopClassUid;
    dataset.GetValueString(tag::SOPClassUID, sopClassUid);
    DMLumedraWorkflow::StoreDataset(dataset, *location, sopClassUid, false);
}

AttributeWriter& DMLumedraDoc::GetAttributeWriter() {
    return operations->GetAttributeWriter();
}

void DMLumedraDoc::MarkDiagnosed(DMDicomTreeElement& element) {
    GetAttributeWriter().Store(element, tag::Diagnosed, "Y", *settings->profileManager.GetSelectedProfile());
}

UnfinishedWriting DMLumedraDoc::FinishWriting(std::chrono::milliseconds limit) {
    return operations->FinishWriting(limit);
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

// Hanging protocols and images

const std::vector<DMHangingProtocol>& DMLumedraDoc::FindMatchingHangingProtocols(bool rebuild) {
    return hanging->FindMatchingHangingProtocols(rebuild);
}

void DMLumedraDoc::ForgetMatchingHangingProtocols() {
    hanging->ForgetMatchingHangingProtocols();
}

DMHangingProtocol* DMLumedraDoc::GetSelectedHangingProtocol() const {
    return settings->hangingProtocolManager.GetSelectedHangingProtocol();
}

void DMLumedraDoc::SelectHangingProtocol(const DMHangingProtocol& protocol) {
    settings->hangingProtocolManager.SelectHangingProtocol(protocol.GetName());
}

void DMLumedraDoc::SelectMatchingHangingProtocol() {
    hanging->SelectMatchingHangingProtocol();
}

void DMLumedraDoc::SelectHangingProtocolWithPrior() {
    hanging->SelectHangingProtocolWithPrior();
}

bool DMLumedraDoc::BuildDisplaySets() {
    return hanging->BuildDisplaySets();
}

DMDisplaySetManager& DMLumedraDoc::GetDisplaySets() {
    return hanging->displaySets;
}

bool DMLumedraDoc::MergeDisplaySets() {
    return hanging->MergeDisplaySets();
}

DMLumedraDoc::Elements DMLumedraDoc::GetImageLoadOrder() const {
    return hanging->GetImageLoadOrder();
}

void DMLumedraDoc::OnImageLoaded(DMImage& image) {
    hanging->OnImageLoaded(image);
}

DMFrameSelection& DMLumedraDoc::GetFrameSelection() {
    return hanging->frameSelection;
}

void DMLumedraDoc::ForgetReports() {
    hanging->studiesWithReports.clear();
}
