#include "Lumedra/ImageCommands.h"

#include "DicomDataModel/DataSets/DicomFormat.h"
#include "Integration/Dictation/DMSpeechMessage.h"
#include "Integration/Dictation/Speech.h"
#include "Lumedra/DMViewerManager.h"
#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "LumedraDataModel/Hanging/DealDisplaySets.h"
#include "LumedraDataModel/Hanging/ImageHanging.h"
#include "LumedraDataModel/Hanging/MatchingProtocols.h"
#include "LumedraDataModel/Monitors/FitHangingProtocols.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/DMLumedraDocObserver.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraDataModel/Queries/MarkedStudies.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextCase.h"
#include "Platform/Texts/TextIds.h"
#include "Platform/Windows/UserWait.h"
#include "Platform/Windows/WaitCursor.h"
#include "Platform/Windows/WindowPlacement.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"
#include "StudyDataModel/Images/DMFrameSelection.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

#include <QGuiApplication>

ImageCommands::ImageCommands(DMLumedraDoc& document, DMViewerManager& viewerManager)
    : document(document), viewerManager(viewerManager) {
    userIsBusy.setSingleShot(true);
    userIsBusy.setInterval(100);
    userIsBusy.callOnTimeout([this] { OnImagesShown(); });
}

const platform::CommandMap& ImageCommands::GetCommandMap() const {
    using Commands = ImageCommands;
    static const platform::CommandMap map(
        CommandTarget::GetCommandMap(),
        {
            {command::ViewImages, &Commands::OnViewImages},
            {command::ImagesShown, &Commands::OnImagesShown},
            {command::ClearImageDisplay, &Commands::OnClearImageDisplay},
            {command::CloseImageViewers, &Commands::OnCloseImageViewers},
            {command::CloseImages, &Commands::OnCloseImages},
            {command::RestoreImageViewers, &Commands::OnRestoreImageViewers},
            {command::MinimiseImageViewers, &Commands::OnMinimiseImageViewers},
            {command::ToggleFullScreenOfImageViewers, &Commands::OnToggleFullScreen},
            {command::AreImageViewersVisible, &Commands::AreImageViewersVisible},
            {command::ShowReport, &Commands::OnShowReport},
            {command::ShowReportWindow, &Commands::OnShowReportWindow},
            {command::CloseReportWindow, &Commands::OnCloseReportWindow},
            {command::IsReportWindowVisible, &Commands::IsReportWindowVisible},
            {command::ShowTechniciansReport, &Commands::OnShowTechniciansReport},
            {command::HideTechniciansReport, &Commands::OnHideTechniciansReport},
            {command::IsTechniciansReportVisible, &Commands::IsTechniciansReportVisible},
            {command::HasTechniciansReport, &Commands::HasTechniciansReport},
            {command::HideWorkList, &Commands::OnHideWorkList},
            {command::MinimiseWorkList, &Commands::OnMinimiseWorkList},
        });
    return map;
}

void ImageCommands::OnViewImages() {
    const auto images = document.GetWorkList().GetSelectedImages();
    for (DMImage* const image : images)
        image->ReadUnreadableAnnotationsAgain();
    auto& queries = document.GetQueries();
    if (queries.IsSelectionKnown() && !queries.IsListedLately() && std::ranges::none_of(images, &DMImage::IsLoaded) &&
        !queries.ListSelectionAnew())
        return;
    ViewSelectedImages();
    WarnOfOtherDictation(); // in front of them
}

void ImageCommands::ViewSelectedImages() {
    // They come when it is known what there is. The archive's answer may be on its way from another thread.
    if (!document.GetQueries().IsSelectionKnown()) {
        document.GetQueries().SetShowsImagesAfterQuery(true);
        return document.GetQueries().GoOnWithCutOffQuery();
    }
    if (!document.GetHanging().BuildDisplaySets()) // for a comment, say
        return;
    userIsBusy.stop();
    document.SetImagesShown(false);
    document.GetOperations().CancelAllOperations();
    viewerManager.CloseWindowsBesideImages();
    ShowImagesOnMonitors();

    const auto images = document.GetHanging().GetImageLoadOrder();
    if (images.empty())
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "No selected images in the work-list.\n");
    const bool areAllLoaded = document.GetDisplaySets().AreSelectedImagesLoaded();
    ShowLoadedImages(images);
    if (!areAllLoaded) {
        for (const auto* const study : document.GetWorkList().GetSelectedStudies())
            document.GetMarkedStudies().Forget(*study);
        return LoadImages(images);
    }
    document.UpdateAllViews(nullptr, hint::ImagesPlaced);
    if (document.GetHanging().MergeDisplaySets())
        document.UpdateAllViews(nullptr, hint::DisplaySetsMerged);
    OnImagesShown();
}

