#include "ImageViewer/Views/DMViewportCompositeView.h"

#include "ImageViewer/Views/DMFrameView.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/ViewHints.h"
#include "Platform/FrameWindow.h"
#include "Platform/HandlerGuard.h"
#include "StudyDataModel/DMHangingProtocol.h"

#include <QKeyEvent>
#include <QPainter>
#include <QScopedValueRollback>

// Shows one frame, for the view around it.
class DMViewportCompositeView::Tile : public DMFrameView {
public:
    Tile(const platform::CreateContext& context, DMViewportCompositeView& around)
        : DMFrameView(context, &around), around(around) {}

    void Show(const DMFrame* frame) {
        const bool isShown = frame && GetCurrentFrame() && *GetCurrentFrame() == *frame;
        if (isShown && GetDisplaySet() == around.GetDisplaySet())
            return;
        if (frame && !GetState().GetFrame().IsValid())
            GetState().Restore(around.GetState());
        ShowSingleFrame(around.GetDisplaySet(), frame);
        setVisible(frame);
    }

    bool ShowsStack() const { return GetState().GetFrame().IsValid() && GetState().GetFrame().IsStackModality(); }
    const DMFrameViewBase& GetModelOfLook() const override { return ShowsStack() ? *around.tiles.front() : *this; }

    void Redraw() override {
        DMFrameView::Redraw();
        around.ShareLook(*this);
    }

    DMViewPortPresentationState* FindState(const DMDisplaySet* set, const DMFrame& frame) override {
        auto* const own = DMFrameView::FindState(set, frame);
        return own ? own : around.FindState(set, frame);
    }

    void ReleaseFrame() {
        LeaveFrame();
        GetState().ReleaseFrame();
    }

    using DMFrameView::ReapplyState;
    using DMFrameView::UpdateTexts;

private:
    void OnLeavingFrame() override {
        DMFrameView::OnLeavingFrame();
        around.KeepLook(GetState());
    }

    // What the view around it follows
    void OnDisplaySetsChanged(const DMDisplaySetVectorHint&) override {}
    void OnDisplaySetsMerged() override {}
    void OnImagesPlaced() override {}
    const SeriesStatus& GetSeriesStatus() const override { return around.GetSeriesStatus(); }

    DMViewportCompositeView& around;
};

DMViewportCompositeView::DMViewportCompositeView(const platform::CreateContext& context, QWidget* parent)
    : DMFrameViewBase(context, parent) {
    arrivalTimer.setSingleShot(true);
    arrivalTimer.callOnTimeout(this, platform::Guarded([this] { ShowFrame(); }));
}

DMViewportCompositeView::~DMViewportCompositeView() {
    Leave();
    qDeleteAll(tiles); // which know the view
}

void DMViewportCompositeView::SetViewPort(std::size_t monitor, std::size_t position) {
    DMFrameViewBase::SetViewPort(monitor, position);
    matrix = GetLumedraDocument().GetSelectedHangingProtocol()->GetMonitor(monitor).GetViewPortAt(position).tileMatrix;
    for (int index = 0; index < matrix.GetRows() * matrix.GetColumns(); ++index) {
        tiles.push_back(new Tile({GetDocument(), GetParentFrame()}, *this));
        tiles.back()->GetState().Assign(GetState());
        tiles.back()->hide();
    }
}

// The frames of the tiles

bool DMViewportCompositeView::ShowFrame() {
    arrivalTimer.stop();
    DMNavigatableFrameList& frames = GetFrameList();
    const std::size_t first = frames.GetCurrentFrame() ? frames.GetCurrentIndex() : 0;
    for (std::size_t index = 0; index < tiles.size(); ++index)
        tiles[index]->Show(frames.GetFrame(first + index));
    ActivateTile();
    update();
    return frames.GetCurrentFrame();
}

// Each image that arrives may move all others to the next tile.
void DMViewportCompositeView::FollowList() {
    constexpr int interval = 100; // milliseconds
    if (tiles.front()->isHidden())
        ShowFrame();
    else if (!arrivalTimer.isActive())
        arrivalTimer.start(interval);
}

void DMViewportCompositeView::OnDisplaySetsMerged() {
    DMFrameViewBase::OnDisplaySetsMerged();
    ShowFrame();
}

void DMViewportCompositeView::OnImagesPlaced() {
    DMFrameViewBase::OnImagesPlaced();
    ShowFrame();
    for (Tile* const tile : tiles)
        tile->ReapplyState();
}

void DMViewportCompositeView::OnUpdate(View* sender, int hint, platform::Payload* payload) {
    DMFrameViewBase::OnUpdate(sender, hint, payload);
    if (hint == hint::ElementsRemoved)
        ShowFrame();
}

void DMViewportCompositeView::LeaveFrame() {
    for (Tile* const tile : tiles)
        tile->ReleaseFrame();
}

