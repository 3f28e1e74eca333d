#pragma once

#include "Platform/Commands/CommandTarget.h"

#include <QElapsedTimer>
#include <QTimer>

#include <cstddef>
#include <memory>
#include <set>
#include <vector>

class DMDicomTreeElement;
class DMHangingProtocol;
class DMImage;
class DMImageViewerFrameWnd;
class DMHangingProtocolMonitor;
class DMLumedraDoc;
class DMViewerManager;
class PresentStudies;
struct DealtImages;

// The commands that bring the selected images onto the monitors, as the selected hanging protocol wants them, and those
// that take them away again.
class ImageCommands : public platform::CommandTarget {
public:
    ImageCommands(DMLumedraDoc& document, DMViewerManager& viewerManager);
    ~ImageCommands() override;

private:
    const platform::CommandMap& GetCommandMap() const override;

    void OnViewImages();
    void FollowArchive();
    void ShowNewImages();
    void OnLeaveStudyAsShown(DMDicomTreeElement& study);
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
    void ShowLateImages(const DealtImages& late);             // and the keys go there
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
    QTimer userIsBusy;                              // with a dialog, while images wait for a place
    std::unique_ptr<PresentStudies> presentStudies; // those that are shown, as their archive has them
    bool isHangingOutdated = false;                 // as sides have been corrected
    QElapsedTimer sinceOpened;
    QTimer newImagesWait; // until the user has finished a dialog, or what he does with the mouse
};
