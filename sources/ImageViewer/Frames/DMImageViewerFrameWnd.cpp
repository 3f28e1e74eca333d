#include "ImageViewer/Frames/DMImageViewerFrameWnd.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "ImageViewer/Frames/DictationCommands.h"
#include "ImageViewer/Frames/ViewerBars.h"
#include "ImageViewer/Frames/ViewerConfiguration.h"
#include "ImageViewer/Frames/ViewerPrograms.h"
#include "ImageViewer/Thumbnails/DMPictorialIndexView.h"
#include "ImageViewer/Views/DMCrossSectionalFrameView.h"
#include "ImageViewer/Views/DMEmptyView.h"
#include "ImageViewer/Views/DMScoutFrameView.h"
#include "ImageViewer/Views/DMViewportCompositeView.h"
#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraGUI/Controls/DMFixedToolBar.h"
#include "LumedraGUI/Controls/DMQueryToolbar.h"
#include "LumedraGUI/Controls/DMThinFrameSplitterWnd.h"
#include "LumedraGUI/Frames/FrameMenus.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "LumedraInfrastructure/Undo/CCommandHistory.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"
#include "StudyDataModel/Looks/DMWindowLevelManager.h"

#include <QLabel>
#include <QMenuBar>
#include <QStatusBar>
#include <QTimer>
#include <QToolTip>

using namespace std::chrono_literals;

DMImageViewerFrameWnd::DMImageViewerFrameWnd()
    : noteOnMark(new QLabel(statusBar())),
      selectedFrames(new QLabel(statusBar())),
      noteOnMarkEnd(new QTimer(noteOnMark)) {
    noteOnMark->setMinimumWidth(1); // it must not widen the window
    statusBar()->addPermanentWidget(noteOnMark);
    noteOnMarkEnd->setSingleShot(true);
    noteOnMarkEnd->setInterval(1min);
    connect(noteOnMarkEnd, &QTimer::timeout, noteOnMark, &QLabel::clear);
    statusBar()->addPermanentWidget(selectedFrames);
}

const platform::CommandMap& DMImageViewerFrameWnd::GetCommandMap() const {
    using Frame = DMImageViewerFrameWnd;
    static const platform::CommandMap map(
        DMLumedraFrameWnd::GetCommandMap(),
        {
            {command::EnlargeViewport, &Frame::OnEnlargeViewport, &Frame::OnUpdateEnlargeViewport},
        });
    return map;
}

void DMImageViewerFrameWnd::CreateToolBars() {
    AddCommandGroup(std::make_unique<ViewerBars>(*this, GetBars()));
    AddCommandGroup(std::make_unique<ViewerConfiguration>(*this));
    AddCommandGroup(std::make_unique<DictationCommands>(*this));
    AddCommandGroup(std::make_unique<ViewerPrograms>(*this));
    for (auto* const menu : menuBar()->findChildren<QMenu*>())
        if (menu->title() == "Window Level Presets")
            connect(menu, &QMenu::aboutToShow, this, platform::Guarded([=, this] { FillPresetsMenu(*menu); }));
}

void DMImageViewerFrameWnd::FillPresetsMenu(QMenu& menu) {
    constexpr unsigned noPresetsText = 6209;
    std::vector<std::string> names;
    for (const auto& preset : GetLumedraDocument().GetWindowLevelManager().GetManagedObjects())
        names.push_back(preset->GetName());
    GetMenus().FillMenu(menu, command::FirstWindowLevelPreset, names, noPresetsText);
}

// Views

const DMHangingProtocolMonitor* DMImageViewerFrameWnd::FindProtocolMonitor() const {
    const DMHangingProtocol& protocol = GetLumedraDocument().GetDisplaySets().GetHangingProtocol();
    const auto index = static_cast<std::size_t>(GetVirtualMonitor());
    if (index >= protocol.GetNumberOfMonitors() || !protocol.GetMonitor(index).mbEnabled)
        return nullptr;
    return &protocol.GetMonitor(index);
}

platform::ViewClass DMImageViewerFrameWnd::GetViewClass(const DMHangingProtocolMonitor& monitor, std::size_t position) {
    const DMHangingProtocolMonitorViewPort& viewPort = monitor.GetViewPortAt(position);
    const DMCriterium* const plane = viewPort.mDisplayCriteria.GetCriterium(tag::ImagePlane);
    if (viewPort.IsTiled())
        return platform::ViewClass::Of<DMViewportCompositeView>();
    if (!plane || plane->GetValueCount() == 0)
        return platform::ViewClass::Of<DMFrameView>();
    if (viewPort.IsForLocalizer())
        return platform::ViewClass::Of<DMScoutFrameView>();
    return platform::ViewClass::Of<DMCrossSectionalFrameView>();
}

