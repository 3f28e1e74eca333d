#include "Lumedra/DMViewerManager.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "ImageViewer/Views/LinkedViews.h"
#include "Integration/Volumes/DMGenericSCP.h"
#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "LumedraDataModel/Hanging/ImageHanging.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraGUI/Frames/DMLumedraFrameWndSetting.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Dialogs/UnawaitedMessageBoxes.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "Platform/Windows/Monitors.h"
#include "Platform/Windows/StayInFront.h"
#include "StudyDataModel/Hanging/DMHangingProtocol.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"
#include "StudyDataModel/Images/DMFrameSelection.h"

#include <QApplication>
#include <QScreen>

#include <utility>

namespace {

constexpr const char* mainWorklistKey = "Main worklist viewer";
constexpr const char* reportKey = "Structured Report Viewer Window";

// The stored place; the first time the whole primary monitor
platform::WindowPlacement LoadMainWorklistPlacement() {
    platform::WindowPlacement placement;
    if (!DMLumedraFrameWndSetting(mainWorklistKey, placement).Load())
        return {.showCommand = platform::SW_SHOWMAXIMIZED, .normalPosition = DMMonitorManager::GetPrimaryWorkArea()};
    if (placement.showCommand != platform::SW_SHOWMAXIMIZED)
        placement.showCommand = platform::SW_SHOWNORMAL; // to be seen, also when it was minimised
    return placement;
}

// The stored place, on this monitor.
platform::WindowPlacement LoadReportPlacement(const platform::Monitor& monitor) {
    platform::WindowPlacement placement{.normalPosition = {50, 50, 850, 950}};
    std::ignore = DMLumedraFrameWndSetting(reportKey, placement).Load(); // the first time there is none
    if (placement.showCommand != platform::SW_SHOWMAXIMIZED)
        placement.showCommand = platform::SW_SHOWNORMAL;
    RECT& place = placement.normalPosition;
    const auto former = platform::MonitorFromRect(place, platform::MonitorDefault::Primary);
    if (former && former->name != monitor.name) {
        const LONG left = monitor.workArea.left + place.left - former->rect.left;
        const LONG top = monitor.workArea.top + place.top - former->rect.top;
        place = {left, top, left + place.Width(), top + place.Height()};
    }
    return placement;
}

std::string GetUid(const DMImage& report) {
    return report.GetAttributeValue(tag::SOPInstanceUID).value_or("");
}

constexpr int noMonitor = -1;

// Reports and dialogs that would lie where there is no monitor any more
void KeepOtherWindowsOnMonitors() {
    for (QWidget* const window : QApplication::topLevelWidgets()) {
        const bool isMovable = window->windowType() == Qt::Window || window->windowType() == Qt::Dialog;
        if (isMovable && window->isVisible() && !qobject_cast<DMLumedraFrameWnd*>(window))
            platform::SetWindowPlacement(*window, platform::GetWindowPlacement(*window));
    }
}

// Below each other, unless the monitor is wide: the bars at the sides of each window take their part, too.
RECT GetPart(const RECT& area, int index, int count) {
    RECT part = area;
    if (2 * area.Width() > 3 * area.Height()) {
        part.left = area.left + area.Width() * index / count;
        part.right = area.left + area.Width() * (index + 1) / count;
    } else {
        part.top = area.top + area.Height() * index / count;
        part.bottom = area.top + area.Height() * (index + 1) / count;
    }
    return part;
}

} // namespace

DMViewerManager::DMViewerManager() : virtualMonitors(monitors.GetMonitorCount()) {
    progressTimer.setSingleShot(true);
    progressTimer.callOnTimeout(&progressTimer, platform::Guarded([this] { UpdateProgress(); }));
}

