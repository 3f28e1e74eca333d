#pragma once

#include "Platform/Commands/CommandTarget.h"

#include <QTimer>

#include <cstddef>
#include <set>
#include <vector>

class DMDicomTreeElement;
class DMHangingProtocol;
class DMImage;
class DMImageViewerFrameWnd;
class DMHangingProtocolMonitor;
class DMLumedraDoc;
class DMViewerManager;

// The commands that bring the selected images onto the monitors, as the selected hanging protocol wants them, and those
// that take them away again.
class ImageCommands : public platform::CommandTarget {
public:
    ImageCommands(DMLumedraDoc& document, DMViewerManager& viewerManager);

private:
    const platform::CommandMap& GetCommandMap() const override;

    void OnViewImages();
    void ViewSelectedImages();
    void WarnOfOtherDictation();
    void ShowImagesOnMonitors();
    std::set<std::size_t> ArrangeImageViewers();
    DMImageViewerFrameWnd* FindFirstViewerToRead() const; // null when none is shown
    void ArrangeToolBars(std::size_t monitor, const DMHangingProtocolMonitor& protocolMonitor);
    void ReleaseFormerImages();
    void DeselectFrames();
    void ShowLoadedImages(const std::vector<DMDicomTreeElement*>& images);
    void LoadImages(const std::vector<DMDicomTreeElement*>& images);

    void OnImagesShown();
    const DMHangingProtocol* FindGridForImagesWithoutPlace(); // null when there are none
    void OnClearImageDisplay();
    void OnCloseImageViewers();
    void OnCloseImages();
    void OnRestoreImageViewers();
    void OnMinimiseImageViewers();
    void OnToggleFullScreen();
    bool AreImageViewersVisible();
    void OnShowReport(DMImage& report);
    void OnShowReportWindow(const platform::Command& command);
    void OnCloseReportWindow(const platform::Command& command);
    bool IsReportWindowVisible();
    void OnShowTechniciansReport(DMImage& report);
    void OnHideTechniciansReport();
    bool IsTechniciansReportVisible();
    bool HasTechniciansReport();
    void OnHideWorkList();
    void OnMinimiseWorkList();

    DMLumedraDoc& document;
    DMViewerManager& viewerManager;
    QTimer userIsBusy; // with a dialog, while images wait for a place
};
