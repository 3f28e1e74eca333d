#pragma once

#include "LumedraGUI/Frames/DMLumedraFrameWnd.h"

#include <QPointer>

#include <string>

// Makes the program's windows, gives them their places on the monitors, and does to all of them what concerns all.
class DMViewerManager {
public:
    void SetDocument(DMLumedraDoc& newDocument) { document = &newDocument; }

    DMLumedraFrameWnd& CreateMainWorklistViewer(); // where it was when the program ended
    DMLumedraFrameWnd* GetMainWorklistViewer() const { return mainWorklistViewer; } // null when there is none
    void ActivateWorklistViewer();                                                  // unless locked
    void CloseAllViewers();

    // In locked mode the user cannot leave the images: the work list is hidden.
    void SetLockedMode(bool lock);
    bool IsLocked() const { return locked; }

    void RebuildPacsProfileMenus();
    void RebuildHangingProtocolMenus();

    void UpdateProgress(); // of archive operations

private:
    DMLumedraDoc* document = nullptr;
    QPointer<DMLumedraFrameWnd> mainWorklistViewer;
    bool locked = false;
};
