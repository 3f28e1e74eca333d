#include "ImageViewer/Commands/ViewingToolCommands.h"

#include "ImageViewer/Dialogs/DMViewingToolSettingsDialog.h"
#include "ImageViewer/Tools/GlassTool.h"
#include "ImageViewer/Tools/PanTool.h"
#include "ImageViewer/Tools/RegionTool.h"
#include "ImageViewer/Tools/ScrollTool.h"
#include "ImageViewer/Tools/ToolCursor.h"
#include "ImageViewer/Tools/WindowLevelTool.h"
#include "ImageViewer/Tools/ZoomTool.h"
#include "ImageViewer/VideoOutputs/DMVideoOutputHelper.h"
#include "ImageViewer/Views/DMFrameView.h"
#include "Platform/Commands/ImageViewerCommandIds.h"

#include <QPointer>
#include <QToolTip>

namespace {

unsigned chosenTool = command::WindowLevelTool; // of the left button
bool isPixelValueShown = false;

struct {
    QPointer<DMFrameView> view;
    std::optional<POINT> point; // none: the mouse has left it
} pointed;

// The magnifier and the light box need the button, too.
unsigned GetLeftButtonTool() {
    const unsigned aid = GetViewingToolSettings().shownAid;
    return aid == command::Magnifier || aid == command::LightBox ? aid : chosenTool;
}

template <class Action>
void ForEachFrameView(const platform::Document& document, const Action& action) {
    for (platform::View* const each : document.GetViews())
        if (auto* const frameView = dynamic_cast<DMFrameView*>(each))
            action(*frameView);
}

} // namespace

const platform::CommandMap& ViewingToolCommands::GetCommandMap() const {
    using Commands = ViewingToolCommands;
    static const platform::CommandMap map(
        CommandTarget::GetCommandMap(),
        {
            {{command::WindowLevelTool, command::ScrollTool}, &Commands::OnChoose, &Commands::OnUpdateTool},
            {{command::Magnifier, command::LightBox}, &Commands::OnToggleAid, &Commands::OnUpdateTool},
            {command::PixelValue, &Commands::OnTogglePixelValue, &Commands::OnUpdateTool},
            {{command::RectangleStatistics, command::EllipseStatistics}, &Commands::OnChoose, &Commands::OnUpdateTool},
            {command::ViewingToolSettings, &Commands::OnSettings},
        });
    return map;
}

void ViewingToolCommands::OnUpdateTool(platform::CommandState& state) {
    state.checked = state.id == GetLeftButtonTool() || state.id == GetViewingToolSettings().shownAid ||
                    (state.id == command::PixelValue && isPixelValueShown);
}

// The left button

void ViewingToolCommands::OnChoose(unsigned id) {
    chosenTool = id;
    if (GetLeftButtonTool() != id)
        OnToggleAid(GetLeftButtonTool());
    ForEachFrameView(*view.GetDocument(), [](DMFrameView& each) {
        each.Abandon(); // the drawing tool that had the button
        each.UpdateCursor();
    });
}

std::unique_ptr<MouseTool> ViewingToolCommands::TakeMouse(Qt::MouseButton button, POINT, Qt::KeyboardModifiers) {
    if (button != Qt::LeftButton)
        return nullptr;
    const unsigned tool = GetLeftButtonTool();
    switch (tool) {
    case command::Magnifier:
    case command::LightBox:
        return std::make_unique<GlassTool>(view, tool == command::LightBox);
    case command::PanTool:
        return std::make_unique<PanTool>(view);
    case command::ZoomTool:
        return std::make_unique<ZoomTool>(view);
    case command::ScrollTool:
        return std::make_unique<ScrollTool>(view);
    case command::RectangleStatistics:
    case command::EllipseStatistics:
        return std::make_unique<RegionTool>(view, tool == command::EllipseStatistics);
    default:
        return std::make_unique<WindowLevelTool>(view);
    }
}

std::optional<QCursor> ViewingToolCommands::GetCursor() const {
    return GetToolCursor(GetLeftButtonTool(), view.devicePixelRatioF());
}

// At the mouse

void ViewingToolCommands::OnToggleAid(unsigned id) {
    ViewingToolSettings settings = GetViewingToolSettings();
    settings.shownAid = settings.shownAid == id ? 0 : id;
    ChangeSettings(settings);
}

void ViewingToolCommands::OnSettings() {
    DMViewingToolSettingsDialog dialog(GetViewingToolSettings(), &view);
    if (dialog.DoModal() == platform::IDOK)
        ChangeSettings(dialog.GetSettings());
}

void ViewingToolCommands::ChangeSettings(const ViewingToolSettings& settings) const {
    ChangeViewingToolSettings(settings);
    ForEachFrameView(*view.GetDocument(), [](DMFrameView& each) {
        each.UpdateCursor();
        each.update();
    });
}

void ViewingToolCommands::OnTogglePixelValue() {
    isPixelValueShown = !isPixelValueShown;
    ShowPixelValue();
}

void ViewingToolCommands::OnPointer(std::optional<POINT> point) {
    pointed = {&view, point};
    if (GetViewingToolSettings().shownAid == command::ViewingShutter) {
        view.update();
        if (DMFrameViewBase* const paired = FindPairedView(view))
            paired->update();
    }
    if (isPixelValueShown)
        ShowPixelValue();
}

void ViewingToolCommands::ShowPixelValue() const {
    QToolTip::showText(QCursor::pos(), isPixelValueShown ? DescribePixel() : QString(), &view);
}

// Colours have no value.
QString ViewingToolCommands::DescribePixel() const {
    DMPresentationStateManager& state = view.GetState();
    const bool isHere = pointed.view == &view && pointed.point && state.GetFrame().IsValid();
    const auto pixel = isHere ? state.FindPixel(*pointed.point) : std::nullopt;
    if (!pixel)
        return {};
    const QString place = QString("(%1, %2)").arg(pixel->x).arg(pixel->y);
    if (state.GetFrame().IsColor())
        return place;
    const DMPipelineMediator& mediator = state.GetMediator();
    return place + " = " + QString::number(mediator.GetPixelValue(*pixel), 'f', mediator.CountDecimals());
}

void ViewingToolCommands::Paint(QPainter& painter) const {
    if (!pointed.point || !pointed.view || GetViewingToolSettings().shownAid != command::ViewingShutter)
        return;
    if (pointed.view == &view)
        return PaintShutter(painter, *pointed.point);
    if (FindPairedView(*pointed.view) == &view)
        PaintShutter(painter, FindSamePlace(*pointed.view, *pointed.point, view));
}

void ViewingToolCommands::PaintShutter(QPainter& painter, POINT point) const {
    const RECT viewport = view.GetPixelManager().GetViewportRect();
    const int size = GetViewingToolSettings().shutterSize;
    const LONG left = point.x + viewport.left - size / 2, top = point.y + viewport.top - size / 2;
    FillAroundImage(painter, ClipRect(viewport, {left, top, left + size, top + size}), viewport);
}