// What is said now would go into the report of somebody else.
void ImageCommands::WarnOfOtherDictation() {
    const auto dictated = SpeechGetDictationPatient();
    if (!dictated || !document.GetCurrentWorkList().HasSelectedImages())
        return;
    const auto isDictated = [&](const DMDicomTreeElement* study) {
        const auto is = [study](std::uint32_t tag, const std::string& value) {
            const auto stored = study->GetAttributeValue(tag, Relatives::Ancestors, ValueForm::Stored);
            return platform::ToUpper(stored.value_or("")) == platform::ToUpper(value);
        };
        return is(tag::PatientID, dictated->id) && is(tag::PatientName, dictated->name);
    };
    if (std::ranges::none_of(document.GetCurrentWorkList().GetSelectedStudies(), isDictated))
        DMSpeechMessage::PatientDictationInProgress("Name: " + FormatPersonName(dictated->name) +
                                                    ", Id: " + dictated->id);
}

void ImageCommands::ShowImagesOnMonitors() {
    const std::set<std::size_t> used = ArrangeImageViewers();
    for (std::size_t monitor = 0; monitor < document.GetMonitorManager().GetMonitorCount(); ++monitor)
        if (!used.contains(monitor))
            viewerManager.HideImageViewerOnMonitor(monitor);

    if (DMImageViewerFrameWnd* const first = FindFirstViewerToRead())
        platform::BringToFront(*first);
    ReleaseFormerImages();
    document.UpdateAllViews(nullptr, hint::ViewersShown);
}

// Each monitor of the protocol is shown where its virtual monitor says, if it has one for itself. Answers the monitors
// that show something.
std::set<std::size_t> ImageCommands::ArrangeImageViewers() {
    const DMHangingProtocol& protocol = *document.GetHangingProtocolManager().GetSelectedHangingProtocol();
    const DMMonitorManager& monitors = document.GetMonitorManager();
    viewerManager.CloseStrandedImageViewers();
    std::set<std::size_t> used;
    for (const std::size_t index : GetShownMonitors(protocol, monitors)) {
        const auto monitor = static_cast<std::size_t>(monitors.GetVirtualMonitor(index).physicalMonitorNumber);
        viewerManager.SetVirtualMonitorIndex(monitor, static_cast<int>(index));
        const bool isFullScreen = viewerManager.IsAnyImageViewerFullScreen();
        DMImageViewerFrameWnd* viewer = viewerManager.GetImageViewer(monitor);
        const bool wasShown = viewer && viewer->isVisible();
        if (viewer)
            viewerManager.ActivateImageViewer(*viewer);
        else
            viewer = &viewerManager.CreateImageViewer(monitor);
        viewer->raise(); // the work list may lie on it
        if (isFullScreen && !wasShown && !viewer->IsFullScreen())
            viewer->ToggleFullScreen();
        ArrangeToolBars(monitor, protocol.GetMonitor(index));
        used.insert(monitor);
    }
    return used;
}

// The keys are for its images.
DMImageViewerFrameWnd* ImageCommands::FindFirstViewerToRead() const {
    const DMHangingProtocol& protocol = *document.GetHangingProtocolManager().GetSelectedHangingProtocol();
    const DMMonitorManager& monitors = document.GetMonitorManager();
    const auto getFirstViewPort = [&](std::size_t index) -> const DMHangingProtocolMonitorViewPort& {
        const auto& monitor = protocol.GetMonitor(index);
        return monitor.GetViewPortAt(monitor.FindFirstToRead());
    };
    const auto shown = GetShownMonitors(protocol, monitors);
    const auto first =
        std::ranges::min_element(shown, &DMHangingProtocolMonitorViewPort::IsReadBefore, getFirstViewPort);
    if (first == shown.end())
        return nullptr;
    return viewerManager.GetImageViewer(
        static_cast<std::size_t>(monitors.GetVirtualMonitor(*first).physicalMonitorNumber));
}

void ImageCommands::ArrangeToolBars(std::size_t monitor, const DMHangingProtocolMonitor& protocolMonitor) {
    DMImageViewerFrameWnd& viewer = *viewerManager.GetImageViewer(monitor);
    if (protocolMonitor.mbDisplayToolbars) {
        if (!viewer.AreToolBarsShown())
            viewer.HideToolBars();
        if (!viewer.IsFullScreen())
            viewer.ShowToolBars();
    } else {
        if (!viewer.IsFullScreen() && viewer.AreToolBarsShown())
            viewer.RememberToolBars();
        viewer.HideToolBars();
    }
    viewer.SetToolBarsShown(protocolMonitor.mbDisplayToolbars);
}

void ImageCommands::ReleaseFormerImages() {
    if (document.GetQueries().ReleaseUnselectedImages() > 0)
        return DeselectFrames();
    viewerManager.ShowSelectedFrameCount(); // some may have been closed
}

void ImageCommands::DeselectFrames() {
    document.GetFrameSelection().Clear();
    viewerManager.ShowSelectedFrameCount();
}

void ImageCommands::ShowLoadedImages(const std::vector<DMDicomTreeElement*>& images) {
    const platform::WaitCursor wait;
    for (DMDicomTreeElement* const element : images) {
        auto* const image = dynamic_cast<DMImage*>(element);
        if (!image)
            throw DMException(DMBasicErrorCode::POINTER_INVALID, "DicomTreeElement is not an image.\n");
        if (image->IsLoaded())
            document.GetHanging().OnImageLoaded(*image);
    }
    document.GetHanging().OnLoadedImagesFiled();
}

