#include "ImageViewer/Views/DMFrameViewBase.h"

#include "LumedraDataModel/DMDisplaySetManager.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "LumedraInfrastructure/Log.h"
#include "Platform/FindAround.h"
#include "Platform/PixelPainter.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/DMDicomOverlay.h"
#include "StudyDataModel/DMHangingProtocolManager.h"
#include "StudyDataModel/DMSortMethod.h"

#include <cmath>

DMFrameViewBase::DMFrameViewBase(const platform::CreateContext& context, QWidget* parent) : View(context, parent) {
    setAttribute(Qt::WA_OpaquePaintEvent);
    setFocusPolicy(Qt::StrongFocus);
    setMouseTracking(true);
}

DMFrameViewBase::~DMFrameViewBase() {
    Leave();
}

DMLumedraDoc& DMFrameViewBase::GetLumedraDocument() const {
    return static_cast<DMLumedraDoc&>(*GetDocument());
}

DMImage* DMFrameViewBase::GetCurrentImage() const {
    const DMFrame* const frame = GetCurrentFrame();
    return frame ? frame->GetImage() : nullptr;
}

POINT DMFrameViewBase::ToViewport(const QPointF& position) const {
    const QPointF pixel = position * devicePixelRatioF();
    const RECT viewport = pixels.GetViewportRect();
    return {static_cast<LONG>(std::floor(pixel.x())) - viewport.left,
            static_cast<LONG>(std::floor(pixel.y())) - viewport.top};
}

// What the view shows

void DMFrameViewBase::SetViewPort(std::size_t monitor, std::size_t position) {
    place = {monitor, position};
    viewPort = GetLumedraDocument().GetSelectedHangingProtocol()->GetMonitor(monitor).GetViewPortAt(position);
    state.Assign(viewPort.mViewPortPresentationState);
    if (std::shared_ptr<const DMSortMethod> sorting = state.GetImageSortingData().CreateSortMethod())
        frames.SetSortMethod(sorting);
}

void DMFrameViewBase::OnInitialUpdate() {
    TakeDeal(ImagesToCome::Expected);
}

// Until the user has chosen for himself, the view shows what the protocol has for it.
void DMFrameViewBase::TakeDeal(ImagesToCome images) {
    if (!place || hasNavigated)
        return;
    DMLumedraDoc& document = GetLumedraDocument();
    const DMHangingProtocol& protocol = *document.GetSelectedHangingProtocol();
    const Deal deal = DealDisplaySets(protocol, document.GetDisplaySets(), images);
    const auto& [monitor, position] = *place;
    if (monitor >= deal.size() || position >= deal[monitor].size())
        return;
    const DealtImages& dealt = deal[monitor][position];
    if (dealt.displaySet != GetDisplaySet())
        ShowDisplaySet(dealt.displaySet, dealt.firstFrame);
    else if (dealt.firstFrame && frames.ContainsFrame(*dealt.firstFrame) &&
             !(*dealt.firstFrame == *GetCurrentFrame())) {
        frames.SetCurrentFrame(*dealt.firstFrame);
        ShowFrame();
    }
}

void DMFrameViewBase::CheckDisplaySet(const DMDisplaySet* set) const {
    if (!GetLumedraDocument().GetDisplaySets().ContainsDisplaySet(set))
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "DisplaySet does not exist anymore.\n");
}

void DMFrameViewBase::ShowDisplaySet(DMDisplaySet* set, const DMFrame* firstFrame) {
    LeaveFrame();
    if (const auto former = displaySet.lock())
        formerPresentations[former] = DMDisplaySetPresentation(state, frames);
    std::erase_if(formerPresentations, [](const auto& entry) { return entry.first.expired(); });

    displaySet = set ? set->weak_from_this() : std::weak_ptr<DMDisplaySet>();
    frames.Clear();
    framesTaken = 0;
    state.Assign(viewPort.mViewPortPresentationState);
    if (const auto known = formerPresentations.find(displaySet); set && known != formerPresentations.end()) {
        state.Assign(known->second.GetPresentationState());
        frames = known->second.GetFrameList();
    }
    TakeNewFrames();
    if (firstFrame && frames.ContainsFrame(*firstFrame))
        frames.SetCurrentFrame(*firstFrame);
    ShowFrame();
    SendHint(hint::ThumbnailsOutdated);
}

