#include "ImageViewer/Commands/NavigatorBar.h"

#include "ImageViewer/Views/DMFrameView.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Drawing/Drawing.h"

#include <cmath>

namespace {

constexpr COLORREF ground = RGB(60, 66, 72), mark = RGB(250, 180, 60);

class NavigatorTool : public MouseTool {
public:
    explicit NavigatorTool(DMFrameView& view) : view(view) {}

    void Press(POINT point, Qt::KeyboardModifiers) override { Drag(point); }

    void Drag(POINT point) override {
        FrameNavigator& navigator = view.GetNavigator();
        const int count = static_cast<int>(navigator.GetFrameList().GetFrameCount());
        const int height = std::max(view.GetPixelManager().GetViewportSize().cy, 1);
        navigator.ActivateFrame(static_cast<std::size_t>(std::clamp(point.y * count / height, 0, count - 1)));
    }

    void Release(POINT) override {}

private:
    DMFrameView& view;
};

} // namespace

const platform::CommandMap& NavigatorBar::GetCommandMap() const {
    static const platform::CommandMap map(
        CommandTarget::GetCommandMap(),
        {
            {command::ShowNavigator, &NavigatorBar::OnShow, &NavigatorBar::OnUpdateShow},
        });
    return map;
}

void NavigatorBar::OnShow() {
    view.GetState().ShowNavigator(!view.GetState().IsNavigatorShown());
    view.Redraw(); // texts make room for it
}

void NavigatorBar::OnUpdateShow(platform::CommandState& state) {
    state.enabled = view.GetNavigator().GetFrameList().HasFrames();
    state.checked = view.GetState().IsNavigatorShown();
}

bool NavigatorBar::IsShown() const {
    return view.GetState().IsNavigatorShown() && view.GetNavigator().GetFrameList().GetFrameCount() > 1;
}

int NavigatorBar::GetWidth() const {
    return static_cast<int>(std::lround(DMViewPortPresentationState::navigatorWidth * view.devicePixelRatioF()));
}

void NavigatorBar::Paint(QPainter& painter) const {
    if (!IsShown())
        return;
    const RECT viewport = view.GetPixelManager().GetViewportRect();
    const DMNavigatableFrameList& frames = view.GetNavigator().GetFrameList();
    const int count = static_cast<int>(frames.GetFrameCount()), index = static_cast<int>(frames.GetCurrentIndex());
    const int top = viewport.top + index * viewport.Height() / count;
    const int height = std::max(viewport.Height() / count, GetWidth());
    RECT bar{viewport.right - GetWidth(), viewport.top, viewport.right, viewport.bottom};
    platform::FillRect(painter, bar, ground);
    bar.top = std::min(top, viewport.bottom - height);
    bar.bottom = bar.top + height;
    platform::FillRect(painter, bar, mark);
}

bool NavigatorBar::Contains(POINT point) const {
    return IsShown() && point.x >= view.GetPixelManager().GetViewportSize().cx - GetWidth();
}

std::unique_ptr<MouseTool> NavigatorBar::TakeMouse(Qt::MouseButton button, POINT point, Qt::KeyboardModifiers) {
    return Contains(point) && button == Qt::LeftButton ? std::make_unique<NavigatorTool>(view) : nullptr;
}

bool NavigatorBar::Hover(POINT point) {
    return isPointedAt = Contains(point);
}

std::optional<QCursor> NavigatorBar::GetCursor() const {
    return isPointedAt ? std::optional<QCursor>(Qt::SizeVerCursor) : std::nullopt;
}