DMLumedraFrameWnd& DMViewerManager::CreateMainWorklistViewer() {
    const platform::WindowPlacement placement = LoadMainWorklistPlacement();
    mainWorklistViewer = new DMWorklistViewerFrameWnd;
    mainWorklistViewer->SetMonitorIndex(static_cast<int>(monitors.GetMonitorIndex(placement.normalPosition)));
    mainWorklistViewer->LoadFrame(*document);
    worklistHome = new platform::WindowHome(*mainWorklistViewer, placement);
    worklistHome->PlaceWindow(!IsLocked());
    mainWorklistViewer->InitialUpdate(false);
    return *mainWorklistViewer;
}

void DMViewerManager::ActivateWorklistViewer() {
    if (!IsLocked() && mainWorklistViewer)
        platform::BringToFront(*mainWorklistViewer);
}

void DMViewerManager::HideWorklistViewers(bool hide) {
    if (mainWorklistViewer && !IsLocked())
        platform::ShowWindow(*mainWorklistViewer, hide ? platform::SW_HIDE : platform::SW_MINIMIZE);
    if (DMImageViewerFrameWnd* const viewer = hide ? nullptr : GetFirstVisibleImageViewer())
        platform::BringToFront(*viewer);
}

void DMViewerManager::CloseAllViewers() {
    CloseImageViewers();
    if (!mainWorklistViewer)
        return;
    DMLumedraFrameWnd* const viewer = std::exchange(mainWorklistViewer, nullptr);
    if (!IsLocked()) {
        platform::WindowPlacement placement = worklistHome->Get();
        std::ignore = DMLumedraFrameWndSetting(mainWorklistKey, placement).Save(); // a failure is logged
    }
    viewer->SaveToolBarLayouts();
    viewer->CloseFrame();
}

void DMViewerManager::FollowMonitors() {
    const auto former = monitors.GetMonitors();
    monitors.FindMonitors();
    virtualMonitors.resize(monitors.GetMonitorCount());
    for (DMImageViewerFrameWnd* const viewer : imageViewers) {
        const auto stranded = strandedViewers.extract(viewer);
        const std::string name = stranded ? stranded.mapped() : former.at(viewer->GetMonitorIndex()).name;
        const auto found = std::ranges::find(monitors.GetMonitors(), name, &platform::Monitor::name);
        const bool isThere = found != monitors.GetMonitors().end();
        viewer->SetMonitorIndex(isThere ? static_cast<int>(found - monitors.GetMonitors().begin()) : noMonitor);
        if (!isThere)
            strandedViewers[viewer] = name;
    }
    PlaceImageViewers();
    if (mainWorklistViewer) {
        if (mainWorklistViewer->IsFullScreen())
            mainWorklistViewer->ToggleFullScreen();
        worklistHome->PlaceWindow(mainWorklistViewer->isVisible());
        const RECT place = platform::GetWindowPlacement(*mainWorklistViewer).normalPosition;
        mainWorklistViewer->SetMonitorIndex(static_cast<int>(monitors.GetMonitorIndex(place)));
    }
    KeepOtherWindowsOnMonitors();
}

void DMViewerManager::PlaceImageViewers() {
    const auto standIn = monitors.GetMonitorIndex(DMMonitorManager::GetPrimaryWorkArea());
    for (std::size_t monitor = 0; monitor < monitors.GetMonitorCount(); ++monitor) {
        std::vector<DMImageViewerFrameWnd*> shown;
        std::ranges::copy_if(imageViewers, std::back_inserter(shown), [&](const DMImageViewerFrameWnd* viewer) {
            const int index = viewer->GetMonitorIndex();
            return viewer->isVisible() && (index == noMonitor ? standIn : static_cast<std::size_t>(index)) == monitor;
        });
        const auto count = static_cast<int>(shown.size());
        for (int index = 0; index < count; ++index) {
            DMImageViewerFrameWnd& viewer = *shown[static_cast<std::size_t>(index)];
            const bool isFullScreen = viewer.IsFullScreen();
            if (isFullScreen)
                viewer.ToggleFullScreen();
            const RECT part = GetPart(monitors.GetMonitor(monitor).workArea, index, count);
            platform::SetWindowPlacement(
                viewer, {viewer.isMinimized() ? platform::SW_SHOWMINIMIZED : platform::SW_SHOWNORMAL, part}, part);
            if (isFullScreen && count == 1)
                viewer.ToggleFullScreen();
        }
    }
}