// Frames that have arrived since. All others are where they were.
void DMFrameViewBase::TakeNewFrames() {
    const DMDisplaySet* const set = GetDisplaySet();
    if (!set)
        return;
    for (; framesTaken < set->GetFrameCount(); ++framesTaken)
        frames.AddFrame(std::make_unique<DMFrame>(*set->GetFrameList().GetFrame(framesTaken)));
    if (!hasNavigated || !GetCurrentFrame())
        frames.GoToFirst();
}

void DMFrameViewBase::OnDisplaySetsChanged(const DMDisplaySetVectorHint& hint) {
    const DMDisplaySet* const set = GetDisplaySet();
    if (!set || set->GetFrameCount() == 0)
        TakeDeal(ImagesToCome::Expected); // perhaps one that has got its first image suits better
    if (std::ranges::find(hint.displaySets, GetDisplaySet()) == hint.displaySets.end())
        return;
    const DMFrame former = GetCurrentFrame() ? *GetCurrentFrame() : DMFrame();
    TakeNewFrames();
    if (GetCurrentFrame() && !(*GetCurrentFrame() == former))
        ShowFrame();
}

// The display set has become part of another one.
void DMFrameViewBase::TakeMergedDisplaySet() {
    if (GetLumedraDocument().GetDisplaySets().ContainsDisplaySet(GetDisplaySet()))
        return;
    DMDisplaySet* const merged =
        GetLumedraDocument().GetDisplaySets().FindDisplaySetByFrames(viewPort.mDisplayCriteria, frames);
    if (!merged)
        return ShowDisplaySet(nullptr);
    displaySet = merged->weak_from_this();
    framesTaken = 0;
    TakeNewFrames();
}

void DMFrameViewBase::ReleaseElements(const DMRemovalHint& hint) {
    if (const DMImage* const image = GetCurrentImage(); image && image->IsDescendantOf(hint.ancestor))
        ResetView();
    frames.ReleaseElementsBelow(hint.ancestor);
    framesTaken = 0;
}

void DMFrameViewBase::ResetView() {
    state.ReleaseFrame();
    displaySet.reset();
    frames.Clear();
    framesTaken = 0;
    formerPresentations.clear();
    hasNavigated = false;
    Redraw();
    OnFrameChanged();
}

// What the user does

FrameNavigator& DMFrameViewBase::GetNavigator() {
    auto* const around = platform::FindAround<platform::View>(parentWidget());
    auto* const navigator = dynamic_cast<FrameNavigator*>(around);
    return navigator ? *navigator : *this;
}

void DMFrameViewBase::ActivateFrame(std::size_t frameIndex) {
    hasNavigated = true;
    if (frames.GoToIndex(frameIndex))
        ShowFrame();
}

void DMFrameViewBase::StepBy(int count) {
    if (!GetCurrentFrame())
        return;
    const auto last = static_cast<int>(frames.GetFrameCount()) - 1;
    ActivateFrame(static_cast<std::size_t>(std::clamp(static_cast<int>(frames.GetCurrentIndex()) + count, 0, last)));
}

void DMFrameViewBase::ScrollBy(int notches) {
    StepBy(notches);
}

void DMFrameViewBase::PanBy(POINT distance) {
    state.PanBy(static_cast<float>(distance.x), static_cast<float>(distance.y));
    Redraw();
}

void DMFrameViewBase::ZoomAbout(float factor, POINT point) {
    state.ZoomAbout(factor, {static_cast<float>(point.x), static_cast<float>(point.y)});
    Redraw();
}

