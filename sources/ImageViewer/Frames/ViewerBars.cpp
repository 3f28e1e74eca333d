#include "ImageViewer/Frames/ViewerBars.h"

#include "ImageViewer/Frames/DMImageViewerFrameWnd.h"
#include "ImageViewer/Frames/MovieRateSlider.h"
#include "ImageViewer/Thumbnails/DMPictorialIndexView.h"
#include "ImageViewer/Views/DMTemplateSelectionView.h"
#include "LumedraGUI/Controls/DMFixedToolBar.h"
#include "LumedraGUI/DockingBars/DMSizableControlBar.h"
#include "LumedraGUI/Frames/FrameBars.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

namespace {

constexpr struct {
    unsigned command;
    unsigned bitmap; // of the tool bar
    bool isShownAtFirst;
} toolBars[] = {
    {command::ToggleNavigationToolBar, 6031, true},       {command::ToggleImageProcessingToolBar, 6035, true},
    {command::ToggleMovieFrameRateToolBar, 14000, false}, {command::ToggleOverlaysToolBar, 6033, false},
    {command::ToggleDrawingToolsToolBar, 6025, false},    {command::ToggleMeasurementToolsToolBar, 6026, false},
    {command::ToggleUserDefinedToolBar, 6039, false},
};

unsigned GetBitmap(unsigned command) {
    return std::ranges::find(toolBars, command, &std::remove_cvref_t<decltype(toolBars[0])>::command)->bitmap;
}

} // namespace

ViewerBars::ViewerBars(DMImageViewerFrameWnd& frame, FrameBars& bars)
    : frame(frame),
      bars(bars),
      pictorialIndex(new DMSizableControlBar(frame, platform::ViewClass::Of<DMPictorialIndexView>(),
                                             &frame.GetLumedraDocument(), platform::LoadString(text::PictorialIndexBar),
                                             59456)),
      orthoTemplates(new DMSizableControlBar(frame, platform::ViewClass::Of<DMTemplateSelectionView>(),
                                             &frame.GetLumedraDocument(), platform::LoadString(text::OrthoTemplatesBar),
                                             59457)) {
    frame.addDockWidget(Qt::BottomDockWidgetArea, pictorialIndex);
    frame.addDockWidget(Qt::LeftDockWidgetArea, orthoTemplates);
    for (DMSizableControlBar* const bar : {pictorialIndex, orthoTemplates}) {
        bar->hide();
        bars.controlBars.Add(*bar, false);
    }
    constexpr unsigned workflow = 6042;
    bars.CreateWorkflowToolBar(workflow);
    for (const auto& [command, bitmap, isShownAtFirst] : toolBars) {
        const bool isMovieBar = command == command::ToggleMovieFrameRateToolBar;
        if (isMovieBar) // those that the user adds have a row of their own
            frame.addToolBarBreak();
        DMFixedToolBar& bar = bars.CreateToolBar(bitmap);
        bar.setVisible(isShownAtFirst);
        bars.hideableToolBars.Add(bar, isShownAtFirst);
        if (isMovieBar)
            bar.insertWidget(bar.QWidget::actions().front(), new MovieRateSlider(&bar));
    }
    constexpr unsigned patientIdLabel = 5248, accessionNumberLabel = 5112;
    bars.CreateQueryToolBar(6034, command::ViewerQueryPatientId, patientIdLabel);
    bars.CreateQueryToolBar(6024, command::ViewerQueryAccessionNumber, accessionNumberLabel);
}

const platform::CommandMap& ViewerBars::GetCommandMap() const {
    static const platform::CommandMap map(
        CommandTarget::GetCommandMap(),
        {
            {{command::ToggleUserDefinedToolBar, command::ToggleImageProcessingToolBar},
             &ViewerBars::OnToggle,
             &ViewerBars::OnUpdateToggle},
            {command::TogglePictorialIndex, &ViewerBars::OnToggleSideBar, &ViewerBars::OnUpdateToggleSideBar},
            {command::ToggleOrthoTemplates, &ViewerBars::OnToggleSideBar, &ViewerBars::OnUpdateToggleSideBar},
        });
    return map;
}

void ViewerBars::OnToggle(unsigned id) {
    DMFixedToolBar& bar = *bars.GetToolBars().at(GetBitmap(id));
    bar.setVisible(bar.isHidden());
}

void ViewerBars::OnUpdateToggle(platform::CommandState& state) {
    state.enabled = !frame.IsFullScreen();
    state.checked = !bars.GetToolBars().at(GetBitmap(state.id))->isHidden();
}

DMSizableControlBar& ViewerBars::GetSideBar(unsigned command) const {
    return command == command::ToggleOrthoTemplates ? *orthoTemplates : *pictorialIndex;
}

void ViewerBars::OnToggleSideBar(unsigned id) {
    DMSizableControlBar& bar = GetSideBar(id);
    bar.setVisible(bar.isHidden());
    if (id == command::ToggleOrthoTemplates && bar.isVisible()) // one that was hidden at the start is lower than before
        frame.resizeDocks({&bar}, {std::max(bar.height(), bar.sizeHint().height())}, Qt::Vertical);
}

void ViewerBars::OnUpdateToggleSideBar(platform::CommandState& state) {
    state.enabled = !frame.IsFullScreen();
    state.checked = !GetSideBar(state.id).isHidden();
}