// Image viewers

void DMViewerManager::SetVirtualMonitorIndex(std::size_t monitor, int virtualMonitor) {
    virtualMonitors.at(monitor) = virtualMonitor;
}

DMImageViewerFrameWnd* DMViewerManager::GetImageViewer(std::size_t monitor) const {
    const auto found = std::ranges::find(imageViewers, static_cast<int>(monitor), &DMLumedraFrameWnd::GetMonitorIndex);
    return found == imageViewers.end() ? nullptr : *found;
}

DMImageViewerFrameWnd* DMViewerManager::GetFirstVisibleImageViewer() const {
    const auto found = std::ranges::find_if(imageViewers, &QWidget::isVisible);
    return found == imageViewers.end() ? nullptr : *found;
}

DMImageViewerFrameWnd& DMViewerManager::CreateImageViewer(std::size_t monitor) {
    const RECT workArea = monitors.GetMonitor(monitor).workArea; // throws when there is none
    auto* const viewer = new DMImageViewerFrameWnd;
    imageViewers.push_back(viewer);
    viewer->SetMonitorIndex(static_cast<int>(monitor));
    viewer->SetVirtualMonitor(virtualMonitors.at(monitor));
    viewer->LoadFrame(*document);
    platform::SetWindowPlacement(*viewer, {platform::SW_SHOWNORMAL, workArea});
    if (imageViewers.size() == 1) // the others do as the first one does
        viewer->RestoreFullScreen();
    viewer->InitialUpdate(false);
    if (IsLocked())
        viewer->EnableProfileControls(true);
    return *viewer;
}

void DMViewerManager::ActivateImageViewer(DMImageViewerFrameWnd& viewer) {
    viewer.SetVirtualMonitor(virtualMonitors.at(static_cast<std::size_t>(viewer.GetMonitorIndex())));
    viewer.RebuildLayout();
}

void DMViewerManager::HideImageViewer(DMImageViewerFrameWnd& viewer) {
    viewer.ShowEmptyView();
    if (viewer.IsFullScreen())
        viewer.ToggleFullScreen();
    viewer.hide();
}

void DMViewerManager::HideImageViewerOnMonitor(std::size_t monitor) {
    if (DMImageViewerFrameWnd* const viewer = GetImageViewer(monitor))
        HideImageViewer(*viewer);
}

void DMViewerManager::CloseImageViewer(DMImageViewerFrameWnd& viewer) {
    std::erase(imageViewers, &viewer);
    strandedViewers.erase(&viewer);
    if (IsLocked())
        viewer.EnableProfileControls(false); // it stores its bars for sessions that are not locked, too
    viewer.SaveToolBarLayouts();
    viewer.CloseFrame();
}

void DMViewerManager::CloseImageViewers() {
    CloseWindowsBesideImages();
    while (!imageViewers.empty())
        CloseImageViewer(*imageViewers.back());
}

void DMViewerManager::CloseStrandedImageViewers() {
    if (strandedViewers.empty())
        return;
    while (!strandedViewers.empty())
        CloseImageViewer(*strandedViewers.begin()->first);
    PlaceImageViewers();
}

void DMViewerManager::ResetViewers() {
    CloseWindowsBesideImages();
    reportsClosedByUser.clear();
    for (DMImageViewerFrameWnd* const viewer : imageViewers)
        viewer->ShowEmptyView();
    document->GetFrameSelection().Clear();
    ShowSelectedFrameCount();
    LinkViewports(false);   // those of the next patient have not been lined up yet
    if (GenericSCPExists()) // another program shows them, too
        GetGenericSCP().ShowImages({}, document->GetOperations().CreateObserver());
}