void DMFrameViewBase::ChangeWindowLevel(double centre, double width) {
    if (!DMWindowLevel::IsValid(centre, width))
        return;
    state.SetWindowLevel(centre, width);
    Redraw();
}

// The frame that is shown

void DMFrameViewBase::OnLeave() {
    LeaveFrame();
}

void DMFrameViewBase::LeaveFrame() {
    if (!state.GetFrame().IsValid())
        return;
    OnLeavingFrame();
    // A radiograph keeps how it was looked at; a stack is looked at as a whole.
    if (DMFrame* const left = frames.FindFrame(state.GetFrame()); left && !left->IsStackModality())
        left->SetPresentationState(state);
}

bool DMFrameViewBase::ShowFrame() {
    LeaveFrame();
    const DMFrame* const frame = GetCurrentFrame();
    if (!frame) {
        state.ReleaseFrame();
        Redraw();
        OnFrameChanged();
        return false;
    }
    state.SetFrame(*frame);
    UpdateOverlays();
    Redraw();
    OnFrameChanged();
    return true;
}

void DMFrameViewBase::UpdateOverlays() {
    state.SetOverlay(OverlayType::Annotations, state.GetFrame().GetAnnotationsOverlay());
    state.SetOverlay(OverlayType::Dicom, std::make_shared<DMDicomOverlay>(state.GetDicomOverlayConfiguration(),
                                                                          state.GetFrame().GetImage()));
}

// Size and place

bool DMFrameViewBase::SetZoom(float zoom) {
    if (!state.GetFrame().IsValid())
        return false;
    state.SetZoom(zoom);
    Redraw();
    return true;
}

bool DMFrameViewBase::ReapplyZoom() {
    state.SetViewPortSize(pixels.GetViewportSize());
    Redraw();
    return state.GetFrame().IsValid();
}

void DMFrameViewBase::resizeEvent(QResizeEvent*) {
    ReapplyZoom();
}

// What happens elsewhere

void DMFrameViewBase::SendHint(int hint) {
    DMDisplaySetHint payload(GetDisplaySet(), GetCurrentFrame() ? frames.GetCurrentIndex() : 0, this);
    GetLumedraDocument().UpdateAllViews(this, hint, &payload);
}

void DMFrameViewBase::OnActivateView(bool activate, View*, View*) {
    pixels.SetViewportBorder(activate);
    update();
    if (activate)
        SendHint(hint::ThumbnailsOutdated);
}

void DMFrameViewBase::OnUpdate(View*, int hint, platform::Payload* payload) {
    switch (hint) {
    case hint::AnnotationsChanged:
        if (&GetPayload<DMOverlayHint>(payload).overlay == state.GetOverlay(OverlayType::Annotations))
            Redraw();
        break;
    case hint::DisplaySetsChanged:
        OnDisplaySetsChanged(GetPayload<DMDisplaySetVectorHint>(payload));
        break;
    case hint::DisplaySetsMerged:
        TakeMergedDisplaySet();
        break;
    case hint::ImagesPlaced:
        TakeDeal(ImagesToCome::None);
        if (frames.IsEmpty())
            pixels.MarkNoImage();
        Redraw();
        break;
    case hint::UndoneOrRedone:
        Redraw();
        break;
    case hint::LayoutChanged:
        ResetView();
        break;
    case hint::ElementsRemoved:
        ReleaseElements(GetPayload<DMRemovalHint>(payload));
        break;
    case hint::DisplaySettingsChanged:
        pixels.ApplyDisplaySettings();
        break;
    }
}

void DMFrameViewBase::Redraw() {
    pixels.Redraw();
}

void DMFrameViewBase::paintEvent(QPaintEvent*) {
    platform::PixelPainter painter(*this);
    pixels.Present(painter);
    PaintOnPicture(painter);
}
