#pragma once

#include "LumedraGUI/Frames/DMLumedraFrameWnd.h"
#include "WorklistViewer/ListLayouts.h"

#include <QPointer>

class DMSizableControlBar;
class DMThinFrameDrosteSplitWnd;

// The program's main window: the work list, in two to four lists of patients, studies, series and images. From its bars
// the user queries the archives. How it is divided comes back at the next start.
class DMWorklistViewerFrameWnd : public DMLumedraFrameWnd {
public:
    void ActivateFirstListView(); // for the keyboard

private:
    void CreateViewTree(const platform::CreateContext& context) override;
    void DestroyViewTree() override;
    void CreateToolBars() override;
    unsigned GetMenuResourceId() const override { return 7002; }
    std::string GetBarStateName() const override { return "BarState_WorklistViewer"; }
    unsigned GetPacsProfilesBarId() const override { return 59397; }
    unsigned GetHangingProtocolsBarId() const override { return 59398; }
    bool eventFilter(QObject* object, QEvent* event) override;

    void CreateWorkflowBar();
    void CreateCommentsBar();
    void CreateListView(const platform::CreateContext& context, DMThinFrameDrosteSplitWnd& grid, int row, int column,
                        int level, int nestedIndex = 0);
    void CreateStudyHistoryViews(const platform::CreateContext& context);
    void SelectAllBelowLists();

    void LoadSettings();
    void SaveWorkListSettings() const;
    bool RestorePaneSizes();

    const platform::CommandMap& GetCommandMap() const override;
    void OnListLayout(unsigned id);
    void OnUpdateListLayout(platform::CommandState& state);
    void OnCommentsBar();
    void OnUpdateCommentsBar(platform::CommandState& state);
    void OnToggleSelectionBehaviour();
    void OnUpdateToggleSelectionBehaviour(platform::CommandState& state);

    ListLayout layout = ListLayout::PatientStudySeries;
    ListLayout requestedLayout = layout; // from the next rebuild on
    bool arePanesEven = true;
    bool clickTogglesSelection = false;
    QPointer<DMThinFrameDrosteSplitWnd> splitter;
    DMSizableControlBar* commentsBar = nullptr;
};