void DMViewportCompositeView::ResetView() {
    arrivalTimer.stop();
    DMFrameViewBase::ResetView();
    for (Tile* const tile : tiles) {
        tile->ResetView();
        tile->hide();
    }
}

// As far as the last frame is seen, in rows that stay as they are.
std::size_t DMViewportCompositeView::GetLastIndex() {
    const std::size_t count = GetFrameList().GetFrameCount(), columns = static_cast<std::size_t>(matrix.GetColumns());
    return count <= tiles.size() ? 0 : (count - tiles.size() + columns - 1) / columns * columns;
}

void DMViewportCompositeView::ScrollBy(int notches) {
    StepBy(notches * matrix.GetColumns());
}

void DMViewportCompositeView::StepByPages(int count) {
    DMNavigatableFrameList& frames = GetFrameList();
    if (!frames.GetCurrentFrame())
        return;
    const std::size_t current = frames.GetCurrentIndex();
    if (count < 0)
        StepBy(-static_cast<int>(tiles.size()));
    else if (current + tiles.size() < frames.GetFrameCount())
        GoToFrame(current + tiles.size()); // the last page may have empty tiles
    else
        StepBy(1);
}

// How they look

void DMViewportCompositeView::ShareLook(Tile& tile) {
    const auto getLook = [](const DMViewPortPresentationState& state) {
        Look look = state.GetLook();
        look.displayedImageArea = {}; // follows from the others
        return look;
    };
    if (isSharingLook || !tile.ShowsStack() || getLook(tile.GetState()) == getLook(GetState()))
        return;
    const QScopedValueRollback sharing(isSharingLook, true);
    GetState().DMViewPortPresentationState::operator=(tile.GetState());
    GetState().DetachOverlays();
    for (Tile* const other : tiles) {
        if (other == &tile || !other->ShowsStack())
            continue;
        other->GetState().SetLook(tile.GetState().GetLook());
        other->GetState().SetFitToWindow(tile.GetState().IsFitToWindow());
        other->GetState().SetAligned(tile.GetState().IsAligned());
        other->Redraw();
    }
}

void DMViewportCompositeView::KeepLook(const DMPresentationStateManager& state) {
    if (DMFrame* const frame = GetFrameList().FindFrame(state.GetFrame()); frame && !frame->IsStackModality())
        frame->SetPresentationState(state);
}

DMViewPortPresentationState* DMViewportCompositeView::FindState(const DMDisplaySet* set, const DMFrame& frame) {
    for (Tile* const tile : tiles)
        if (set && set == GetDisplaySet() && (tile->ShowsStack() || tile->GetState().GetFrame() == frame))
            return &tile->GetState();
    return DMFrameViewBase::FindState(set, frame);
}

void DMViewportCompositeView::UpdateTexts() {
    for (Tile* const tile : tiles)
        tile->UpdateTexts();
}

// The window

bool DMViewportCompositeView::TakesCommands() const {
    return tiles.empty() || tiles.front()->isHidden();
}

void DMViewportCompositeView::ActivateTile() {
    platform::FrameWindow& frame = *GetParentFrame();
    const View* const active = frame.GetActiveView();
    if (TakesCommands() || (active != this && !(isAncestorOf(active) && active->isHidden())))
        return;
    const bool hadFocus = hasFocus() || (active && active->hasFocus());
    frame.SetActiveView(tiles.front());
    if (hadFocus)
        tiles.front()->setFocus();
}

void DMViewportCompositeView::OnActivateView(bool activate, View* activated, View* deactivated) {
    DMFrameViewBase::OnActivateView(activate, activated, deactivated);
    if (activate)
        ActivateTile();
}

bool DMViewportCompositeView::ReapplyZoom() {
    const QScopedValueRollback resizing(isSharingLook, true); // each tile fits its picture by itself
    const int columns = matrix.GetColumns();
    const QSize size(width() / columns, height() / matrix.GetRows());
    for (int index = 0; Tile* const tile : tiles) {
        tile->setGeometry({{index % columns * size.width(), index / columns * size.height()}, size});
        ++index;
    }
    return true;
}

// These keys are commands for single images in other viewports.
bool DMViewportCompositeView::event(QEvent* event) {
    if (event->type() == QEvent::ShortcutOverride) {
        const auto& key = static_cast<const QKeyEvent&>(*event);
        if (key.modifiers() == Qt::NoModifier && (key.key() == Qt::Key_PageDown || key.key() == Qt::Key_PageUp)) {
            event->accept();
            return true;
        }
    }
    return DMFrameViewBase::event(event);
}

void DMViewportCompositeView::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_PageDown || event->key() == Qt::Key_PageUp)
        StepByPages(event->key() == Qt::Key_PageDown ? 1 : -1);
    else
        DMFrameViewBase::keyPressEvent(event);
}

void DMViewportCompositeView::paintEvent(QPaintEvent* event) {
    if (TakesCommands())
        return DMFrameViewBase::paintEvent(event);
    QPainter(this).fillRect(rect(), Qt::black);
}