void DMViewerManager::ResetAndHideImageViewers() {
    ResetViewers();
    for (DMImageViewerFrameWnd* const viewer : imageViewers)
        HideImageViewer(*viewer);
}

void DMViewerManager::ShowImageViewers(int showCommand) {
    for (DMImageViewerFrameWnd* const viewer : imageViewers)
        if (viewer->isVisible())
            platform::ShowWindow(*viewer, showCommand);
}

bool DMViewerManager::IsAnyImageViewerFullScreen() const {
    return std::ranges::any_of(imageViewers, [](const DMImageViewerFrameWnd* viewer) {
        return viewer->isVisible() && viewer->IsFullScreen();
    });
}

void DMViewerManager::ToggleFullScreenAll() {
    for (DMImageViewerFrameWnd* const viewer : imageViewers)
        viewer->ToggleFullScreen();
}

void DMViewerManager::ShowSelectedFrameCount() {
    for (DMImageViewerFrameWnd* const viewer : imageViewers)
        viewer->SetSelectedFrameCount(document->GetFrameSelection().GetCount());
}

// Reports

void DMViewerManager::CloseWindowsBesideImages() {
    technicianReports.clear();
    CloseReportWindow();
    isReportMonitorMissed = false;
    platform::UnawaitedMessageBoxes::CloseAll(platform::UnawaitedMessageBoxes::About::ShownImages);
}

// Whoever chooses nothing but reports wants to read them.
bool DMViewerManager::IsKeptClosed(const std::string& report) const {
    return reportsClosedByUser.contains(report) && !document->GetHanging().AreOnlyReportsOpened();
}

void DMViewerManager::ShowReport(const DMImage& report) {
    if (!reportWindow && !IsKeptClosed(GetUid(report)))
        ShowReportWindow(false);
}

void DMViewerManager::ShowReportWindow(bool isWanted) {
    const DMHangingProtocol& protocol = *document->GetHangingProtocolManager().GetSelectedHangingProtocol();
    if (!isWanted && !protocol.mbShowReportViewer)
        return;
    if (reportWindow)
        return reportWindow->raise();
    const auto& places = document->GetMonitorManager().GetVirtualMonitors();
    const auto number = static_cast<std::size_t>(protocol.mReportViewerMonitorNumber);
    const DMVirtualMonitor& place = places.at(number < places.size() ? number : 0); // stored protocols may name none
    if (place.physicalMonitorNumber < 0) {
        if (!std::exchange(isReportMonitorMissed, true) || isWanted) // else each report would tell it
            platform::ShowMessageBox(platform::FormatString(text::ReportMonitorMissing, {place.name}));
        return;
    }
    const auto monitor = static_cast<std::size_t>(place.physicalMonitorNumber);
    reportWindow = new DMStructuredReportWindow(*document);
    platform::SetWindowPlacement(*reportWindow, LoadReportPlacement(monitors.GetMonitor(monitor)));
    reportWindow->InitialUpdate(false);
    ShowTechnicianReportsBesideOthers();
}

void DMViewerManager::CloseReportWindow() {
    if (!reportWindow)
        return;
    DMStructuredReportWindow* const window = reportWindow;
    reportWindow.clear(); // closing it leads here again
    platform::WindowPlacement placement = platform::GetWindowPlacement(*window);
    std::ignore = DMLumedraFrameWndSetting(reportKey, placement).Save(); // a failure is logged
    window->close();
    window->deleteLater(); // a command of this window may be on its way here
}

void DMViewerManager::KeepReportWindowClosed() {
    if (reportWindow)
        for (const auto* const displaySet : document->GetDisplaySets().GetReportDisplaySets())
            for (const auto& frame : displaySet->GetFrameList())
                reportsClosedByUser.insert(GetUid(*frame->GetImage()));
    CloseReportWindow();
}

