#pragma once

#include "ImageViewer/Frames/DMImageViewerFrameWnd.h"
#include "ImageViewer/Reports/DMStructuredReportWindow.h"
#include "LumedraDataModel/Monitors/DMMonitorManager.h"
#include "LumedraGUI/Dialogs/Reports/DMMammoTechReportDialog.h"
#include "Platform/Windows/WindowHome.h"
#include "WorklistViewer/DMWorklistViewerFrameWnd.h"

#include <QPointer>
#include <QTimer>

#include <functional>
#include <map>
#include <set>
#include <string>
#include <vector>

// Makes the program's windows, gives them their places on the monitors, and does to all of them what concerns all.
class DMViewerManager {
public:
    DMViewerManager();

    void SetDocument(DMLumedraDoc& newDocument) { document = &newDocument; }
    void CloseAllViewers();
    // After monitors have come, gone or changed. The images of one that has gone share another with those that are
    // there, until it comes back or other images are shown.
    void FollowMonitors();

    // The work list
    DMLumedraFrameWnd& CreateMainWorklistViewer(); // where it was when the program ended
    DMWorklistViewerFrameWnd* GetMainWorklistViewer() const { return mainWorklistViewer; } // null when there is none
    void ActivateWorklistViewer();                                                         // unless locked
    void HideWorklistViewers(bool hide); // else they are minimised, and the images come to the front

    // The image viewers: one for each monitor that a hanging protocol has used so far, by the monitor's number. They
    // are emptied and hidden between studies, not closed.
    void SetVirtualMonitorIndex(std::size_t monitor, int virtualMonitor); // which one it is to show from now on
    DMImageViewerFrameWnd* GetImageViewer(std::size_t monitor) const;     // null when there is none
    DMImageViewerFrameWnd* GetFirstVisibleImageViewer() const;            // null when there is none
    DMImageViewerFrameWnd& CreateImageViewer(std::size_t monitor);
    void ActivateImageViewer(DMImageViewerFrameWnd& viewer); // with the viewports of its virtual monitor
    void HideImageViewerOnMonitor(std::size_t monitor);
    void CloseImageViewers();
    void CloseStrandedImageViewers(); // those whose monitor has gone
    void ResetViewers();              // nothing shows images any more
    void ResetAndHideImageViewers();
    void ShowImageViewers(int showCommand); // all that are visible
    bool HasVisibleImageViewer() const { return GetFirstVisibleImageViewer() != nullptr; }
    bool IsAnyImageViewerFullScreen() const;
    void ToggleFullScreenAll();
    void ShowSelectedFrameCount();

    // What was opened along with the images: reports, and messages about them. The user's own closing of a report holds
    // until ResetViewers.
    void CloseWindowsBesideImages();

    // The structured reports of the opened studies. They are shown when the hanging protocol or the user wants them.
    // One that was not among those that the user has closed opens the window again: it may correct them.
    void ShowReport(const DMImage& report);
    void ShowReportWindow(bool isWanted);
    void CloseReportWindow();
    void KeepReportWindowClosed();
    bool IsReportWindowVisible() const { return reportWindow && reportWindow->isVisible(); }

    // What the technicians of the shown mammographies have written, the newest in front
    void ShowTechnicianReport(const DMImage& document);
    void HideTechnicianReports();
    bool HasTechnicianReport() const { return !technicianReports.empty(); }
    bool IsTechnicianReportVisible() const;

    // In locked mode the user cannot leave the images: the work list is hidden.
    void SetLockedMode(bool lock);
    bool IsLocked() const { return document->IsLocked(); }

    void RebuildPacsProfileMenus();
    void RebuildHangingProtocolMenus();

    // Of archive operations. Steps can follow each other faster than anybody could read.
    void UpdateProgress();
    void UpdateProgressSoon();

private:
    bool IsKeptClosed(const std::string& report) const; // by the user
    void ShowTechnicianReportsBesideOthers();
    void HideImageViewer(DMImageViewerFrameWnd& viewer);
    void PlaceImageViewers();
    void CloseImageViewer(DMImageViewerFrameWnd& viewer);
    void ForEachFrame(const std::function<void(DMLumedraFrameWnd&)>& action) const;
    void ForEachVisibleFrame(const std::function<void(DMLumedraFrameWnd&)>& action) const;

    DMLumedraDoc* document = nullptr;
    QTimer progressTimer;
    DMMonitorManager monitors;
    std::vector<int> virtualMonitors; // one for each monitor
    QPointer<DMWorklistViewerFrameWnd> mainWorklistViewer;
    QPointer<platform::WindowHome> worklistHome; // belongs to it
    QPointer<DMStructuredReportWindow> reportWindow;
    std::map<std::string, std::unique_ptr<DMMammoTechReportDialog>> technicianReports; // by their age
    std::set<std::string> reportsClosedByUser;        // technicians' by their age, all others by their UID
    bool isReportMonitorMissed = false;               // and the user knows it
    std::vector<DMImageViewerFrameWnd*> imageViewers; // they delete themselves when they are closed, which happens here
    std::map<DMImageViewerFrameWnd*, std::string> strandedViewers; // of the monitors with these names
};
