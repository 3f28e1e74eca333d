#pragma once

#include "LumedraGUI/Frames/DMLumedraFrameWnd.h"

class DMHangingProtocolMonitor;
class QLabel;
class QTimer;

// Shows what the selected hanging protocol has for one monitor: a view for each of its viewports.
class DMImageViewerFrameWnd : public DMLumedraFrameWnd {
public:
    DMImageViewerFrameWnd();

    void ShowEmptyView(); // in place of all images, which may be deleted then
    // Until the next one is marked as diagnosed, or other images have been there for a while.
    void ShowNoteOnMark(const std::string& text);
    void SetSelectedFrameCount(int count);
    bool RefreshPictorialIndex();
    bool HasEnlargedViewport() const { return !enlargedView.isNull(); } // which has the whole window

    // The class that shows this viewport.
    static platform::ViewClass GetViewClass(const DMHangingProtocolMonitor& monitor, std::size_t position);

protected:
    void CreateViewTree(const platform::CreateContext& context) override;
    void DestroyViewTree() override;
    void CreateToolBars() override;
    unsigned GetMenuResourceId() const override { return 6027; }
    std::string GetBarStateName() const override { return "BarState_ImageViewer"; }
    unsigned GetPacsProfilesBarId() const override { return 59454; }
    unsigned GetHangingProtocolsBarId() const override { return 59455; }
    void LayoutSplitterPanes(DMThinFrameSplitterWnd& splitter) override;
    const platform::CommandMap& GetCommandMap() const override;

private:
    const DMHangingProtocolMonitor* FindProtocolMonitor() const; // null when it shows nothing here
    void ShowSingleView(platform::View& view);
    void BeginWith(platform::View& view);
    void FillPresetsMenu(QMenu& menu);
    void OnEnlargeViewport();
    void OnUpdateEnlargeViewport(platform::CommandState& state);

    QLabel *noteOnMark, *selectedFrames;
    QTimer* const noteOnMarkEnd;
    QPointer<platform::View> enlargedView;
};
