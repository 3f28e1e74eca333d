#include "ImageViewer/Views/DMViewportCompositeView.h"

#include "ImageViewer/Views/DMFrameView.h"
#include "ImageViewer/Views/ViewportTexts.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/ViewHints.h"
#include "PixelPipeline/Painters/OutlinedText.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Drawing/Fonts.h"
#include "Platform/Windows/FrameWindow.h"
#include "StudyDataModel/Annotations/DMFixedTextAnnotation.h"
#include "StudyDataModel/Hanging/DMHangingProtocol.h"

#include <QApplication>
#include <QKeyEvent>
#include <QPainter>
#include <QScopedValueRollback>

#include <cmath>

using namespace std::chrono_literals;

// Shows one frame, for the view around it.
class DMViewportCompositeView::Tile : public DMFrameView {
public:
    Tile(const platform::CreateContext& context, DMViewportCompositeView& around)
        : DMFrameView(context, &around), around(around) {}

    void Show(const DMFrame* frame) {
        if (frame && GetFrameList().ContainsFrame(*frame) && GetDisplaySet() == around.GetDisplaySet())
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
        around.update(around.GetCaptionPlace()); // which tells its window
    }

    void StayHere() override {
        DMFrameView::StayHere();
        around.KeepTiles();
    }

    DMViewPortPresentationState* FindState(const DMDisplaySet* set, const DMFrame& frame) override {
        auto* const own = DMFrameView::FindState(set, frame);
        return own ? own : around.FindState(set, frame);
    }

    void ReleaseFrame() {
        LeaveFrame();
        GetState().ReleaseFrame();
    }

    bool ReapplyZoom() override {
        const bool isShown = DMFrameView::ReapplyZoom();
        UpdateTexts();
        return isShown;
    }

    // A small picture has room for its number only.
    void UpdateTexts() override {
        if (HasRoomForTexts())
            DMFrameView::UpdateTexts();
        else
            GetState().DeleteOverlay(OverlayType::Dicom);
    }

    using DMFrameView::BeginAs;
    using DMFrameView::IsHeld;
    using DMFrameView::ReapplyState;

private:
    bool HasRoomForTexts() const {
        constexpr int side = 300;
        return std::min(width(), height()) >= side;
    }

    void PaintOnPicture(QPainter& painter) const override {
        DMFrameView::PaintOnPicture(painter);
        if (HasRoomForTexts() || !GetState().IsOverlayShown(OverlayType::Dicom))
            return;
        QFont number = font();
        number.setPixelSize(qRound(fontInfo().pixelSize() * devicePixelRatioF()));
        const std::string text = std::to_string(around.GetFrameList().IndexOf(GetState().GetFrame()) + 1);
        const RECT viewport = GetPixelManager().GetViewportRect();
        const SIZE size = platform::MeasureText(number, text);
        DrawOutlinedText(painter, text, {number, RGB(0xc0, 0xc0, 0xc0), RGB(0, 0, 0)},
                         {viewport.left, viewport.bottom - size.cy, viewport.left + size.cx, viewport.bottom});
    }

    void OnLeavingFrame() override {
        DMFrameView::OnLeavingFrame();
        around.KeepLook(GetState());
    }

    void OnActivateView(bool activate, View* activated, View* deactivated) override {
        DMFrameView::OnActivateView(activate, activated, deactivated);
        around.update(around.GetCaptionPlace()); // which tells about this one
    }

    // What the view around it follows
    void OnDisplaySetsChanged(DMDisplaySetVectorHint&) override {}
    void OnDisplaySetsMerged() override {}
    void OnImagesPlaced() override {}
    const SeriesStatus& GetSeriesStatus() const override { return around.GetSeriesStatus(); }

    DMViewportCompositeView& around;
};

DMViewportCompositeView::DMViewportCompositeView(const platform::CreateContext& context, QWidget* parent)
    : DMFrameViewBase(context, parent) {
    arrivalTimer.setSingleShot(true);
    arrivalTimer.setInterval(100ms);
    arrivalTimer.callOnTimeout(this, platform::Guarded([this] { ShowArrivedFrames(); }));
}

