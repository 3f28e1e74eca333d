#pragma once

#include "LumedraDataModel/DMLumedraDoc.h"
#include "Platform/Windows/FrameWindow.h"
#include "Platform/Windows/View.h"

#include <QPointer>

#include <string>
#include <vector>

class DMFixedToolBar;
class DMPACSProfile;
class DMProgressBar;
class DMQueryToolbar;
class DMThinFrameSplitterWnd;
class FrameBars;
class FrameMenus;
class FullScreenMode;

// Base of the work list's window and of the image viewers: their menus and bars, full-screen mode, and the progress of
// archive operations. Groups of commands do the work. A subclass makes the views in the middle, and names its bars.
class DMLumedraFrameWnd : public platform::FrameWindow {
    Q_OBJECT

public:
    DMLumedraFrameWnd();
    ~DMLumedraFrameWnd() override;

    // Where the window belongs; to be told before it is loaded.
    void SetMonitorIndex(int index);
    int GetMonitorIndex() const { return monitorIndex; }
    void SetVirtualMonitor(int index) { virtualMonitor = index; } // of the hanging protocol
    int GetVirtualMonitor() const { return virtualMonitor; }
    const std::string& GetMonitorName() const;

    void LoadFrame(DMLumedraDoc& newDocument); // makes everything in the window; it stays hidden
    void RebuildLayout();                      // makes the views anew
    void SaveToolBarLayouts() const;           // the buttons of the tool bars
    void CloseFrame();                         // saves the places of the bars; the window then deletes itself

    QMenu* createPopupMenu() override { return nullptr; } // the menus offer the bars

    DMLumedraDoc& GetLumedraDocument() const;
    void OnUpdateFrameTitle() override;
    bool IsLockedMode() const { return GetLumedraDocument().IsLocked(); }
    void EnableProfileControls(bool isLocked);

    // Menus that follow the document.
    void BuildPacsProfileMenu();
    void BuildHangingProtocolMenu();

    // Full-screen mode shows nothing but the views.
    bool IsFullScreen() const;
    void ToggleFullScreen();
    void RestoreFullScreen(); // as such a window was closed last

    // Hanging protocols may do without the tool bars.
    void RememberToolBars();
    void HideToolBars();
    void ShowToolBars(); // those that were visible when they were remembered
    bool AreToolBarsShown() const { return toolBarsShown; }
    void SetToolBarsShown(bool shown) { toolBarsShown = shown; }

    void UpdateProgress(); // of archive operations, in the status bar

    // The customised keys become those of all windows.
    void RebuildAcceleratorTable(platform::AcceleratorTable table);

protected:
    virtual void CreateViewTree(const platform::CreateContext& context) = 0; // as the central widget
    virtual void DestroyViewTree() = 0;
    virtual void CreateToolBars() = 0;
    virtual unsigned GetMenuResourceId() const = 0;
    virtual std::string GetBarStateName() const = 0; // in the settings
    virtual unsigned GetPacsProfilesBarId() const = 0;
    virtual unsigned GetHangingProtocolsBarId() const = 0;
    virtual void LayoutSplitterPanes(DMThinFrameSplitterWnd& splitter); // all alike
    void RecalcLayout();                                                // of the splitter, if there is one

    DMThinFrameSplitterWnd& NewSplitterWnd(int rows, int columns, bool isResizable, int barWidth);

    // Tool bars are known by the number of their pictures.
    DMFixedToolBar& CreateWorkflowToolBar(unsigned bitmap); // which command::ToggleWorkflowToolBar shows and hides
    DMQueryToolbar& CreateQueryToolBar(unsigned bitmap, unsigned queryCommand, unsigned label);
    FrameBars& GetBars() const { return *bars; }
    FrameMenus& GetMenus() const { return *menus; }

    const platform::CommandMap& GetCommandMap() const override;
    bool event(QEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void OnUpdateExit(platform::CommandState& state);
    void OnClose();
    void OnAbout();
    void OnCancelLoading();

    DMLumedraDoc* document = nullptr;
    int monitorIndex = 0;
    int virtualMonitor = 0;
    mutable std::string monitorName;

    // Made when the window is loaded.
    FrameBars* bars = nullptr;
    FrameMenus* menus = nullptr;
    FullScreenMode* fullScreen = nullptr;
    DMProgressBar* progressBar = nullptr;

    std::vector<QPointer<DMThinFrameSplitterWnd>> splitters;
    bool toolBarsShown = true;
    bool layoutReady = false;
    bool closing = false;
};
