#include "Lumedra/DMViewerManager.h"

#include "Lumedra/WorkListFrame.h"
#include "LumedraDataModel/Monitors/DMMonitorManager.h"
#include "LumedraGUI/Frames/DMLumedraFrameWndSetting.h"
#include "Platform/Monitors.h"

namespace {

constexpr const char* mainWorklistKey = "Main worklist viewer";

// The stored place, unless its monitor has gone; else the whole primary monitor.
platform::WindowPlacement LoadMainWorklistPlacement() {
    platform::WindowPlacement placement;
    if (DMLumedraFrameWndSetting(mainWorklistKey, placement).Load() &&
        platform::MonitorFromRect(placement.normalPosition, platform::MonitorDefault::None)) {
        if (placement.showCommand != platform::SW_SHOWMAXIMIZED)
            placement.showCommand = platform::SW_SHOWNORMAL; // to be seen, also when it was minimised
        return placement;
    }
    return {.normalPosition = DMMonitorManager::GetPrimaryWorkArea()};
}

} // namespace

DMLumedraFrameWnd& DMViewerManager::CreateMainWorklistViewer() {
    platform::WindowPlacement placement = LoadMainWorklistPlacement();
    mainWorklistViewer = new WorkListFrame;
    mainWorklistViewer->SetMonitorIndex(static_cast<int>(DMMonitorManager().GetMonitorIndex(placement.normalPosition)));
    mainWorklistViewer->LoadFrame(*document);
    if (locked)
        placement.showCommand = platform::SW_HIDE;
    platform::SetWindowPlacement(*mainWorklistViewer, placement);
    mainWorklistViewer->InitialUpdate(false);
    return *mainWorklistViewer;
}

void DMViewerManager::ActivateWorklistViewer() {
    if (locked || !mainWorklistViewer)
        return;
    mainWorklistViewer->raise();
    mainWorklistViewer->activateWindow();
}

void DMViewerManager::CloseAllViewers() {
    if (!mainWorklistViewer)
        return;
    DMLumedraFrameWnd* const viewer = std::exchange(mainWorklistViewer, nullptr);
    if (!locked) {
        platform::WindowPlacement placement = platform::GetWindowPlacement(*viewer);
        std::ignore = DMLumedraFrameWndSetting(mainWorklistKey, placement).Save(); // a failure is logged
    }
    viewer->SaveToolBarLayouts();
    viewer->CloseFrame();
}

void DMViewerManager::SetLockedMode(bool lock) {
    if (lock == std::exchange(locked, lock))
        return;
    if (mainWorklistViewer)
        platform::ShowWindow(*mainWorklistViewer, lock ? platform::SW_HIDE : platform::SW_SHOW);
}

void DMViewerManager::RebuildPacsProfileMenus() {
    if (mainWorklistViewer)
        mainWorklistViewer->BuildPacsProfileMenu();
}

void DMViewerManager::RebuildHangingProtocolMenus() {
    if (mainWorklistViewer)
        mainWorklistViewer->BuildHangingProtocolMenu();
}

void DMViewerManager::UpdateProgress() {
    if (mainWorklistViewer)
        mainWorklistViewer->UpdateProgress();
}