DMViewportCompositeView::~DMViewportCompositeView() {
    Leave();
    qDeleteAll(tiles); // which know the view
}

void DMViewportCompositeView::SetViewPort(std::size_t monitor, std::size_t position) {
    DMFrameViewBase::SetViewPort(monitor, position);
    matrix = GetViewPort().tileMatrix;
    for (int index = 0; index < matrix.GetRows() * matrix.GetColumns(); ++index) {
        tiles.push_back(new Tile({GetDocument(), GetParentFrame()}, *this));
        tiles.back()->BeginAs(*this);
        tiles.back()->hide();
    }
}

// The frames of the tiles

bool DMViewportCompositeView::ShowFrame() {
    arrivalTimer.stop();
    MoveTilesWithFrames();
    DMNavigatableFrameList& frames = GetFrameList();
    const std::size_t first = frames.GetCurrentFrame() ? frames.GetCurrentIndex() : 0;
    for (std::size_t index = 0; index < tiles.size(); ++index)
        tiles[index]->Show(frames.GetFrame(first + index));
    ActivateTile();
    update();
    return frames.GetCurrentFrame();
}

// A frame that stays in view keeps its tile, which moves with it: drawing hundreds of pictures anew takes too long for
// the wheel. The user goes on at the place where he was.
void DMViewportCompositeView::MoveTilesWithFrames() {
    if (!GetFrameList().GetCurrentFrame())
        return;
    const auto active = std::ranges::find(tiles, GetParentFrame()->GetActiveView());
    const auto place = active - tiles.begin();
    const int before = GetFrameList().IndexOf(tiles.front()->GetState().GetFrame()),
              steps = before - static_cast<int>(GetFrameList().GetCurrentIndex());
    const int count = static_cast<int>(tiles.size());
    if (before < 0 || steps == 0 || std::abs(steps) >= count)
        return;
    std::ranges::rotate(tiles, tiles.begin() + (steps < 0 ? -steps : count - steps));
    PlaceTiles();
    if (active != tiles.end())
        Activate(*tiles[static_cast<std::size_t>(place)]);
}

// Each image that arrives may move all others to the next tile.
void DMViewportCompositeView::FollowList() {
    if (tiles.front()->isHidden())
        ShowFrame();
    else if (!arrivalTimer.isActive())
        arrivalTimer.start();
}

// Never under the hands of the user, nor behind a dialog, which is about what he sees.
void DMViewportCompositeView::ShowArrivedFrames() {
    if (AreTilesHeld() || QApplication::activeModalWidget())
        arrivalTimer.start();
    else
        ShowFrame();
}

bool DMViewportCompositeView::AreTilesHeld() const {
    return std::ranges::any_of(tiles, &Tile::IsHeld);
}

// The user works on what they show. A stack has to begin with its first slice all the same.
void DMViewportCompositeView::KeepTiles() {
    const DMFrame* const first = tiles.front()->GetFrameList().GetCurrentFrame();
    if (!first || first->IsStackModality())
        return KeepSeries();
    GetFrameList().SetCurrentFrame(*first);
    StayHere();
}

void DMViewportCompositeView::OnDisplaySetsMerged() {
    DMFrameViewBase::OnDisplaySetsMerged();
    for (Tile* const tile : tiles)
        if (const DMFrame* const shown = tile->GetFrameList().GetCurrentFrame())
            tile->Show(GetFrameList().FindFrame(*shown));
}

void DMViewportCompositeView::OnImagesPlaced() {
    DMFrameViewBase::OnImagesPlaced();
    ShowArrivedFrames();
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
    const int page = static_cast<int>(tiles.size());
    const std::size_t next = frames.GetCurrentIndex() + tiles.size();
    if (count < 0)
        return StepBy(-page);
    if (next >= frames.GetFrameCount())
        return StepBy(1);
    LeadLinkedViews(next, page);
    GoToFrame(next); // the last page may have empty tiles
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
    update();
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
    update();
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
    Activate(*tiles.front());
}

