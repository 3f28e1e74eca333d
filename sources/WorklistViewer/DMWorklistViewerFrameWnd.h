#pragma once

#include "LumedraGUI/Frames/DMLumedraFrameWnd.h"

// The program's main window: from its bars the user queries the archives.
class DMWorklistViewerFrameWnd : public DMLumedraFrameWnd {
private:
    void CreateViewTree(const platform::CreateContext& context) override;
    void DestroyViewTree() override;
    void CreateToolBars() override;
    unsigned GetMenuResourceId() const override { return 7002; }
    std::string GetBarStateName() const override { return "BarState_WorklistViewer"; }
    unsigned GetPacsProfilesBarId() const override { return 59397; }
    unsigned GetHangingProtocolsBarId() const override { return 59398; }
};