void DMViewerManager::ShowTechnicianReport(const DMImage& image) {
    const auto report = MammoTechReport::Parse(image.GetAttributeValue(tag::TextValue).value_or(""));
    if (!report)
        return;
    std::string age; // the last one holds
    for (const auto tag : {tag::StudyDate, tag::StudyTime, tag::ContentDate, tag::ContentTime, tag::SOPInstanceUID})
        age += image.GetAttributeValue(tag, Relatives::Ancestors, ValueForm::Stored).value_or("") + " ";
    if (IsKeptClosed(age))
        return;
    auto& dialog = technicianReports[age];
    dialog = std::make_unique<DMMammoTechReportDialog>(*report, *document, image);
    QObject::connect(dialog.get(), &QDialog::finished, [this, age] { reportsClosedByUser.insert(age); });
    platform::StayInFront(*dialog);
    dialog->setAttribute(Qt::WA_ShowWithoutActivating); // the user goes on with the images
    dialog->show();
    const int distance = static_cast<int>(technicianReports.size() - 1) * 2 * dialog->fontMetrics().height();
    dialog->move(dialog->pos() + QPoint(distance, distance)); // so that none is hidden behind another
    ShowTechnicianReportsBesideOthers();
}

// Or in front of them, where the monitor has no room for that: they are smaller.
void DMViewerManager::ShowTechnicianReportsBesideOthers() {
    for (const auto& [age, report] : technicianReports) {
        const QRect place = report->frameGeometry(), others = reportWindow ? reportWindow->frameGeometry() : QRect();
        if (place.intersects(others)) {
            const int rightmost = report->screen()->availableGeometry().right() - place.width();
            report->move(std::max(place.left(), std::min(others.right(), rightmost)), place.top());
        }
        report->raise();
    }
}

void DMViewerManager::HideTechnicianReports() {
    for (const auto& [age, report] : technicianReports)
        report->hide();
}

bool DMViewerManager::IsTechnicianReportVisible() const {
    return std::ranges::any_of(technicianReports, [](const auto& report) { return report.second->isVisible(); });
}

// All windows

void DMViewerManager::ForEachFrame(const std::function<void(DMLumedraFrameWnd&)>& action) const {
    for (DMImageViewerFrameWnd* const viewer : imageViewers)
        action(*viewer);
    if (mainWorklistViewer)
        action(*mainWorklistViewer);
}

void DMViewerManager::ForEachVisibleFrame(const std::function<void(DMLumedraFrameWnd&)>& action) const {
    ForEachFrame([&](DMLumedraFrameWnd& frame) {
        if (frame.isVisible())
            action(frame);
    });
}

void DMViewerManager::SetLockedMode(bool lock) {
    if (lock == IsLocked())
        return;
    document->SetLocked(lock);
    if (mainWorklistViewer)
        platform::ShowWindow(*mainWorklistViewer, lock ? platform::SW_HIDE : platform::SW_SHOW);
    for (DMImageViewerFrameWnd* const viewer : imageViewers)
        viewer->EnableProfileControls(lock);
    if (DMImageViewerFrameWnd* const viewer = lock ? nullptr : GetFirstVisibleImageViewer())
        platform::BringToFront(*viewer);
}

void DMViewerManager::RebuildPacsProfileMenus() {
    ForEachFrame([](DMLumedraFrameWnd& frame) { frame.BuildPacsProfileMenu(); });
}

void DMViewerManager::RebuildHangingProtocolMenus() {
    ForEachFrame([](DMLumedraFrameWnd& frame) { frame.BuildHangingProtocolMenu(); });
}

void DMViewerManager::UpdateProgress() {
    progressTimer.stop();
    ForEachVisibleFrame([](DMLumedraFrameWnd& frame) { frame.UpdateProgress(); });
}

void DMViewerManager::UpdateProgressSoon() {
    constexpr int interval = 100; // milliseconds
    if (!progressTimer.isActive())
        progressTimer.start(interval);
}