void DMViewportCompositeView::Activate(Tile& tile) {
    const View* const former = GetParentFrame()->GetActiveView();
    const bool hadFocus = former && former->hasFocus();
    GetParentFrame()->SetActiveView(&tile);
    if (hadFocus)
        tile.setFocus();
}

void DMViewportCompositeView::OnActivateView(bool activate, View* activated, View* deactivated) {
    DMFrameViewBase::OnActivateView(activate, activated, deactivated);
    if (activate)
        ActivateTile();
}

bool DMViewportCompositeView::ReapplyZoom() {
    const QScopedValueRollback resizing(isSharingLook, true); // each tile fits its picture by itself
    PlaceTiles();
    return true;
}

void DMViewportCompositeView::PlaceTiles() {
    const int columns = matrix.GetColumns();
    const QSize size(width() / columns, GetCaptionPlace().top() / matrix.GetRows());
    for (int index = 0; Tile* const tile : tiles) {
        tile->setGeometry({{index % columns * size.width(), index / columns * size.height()}, size});
        ++index;
    }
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
    QPainter painter(this);
    painter.fillRect(rect(), Qt::black);
    const QRect place = GetCaptionPlace();
    if (!event->rect().intersects(place))
        return;
    painter.setPen(Qt::lightGray);
    painter.drawText(place, Qt::AlignCenter, fontMetrics().elidedText(GetCaption(), Qt::ElideRight, width()));
}

QRect DMViewportCompositeView::GetCaptionPlace() const {
    const int lineHeight = fontMetrics().height();
    return {0, height() - lineHeight, width(), lineHeight};
}

DMViewportCompositeView::Tile& DMViewportCompositeView::GetActiveTile() const {
    const auto active = std::ranges::find(tiles, GetParentFrame()->GetActiveView());
    return active == tiles.end() ? *tiles.front() : **active;
}

// Below the tiles it can be read however small they are. Radiographs may be of different sides, so the number of the
// image stands with it. The most important comes first, in the order of the tiles: sides are told by it.
QString DMViewportCompositeView::GetCaption() const {
    constexpr std::uint32_t identity[] = {tag::PatientName, tag::PatientID, tag::StudyDate};
    Tile& tile = GetActiveTile();
    const DMPresentationStateManager& state = tile.GetState();
    if (!state.GetFrame().IsValid())
        return {};
    QStringList warnings, names, others;
    const ViewportTexts overlay(tile, GetSeriesStatus());
    const auto read = [](const DMAnnotation& annotation) {
        const std::string text = dynamic_cast<const DMFixedTextAnnotation&>(annotation).GetText();
        return QString::fromStdString(text).simplified();
    };
    for (Tile* const each : tiles)
        if (each == &tile || (each->isVisible() && !each->ShowsStack()))
            for (const ViewportTexts texts(*each, GetSeriesStatus()); const auto* const warning : texts.GetWarnings())
                warnings += read(*warning);
    if (const std::string text = DescribeImagesWithoutPlace(*this, GetSeriesStatus()); !text.empty())
        warnings += QString::fromStdString(text);
    for (const auto& annotation : overlay.GetAnnotationList()) {
        const auto& text = dynamic_cast<const DMFixedTextAnnotation&>(*annotation);
        const QString shown = read(text);
        if (std::ranges::find(overlay.GetWarnings(), &text) != overlay.GetWarnings().end())
            continue;
        if (std::ranges::find(identity, text.GetTag()) != std::end(identity))
            names += shown;
        else if (text.GetTag() == 0)
            others.prepend(shown); // the side of the body comes last in the texts
    }
    if (const DMWindowLevel& window = state.GetWindowLevel(); !state.GetFrame().IsColor())
        others += QString("WW: %1  WC: %2").arg(std::lround(window.GetWidth())).arg(std::lround(window.GetCenter()));
    warnings.removeDuplicates();
    return (warnings + names + others).join("   ");
}