void DMImageViewerFrameWnd::CreateViewTree(const platform::CreateContext& context) {
    const DMHangingProtocolMonitor* const monitor = FindProtocolMonitor();
    if (!monitor)
        return ShowSingleView(*new DMEmptyView(context, this));

    const auto createView = [&](std::size_t position, QWidget* parent) -> platform::View& {
        try {
            auto* const view = GetViewClass(*monitor, position).Create(context, parent);
            static_cast<DMFrameViewBase*>(view)->SetViewPort(static_cast<std::size_t>(GetVirtualMonitor()), position);
            return *view;
        } catch (const DMException& exception) {
            LogException(LogLevel::Error, exception);
            return *new DMEmptyView(context, parent); // the others are still of use
        }
    };
    if (monitor->GetNumberOfViewPorts() == 1)
        return ShowSingleView(createView(0, this));

    constexpr int barWidth = 2;
    DMThinFrameSplitterWnd& splitter = NewSplitterWnd(monitor->mRows, monitor->mColumns, false, barWidth);
    for (std::size_t position = 0; position < monitor->GetNumberOfViewPorts(); ++position) {
        const int index = static_cast<int>(position);
        splitter.PlaceWindowInPane(index / monitor->mColumns, index % monitor->mColumns,
                                   &createView(position, &splitter));
    }
    PlaceCentralWidget(splitter);
    const int first = static_cast<int>(monitor->FindFirstToRead());
    BeginWith(dynamic_cast<platform::View&>(*splitter.GetPane(first / monitor->mColumns, first % monitor->mColumns)));
}

void DMImageViewerFrameWnd::ShowSingleView(platform::View& view) {
    PlaceCentralWidget(view);
    BeginWith(view);
}

// The keys are for the images, not for the first edit box in a tool bar.
void DMImageViewerFrameWnd::BeginWith(platform::View& view) {
    SetActiveView(&view);
    view.show(); // else the focus stays where it is
    view.setFocus();
}

// What can be undone names the views.
void DMImageViewerFrameWnd::DestroyViewTree() {
    CCommandHistory::Instance().Clear();
    enlargedView = nullptr; // it lives on for a while, and must not take the room of the next ones
    DiscardCentralWidget();
}

void DMImageViewerFrameWnd::ShowEmptyView() {
    DestroyViewTree();
    ShowSingleView(*new DMEmptyView({&GetLumedraDocument(), this}, this));
    if (!noteOnMarkEnd->isActive())
        noteOnMarkEnd->start();
}

// One viewport may have all the room.

void DMImageViewerFrameWnd::LayoutSplitterPanes(DMThinFrameSplitterWnd& splitter) {
    if (!enlargedView)
        return DMLumedraFrameWnd::LayoutSplitterPanes(splitter);
    for (int row = 0; row < splitter.GetRowCount(); ++row)
        for (int column = 0; column < splitter.GetColumnCount(); ++column)
            if (const QWidget* const pane = splitter.GetPane(row, column);
                pane == enlargedView || pane->isAncestorOf(enlargedView)) {
                for (int other = 0; other < splitter.GetRowCount(); ++other)
                    splitter.SetRowHeight(other, other == row ? splitter.height() : 0);
                for (int other = 0; other < splitter.GetColumnCount(); ++other)
                    splitter.SetColumnWidth(other, other == column ? splitter.width() : 0);
            }
}

// False when there is nothing to show.
bool DMImageViewerFrameWnd::RefreshPictorialIndex() {
    auto* const index = findChild<DMPictorialIndexView*>();
    return index && index->Refresh();
}

void DMImageViewerFrameWnd::OnEnlargeViewport() {
    enlargedView = enlargedView ? nullptr : GetActiveView();
    RecalcLayout();
}

void DMImageViewerFrameWnd::OnUpdateEnlargeViewport(platform::CommandState& state) {
    state.checked = !enlargedView.isNull();
    state.enabled = dynamic_cast<DMThinFrameSplitterWnd*>(centralWidget()) != nullptr;
}

void DMImageViewerFrameWnd::ShowNoteOnMark(const std::string& text) {
    noteOnMark->setText(QString::fromStdString(text));
    if (isVisible() && !statusBar()->isVisible())
        QToolTip::showText(QCursor::pos(), noteOnMark->text(), this);
    noteOnMarkEnd->stop();
}

void DMImageViewerFrameWnd::SetSelectedFrameCount(int count) {
    const QString text = count == 0 ? "" : QString("%1 %2 Selected").arg(count).arg(count == 1 ? "Frame" : "Frames");
    if (selectedFrames->text() != text)
        selectedFrames->setText(text);
}
