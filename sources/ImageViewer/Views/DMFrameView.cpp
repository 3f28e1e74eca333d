#include "ImageViewer/Views/DMFrameView.h"

#include "ImageViewer/Commands/NavigationCommands.h"
#include "ImageViewer/Tools/PanTool.h"
#include "ImageViewer/Tools/WindowLevelTool.h"

#include <QMouseEvent>

DMFrameView::DMFrameView(const platform::CreateContext& context, QWidget* parent) : DMFrameViewBase(context, parent) {
    commandGroups.push_back(std::make_unique<NavigationCommands>(*this));
}

DMFrameView::~DMFrameView() = default;

bool DMFrameView::OnCmdMsg(unsigned id, int code, const std::any& extra) {
    return std::ranges::any_of(commandGroups, [&](const auto& group) { return group->OnCmdMsg(id, code, extra); }) ||
           DMFrameViewBase::OnCmdMsg(id, code, extra);
}

void DMFrameView::mousePressEvent(QMouseEvent* event) {
    if (tool || !GetCurrentFrame())
        return;
    if (event->button() == Qt::MiddleButton)
        tool = std::make_unique<PanTool>(*this);
    else
        tool = std::make_unique<WindowLevelTool>(*this);
    tool->Press(ToViewport(event->position()), event->modifiers());
}

void DMFrameView::mouseMoveEvent(QMouseEvent* event) {
    if (tool)
        tool->Drag(ToViewport(event->position()));
}

void DMFrameView::mouseReleaseEvent(QMouseEvent* event) {
    if (const auto used = std::exchange(tool, nullptr))
        used->Release(ToViewport(event->position()));
}

void DMFrameView::wheelEvent(QWheelEvent* event) {
    OnCmdMsg(event->angleDelta().y() < 0 ? command::NextImage : command::PreviousImage, 0, {});
}

void DMFrameView::PaintOnPicture(QPainter& painter) const {
    if (tool)
        tool->Paint(painter);
}
