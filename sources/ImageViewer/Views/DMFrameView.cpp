#include "ImageViewer/Views/DMFrameView.h"

#include "ImageViewer/Commands/AnnotationCommands.h"
#include "ImageViewer/Commands/GeometryCommands.h"
#include "ImageViewer/Commands/ImageCorrections.h"
#include "ImageViewer/Commands/LinkageCommands.h"
#include "ImageViewer/Commands/MovieCommands.h"
#include "ImageViewer/Commands/NavigationCommands.h"
#include "ImageViewer/Commands/NavigatorBar.h"
#include "ImageViewer/Commands/OrthoCommands.h"
#include "ImageViewer/Commands/OverlayCommands.h"
#include "ImageViewer/Commands/PrintCommands.h"
#include "ImageViewer/Commands/ReportCommands.h"
#include "ImageViewer/Commands/SelectionCommands.h"
#include "ImageViewer/Commands/ViewingToolCommands.h"
#include "ImageViewer/Commands/WindowCommands.h"
#include "ImageViewer/Tools/PanTool.h"
#include "ImageViewer/Tools/WindowLevelTool.h"
#include "Platform/Commands/CommandActions.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Windows/FrameWindow.h"

#include <QMouseEvent>
#include <QStatusBar>
#include <QToolTip>

#include <cmath>

DMFrameView::DMFrameView(const platform::CreateContext& context, QWidget* parent) : DMFrameViewBase(context, parent) {
    commandGroups.push_back(std::make_unique<MovieCommands>(*this));
    commandGroups.push_back(std::make_unique<NavigatorBar>(*this));
    commandGroups.push_back(std::make_unique<NavigationCommands>(*this));
    commandGroups.push_back(std::make_unique<LinkageCommands>(*this));
    commandGroups.push_back(std::make_unique<GeometryCommands>(*this));
    commandGroups.push_back(std::make_unique<WindowCommands>(*this));
    commandGroups.push_back(std::make_unique<OverlayCommands>(*this));
    auto annotations = std::make_unique<AnnotationCommands>(*this);
    auto orthoCommands = std::make_unique<OrthoCommands>(*this, *annotations);
    ortho = orthoCommands.get();
    commandGroups.push_back(std::move(annotations));
    commandGroups.push_back(std::move(orthoCommands));
    commandGroups.push_back(std::make_unique<SelectionCommands>(*this));
    commandGroups.push_back(std::make_unique<PrintCommands>(*this));
    commandGroups.push_back(std::make_unique<ReportCommands>(*this));
    commandGroups.push_back(std::make_unique<ImageCorrections>(*this));
    commandGroups.push_back(std::make_unique<ViewingToolCommands>(*this));
    UpdateCursor();
}

DMFrameView::~DMFrameView() {
    Leave();
}

bool DMFrameView::OnCmdMsg(unsigned id, int code, const std::any& extra) {
    return std::ranges::any_of(commandGroups, [&](const auto& group) { return group->OnCmdMsg(id, code, extra); }) ||
           DMFrameViewBase::OnCmdMsg(id, code, extra);
}

void DMFrameView::OnUpdate(View* sender, int hint, platform::Payload* payload) {
    for (const auto& group : commandGroups)
        group->OnUpdate(hint, payload);
    DMFrameViewBase::OnUpdate(sender, hint, payload);
}

void DMFrameView::SaveChanges() {
    for (const auto& group : commandGroups)
        group->SaveChanges();
}

void DMFrameView::OnLeavingFrame() {
    for (const auto& group : commandGroups)
        group->OnLeavingFrame();
    if (tool)
        tool->OnLeavingFrame();
    const platform::FrameWindow* const frame = GetParentFrame();
    if (!messageOnFrame.isEmpty() && frame && frame->statusBar()->currentMessage() == messageOnFrame)
        ShowMessage({});
    messageOnFrame.clear();
}

void DMFrameView::OnFrameChanged() {
    for (const auto& group : commandGroups)
        group->OnFrameChanged();
}

void DMFrameView::PaintOnPicture(QPainter& painter) const {
    for (const auto& group : commandGroups)
        group->Paint(painter);
    if (tool)
        tool->Paint(painter);
}

ViewportCommands* DMFrameView::FindGroupUnderWay() const {
    const auto found = std::ranges::find_if(commandGroups, &ViewportCommands::IsUnderWay);
    return found == commandGroups.end() ? nullptr : found->get();
}

bool DMFrameView::event(QEvent* event) {
    if (event->type() == QEvent::ShortcutOverride && static_cast<const QKeyEvent*>(event)->key() == Qt::Key_Escape &&
        FindGroupUnderWay()) {
        event->accept(); // else it would leave the full screen
        return true;
    }
    return DMFrameViewBase::event(event);
}

void DMFrameView::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Escape && FindGroupUnderWay())
        Abandon();
    else
        DMFrameViewBase::keyPressEvent(event);
}

void DMFrameView::Abandon() {
    if (ViewportCommands* const group = FindGroupUnderWay())
        group->Abandon();
}

void DMFrameView::ShowMessage(const QString& text) {
    platform::FrameWindow* const frame = GetParentFrame();
    if (!frame)
        return; // it is being closed
    QStatusBar& bar = *frame->statusBar();
    bar.showMessage(text);
    if (!bar.isVisible())
        QToolTip::showText(QCursor::pos(), text, this);
}