void ImageCommands::LoadImages(const std::vector<DMDicomTreeElement*>& images) {
    std::vector<DMDicomTreeElement*> missing;
    std::ranges::copy_if(images, std::back_inserter(missing), [](const DMDicomTreeElement* image) {
        return !static_cast<const DMImage*>(image)->IsLoaded();
    });
    const auto loading = document.GetOperations().CreateObserver();
    loading->SetText(platform::LoadString(text::LoadingImages));
    DMLumedraWorkflow(loading).LoadImages(missing, *document.GetPACSProfileManager().GetSelectedProfile());
    document.UpdateAllViews(nullptr, hint::PresentationOutdated); // what is missing is to come
}

// The user may have chosen a protocol that wants other images. He may also have gone on to other studies meanwhile.
const DMHangingProtocol* ImageCommands::FindGridForImagesWithoutPlace() {
    const DMDisplaySetManager& displaySets = document.GetDisplaySets();
    if (displaySets.GetHangingProtocol().IsGrid() ||
        displaySets.GetStudies().size() != document.GetWorkList().GetSelectedStudies().size())
        return nullptr;
    const Deal deal = DealDisplaySets(displaySets, ImagesToCome::None);
    const bool isAnyShown = std::ranges::any_of(
        deal, [](const auto& monitor) { return std::ranges::any_of(monitor, &DealtImages::displaySet); });
    const auto opened = displaySets.GetDisplaySets(DMDisplaySetManager::Reports::Excluded);
    const auto isSelected = [](const DMDisplaySet* set) { return set->GetSeries()->IsSelected(); };
    if (isAnyShown || opened.empty() || !std::ranges::all_of(opened, isSelected))
        return nullptr;
    return ChooseGrid(document.GetHanging().FindMatchingHangingProtocols(false), document.GetWorkList(),
                      document.GetMonitorManager());
}

void ImageCommands::OnImagesShown() {
    if (const auto* const grid = FindGridForImagesWithoutPlace()) {
        if (platform::IsAnyHandlerWaiting()) // with a dialog about what is shown now
            return userIsBusy.start();
        document.GetHangingProtocolManager().SelectHangingProtocol(grid->GetName());
        return ViewSelectedImages();
    }
    document.UpdateAllViews(nullptr, hint::ImagesPlaced);
    document.SetImagesShown(true);
    document.UpdateAllViews(nullptr, hint::ThumbnailsWanted);
    document.UpdateAllViews(nullptr, hint::ImagesReady);
}

// What nobody waits for any more must not keep the archive from what he looks at next.
void ImageCommands::OnClearImageDisplay() {
    for (const auto& operation : document.GetOperations().GetRunning())
        if (operation->GetOperationType() == OperationType::LoadImages)
            operation->Cancel();
    viewerManager.UpdateProgress();
    userIsBusy.stop();
    document.SetImagesShown(false); // or they would be taken for shown the next time
    viewerManager.ResetViewers();
}

void ImageCommands::OnCloseImageViewers() {
    viewerManager.CloseImageViewers();
}

void ImageCommands::OnCloseImages() {
    platform::RunApplicationCommand(command::CancelAllOperations); // and nothing seems to be searched for any more
    userIsBusy.stop();
    document.SetImagesShown(false);
    viewerManager.ResetAndHideImageViewers();
}

void ImageCommands::OnRestoreImageViewers() {
    viewerManager.ShowImageViewers(platform::SW_RESTORE);
}

void ImageCommands::OnMinimiseImageViewers() {
    viewerManager.ShowImageViewers(platform::SW_SHOWMINIMIZED);
}

void ImageCommands::OnToggleFullScreen() {
    viewerManager.ToggleFullScreenAll();
}

bool ImageCommands::AreImageViewersVisible() {
    return viewerManager.HasVisibleImageViewer();
}

void ImageCommands::OnShowReport(DMImage& report) {
    viewerManager.ShowReport(report);
}

// The code tells that the user wants it, here and below.
void ImageCommands::OnShowReportWindow(const platform::Command& command) {
    viewerManager.ShowReportWindow(command.code != 0);
}

void ImageCommands::OnCloseReportWindow(const platform::Command& command) {
    if (command.code != 0)
        viewerManager.KeepReportWindowClosed();
    else
        viewerManager.CloseReportWindow();
}

bool ImageCommands::IsReportWindowVisible() {
    return viewerManager.IsReportWindowVisible();
}

void ImageCommands::OnShowTechniciansReport(DMImage& report) {
    viewerManager.ShowTechnicianReport(report);
}

void ImageCommands::OnHideTechniciansReport() {
    viewerManager.HideTechnicianReports();
}

bool ImageCommands::IsTechniciansReportVisible() {
    return viewerManager.IsTechnicianReportVisible();
}

bool ImageCommands::HasTechniciansReport() {
    return viewerManager.HasTechnicianReport();
}

void ImageCommands::OnHideWorkList() {
    viewerManager.HideWorklistViewers(true);
}

void ImageCommands::OnMinimiseWorkList() {
    viewerManager.HideWorklistViewers(false);
}