void DMFrameView::ShowMessageOnFrame(const QString& text) {
    ShowMessage(text);
    messageOnFrame = text;
}

// Orthopaedics

DMTotalHipMeasurementAnnotation* DMFrameView::GetTotalHipMeasurement() const {
    return ortho->GetTotalHipMeasurement();
}

DMCupWearMeasurementAnnotation* DMFrameView::GetCupWearMeasurement() const {
    return ortho->GetCupWearMeasurement();
}

bool DMFrameView::IsMeasured(unsigned command) const {
    return ortho->IsMeasured(command);
}

const DMOrthoTemplateAnnotation* DMFrameView::GetSelectedTemplate() const {
    return ortho->GetSelectedTemplate();
}

DMOrthoProsthesisAnnotation* DMFrameView::GetSelectedProsthesis() const {
    return ortho->GetSelectedProsthesis();
}

void DMFrameView::PlaceProsthesisTemplate(const DMOrthoTemplateData& data, int component) {
    ortho->PlaceProsthesisTemplate(data, component);
}

void DMFrameView::ReleaseSelectedAnnotation() {
    ortho->ReleaseSelectedAnnotation();
}

// The mouse

void DMFrameView::UpdateCursor() {
    for (const auto& group : commandGroups)
        if (const auto wanted = group->GetCursor()) {
            if (cursor() != *wanted)
                setCursor(*wanted);
            return;
        }
}

std::unique_ptr<MouseTool> DMFrameView::ChooseTool(Qt::MouseButton button, POINT point,
                                                   Qt::KeyboardModifiers modifiers) {
    // The scout lines of a long series leave no free place on a localizer, which can be measured all the same.
    if (ViewportCommands* const group = FindGroupUnderWay())
        if (auto chosen = group->TakeMouse(button, point, modifiers))
            return chosen;
    for (const auto& group : commandGroups)
        if (auto chosen = group->TakeMouse(button, point, modifiers))
            return chosen;
    if (button == Qt::MiddleButton)
        return std::make_unique<PanTool>(*this);
    return std::make_unique<WindowLevelTool>(*this);
}

void DMFrameView::mousePressEvent(QMouseEvent* event) {
    if (tool || GetFrameList().IsEmpty())
        return;
    for (const auto& group : commandGroups)
        group->OnPress();
    const POINT point = ToViewport(event->position());
    tool = ChooseTool(event->button(), point, event->modifiers());
    pressed = dragged = point;
    placeAtPress = pos();
    window()->installEventFilter(this);
    const auto used = tool;
    used->Press(point, event->modifiers());
}

// A message or dialog has come up: the button goes up there, of which this view hears nothing.
bool DMFrameView::eventFilter(QObject* window, QEvent* event) {
    if (event->type() == QEvent::WindowBlocked)
        if (const auto used = std::exchange(tool, nullptr))
            used->Release(dragged);
    return DMFrameViewBase::eventFilter(window, event);
}

// A tile may move away under the mouse when the tool steps through the frames.
POINT DMFrameView::FindPlaceOfTool(const QMouseEvent& event) const {
    return ToViewport(event.position() + (tool ? pos() - placeAtPress : QPoint()));
}

void DMFrameView::mouseMoveEvent(QMouseEvent* event) {
    const POINT point = FindPlaceOfTool(*event);
    for (const auto& group : commandGroups)
        group->OnPointer(point);
    if (const auto used = tool) {
        dragged = point;
        return used->Drag(point);
    }
    for (const auto& group : commandGroups)
        if (group->Hover(point))
            break;
    UpdateCursor();
}

void DMFrameView::mouseReleaseEvent(QMouseEvent* event) {
    const POINT point = FindPlaceOfTool(*event);
    const auto used = std::exchange(tool, nullptr);
    if (!used)
        return;
    constexpr int clickTolerance = 4;
    const bool isClick =
        std::abs(point.x - pressed.x) < clickTolerance && std::abs(point.y - pressed.y) < clickTolerance;
    used->Release(point); // it may open a dialog, meanwhile the view may go
    if (isClick && event->button() == Qt::LeftButton && !used->TakesClicks())
        for (const auto& group : commandGroups)
            group->OnClick(event->modifiers());
}

void DMFrameView::mouseDoubleClickEvent(QMouseEvent* event) {
    if (event->button() == Qt::LeftButton && !FindGroupUnderWay())
        GetParentFrame()->GetActions().Execute(command::EnlargeViewport);
    else
        mousePressEvent(event);
}

void DMFrameView::leaveEvent(QEvent*) {
    for (const auto& group : commandGroups)
        group->OnPointer(std::nullopt);
}

void DMFrameView::wheelEvent(QWheelEvent* event) {
    if (!event->modifiers().testFlag(Qt::ControlModifier))
        return DMFrameViewBase::wheelEvent(event);
    constexpr float unitsOfNotch = QWheelEvent::DefaultDeltasPerStep;
    const float notches = static_cast<float>(event->angleDelta().y()) / unitsOfNotch;
    ZoomAbout(std::pow(zoomStep, notches), ToViewport(event->position()));
}
