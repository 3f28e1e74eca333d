#include "ImageViewer/Views/DMFrameViewBase.h"

#include "ImageViewer/Frames/DMImageViewerFrameWnd.h"
#include "ImageViewer/Views/MammogramScale.h"
#include "ImageViewer/Views/OrthoOrientation.h"
#include "ImageViewer/Views/ViewportTexts.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/AuxiliarySeries.h"
#include "LumedraDataModel/Hanging/CriteriaMatching.h"
#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "LumedraDataModel/Hanging/HangingOrder.h"
#include "LumedraDataModel/Hanging/MammographyView.h"
#include "LumedraDataModel/Hanging/SortDisplaySets.h"
#include "LumedraDataModel/Hanging/UnseenImages.h"
#include "LumedraDataModel/Settings/Viewing/DMDicomOverlayConfigurationList.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Drawing/Drawing.h"
#include "Platform/Drawing/PixelPainter.h"
#include "Platform/Windows/FindAround.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"
#include "StudyDataModel/Images/DMFrameSelection.h"
#include "StudyDataModel/Looks/DMNavigationConfiguration.h"
#include "StudyDataModel/Sorting/DMSortMethod.h"

#include <QWheelEvent>

#include <cmath>
#include <ranges>

namespace {

bool HasOneImage(const DMDisplaySet& displaySet) {
    return displaySet.GetFrameCount() == displaySet.GetImage(0)->GetFrameList()->GetFrameCount();
}

// Null when the viewport has none: monitors may have changed since it was made.
DealtImages* FindPlace(Deal& deal, const std::optional<ViewportPlace>& place) {
    return place && place->monitor < deal.size() && place->position < deal[place->monitor].size()
               ? &deal[place->monitor][place->position]
               : nullptr;
}

enum class Kind { Stack, Radiographs, Scintigrams };

Kind GetKind(DMFrameViewBase& view) {
    const DMFrame& frame = *view.GetFrameList().GetCurrentFrame();
    if (!frame.IsStackModality())
        return Kind::Radiographs;
    return CountScintigrams(*frame.GetImage()->GetParent()) > 0 ? Kind::Scintigrams : Kind::Stack;
}

} // namespace

DMFrameViewBase::DMFrameViewBase(const platform::CreateContext& context, QWidget* parent) : View(context, parent) {
    setAttribute(Qt::WA_OpaquePaintEvent);
    setFocusPolicy(Qt::StrongFocus);
    setMouseTracking(true);
    statusTimer.setSingleShot(true);
    statusTimer.callOnTimeout(this, platform::Guarded([this] {
                                  UpdateSeriesStatus();
                                  UpdateTexts();
                              }));
}

DMFrameViewBase::~DMFrameViewBase() {
    Leave();
}

DMLumedraDoc& DMFrameViewBase::GetLumedraDocument() const {
    return static_cast<DMLumedraDoc&>(*GetDocument());
}

std::optional<bool> DMFrameViewBase::CheckOrthoOrientation(unsigned command) const {
    constexpr unsigned known[] = {command::MeasureTotalHip, command::MeasureCupWearPolyethylene,
                                  command::MeasureCupWearMetal};
    if (std::ranges::find(known, command) == std::end(known))
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID,
                          "Required orientation not specified for command " + std::to_string(command) + ".");
    return IsHipOrientation(state);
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
    const auto& grid = GetLumedraDocument().GetDisplaySets().GetHangingProtocol().GetMonitor(monitor);
    viewPort = grid.GetViewPortAt(position);
    putsBreastsTogether = grid.mColumns > 1 && TakesWhatThereIs(viewPort) &&
                          viewPort.mViewPortPresentationState.GetImageAlignment() == ImageAlignment::Centered;
    BeginAsProtocolSays();
    if (std::shared_ptr<const DMSortMethod> sorting = state.GetImageSortingData().CreateSortMethod())
        GetFrameList().SetSortMethod(sorting);
}

void DMFrameViewBase::BeginAs(const DMFrameViewBase& whole) {
    viewPort = whole.viewPort;
    state.Assign(whole.state);
}

// A viewport for localizers hides annotations. A stack that is read there has them.
void DMFrameViewBase::BeginAsProtocolSays() {
    state.Assign(viewPort.mViewPortPresentationState);
    const DMDisplaySet* const set = GetDisplaySet();
    if (set && viewPort.IsForLocalizer() && !IsAuxiliary(*set->GetSeries()))
        state.ShowOverlay(OverlayType::Annotations, true);
}

void DMFrameViewBase::OnInitialUpdate() {
    Deal deal;
    TakeDeal(deal, ImagesToCome::Expected);
}

const DMDicomTreeElement* DMFrameViewBase::GetShown() const {
    const DMNavigatableFrameList& frames = images.GetList();
    const DMFrame* const first = frames.GetCurrentFrame() ? frames.GetCurrentFrame() : frames.GetFirstFrame();
    if (!first)
        return nullptr;
    return first->IsStackModality() ? first->GetImage()->GetParent() : first->GetImage();
}

// Where the deal has what the view shows. Null: nowhere
DealtImages* DMFrameViewBase::FindShownIn(Deal& deal) const {
    const auto isShown = [&](const DealtImages& dealt) { return FindShown(dealt, viewPort).contains(GetShown()); };
    DealtImages* const own = FindPlace(deal, place);
    if (own && isShown(*own))
        return own;
    auto all = deal | std::views::join;
    const auto found = std::ranges::find_if(all, isShown);
    return found == all.end() ? nullptr : &*found;
}

// What the user works on stays where it is, and what would hang there takes the place that was meant for it. What he
// has chosen to see instead changes no other viewport.
void DMFrameViewBase::KeepWhatIsInUse(Deal& deal) const {
    for (View* const each : GetLumedraDocument().GetViews()) {
        const auto* const view = dynamic_cast<DMFrameViewBase*>(each);
        if (!view || !view->IsInUse() || view->GetShown() != view->lastDealt)
            continue;
        DealtImages *const own = FindPlace(deal, view->place), *const meant = view->FindShownIn(deal);
        if (own && meant)
            std::swap(*own, *meant);
    }
}

// Until the user has chosen for himself, the view shows what the protocol has for it.
void DMFrameViewBase::TakeDeal(Deal& deal, ImagesToCome toCome) {
    if (!place || IsInUse())
        return;
    if (deal.empty()) {
        deal = DealDisplaySets(GetLumedraDocument().GetDisplaySets(), toCome);
        KeepWhatIsInUse(deal);
    }
    const DealtImages* const own = FindPlace(deal, place);
    if (!own)
        return;
    const auto& [dealtSet, dealtFrame] = *own;
    const bool isToCome = toCome == ImagesToCome::Expected && (!dealtSet || dealtSet->GetFrameCount() == 0);
    const DMFrame* const former = GetFrameList().GetFirstFrame();
    if (isToCome && former && (former->IsStackModality() || !FindShownIn(deal)))
        return; // what is shown stays until then, a radiograph only as long as it hangs nowhere else
    firstFrame = dealtFrame ? std::optional(*dealtFrame) : std::nullopt;
    if (dealtSet != GetDisplaySet())
        ShowDisplaySet(dealtSet);
    ShowDealt();
}

void DMFrameViewBase::ShowDealt() {
    GoToBeginning();
    lastDealt = GetShown();
    FollowList();
}

void DMFrameViewBase::CheckDisplaySet(const DMDisplaySet* set) const {
    if (!GetLumedraDocument().GetDisplaySets().ContainsDisplaySet(set))
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "DisplaySet does not exist anymore.\n");
}

void DMFrameViewBase::ShowDisplaySet(DMDisplaySet* set) {
    LeaveFrame();
    placeFromSlice = {};
    const DMViewPortPresentationState* const former = images.ChangeDisplaySet(set, state);
    state.ReleaseFrame();
    BeginAsProtocolSays();
    isAtBeginning = !former;
    if (former)
        state.Restore(*former);
    else
        GoToBeginning();
    UpdateSeriesStatus();
    ShowFrame();
}

void DMFrameViewBase::ShowSingleFrame(DMDisplaySet* set, const DMFrame* frame) {
    images.TakeSingleFrame(set, frame);
    if (frame || state.GetFrame().IsValid())
        ShowFrame();
}

void DMFrameViewBase::GoToBeginning() {
    if (firstFrame && GetFrameList().ContainsFrame(*firstFrame))
        GetFrameList().SetCurrentFrame(*firstFrame);
    else
        GetFrameList().GoToFirst();
}

void DMFrameViewBase::ShowFromBeginning(DMDisplaySet* set) {
    if (set != GetDisplaySet())
        ShowDisplaySet(set);
    GoToFrame(0);
    isAtBeginning = true;
}

void DMFrameViewBase::FollowList() {
    if (GetFrameList().GetCurrentFrame() && !ShowsCurrentOfList())
        ShowFrame();
}

void DMFrameViewBase::OnDisplaySetsChanged(DMDisplaySetVectorHint& hint) {
    images.TakeNewFrames();
    // Each radiograph may change the places of others. Further slices of a stack bring nothing new, until it is known
    // what is missing in their series. A viewport that asks for certain images may get a better stack than the first.
    const auto changesDeal = [this](const DMDisplaySet* changed) {
        if (!changed->GetFrameList().GetFirstFrame()->IsStackModality())
            return true;
        if (const DMFrame* const shown = GetFrameList().GetCurrentFrame(); shown && shown->IsStackModality())
            return !TakesWhatThereIs(viewPort) && HasOneImage(*changed);
        return HasOneImage(*changed) || GetLumedraDocument().GetDisplaySets().HasAllImages(*changed->GetSeries());
    };
    if (std::ranges::any_of(hint.displaySets, changesDeal))
        TakeDeal(hint.deal, ImagesToCome::Expected);
    if (std::ranges::find(hint.displaySets, GetDisplaySet()) == hint.displaySets.end())
        return;
    if (state.AwaitsWindowOf(GetDisplaySet()->GetImage(GetDisplaySet()->GetFrameCount() - 1)))
        ReapplyState();
    if (IsHeld())
        return;
    if (!hasNavigated)
        return ShowDealt();
    if (isAtBeginning)
        GetFrameList().GoToFirst();
    else if (placeFromSlice != DMVector3d()) // the slice for this place may have come
        Follow({GetFrameList().GetCurrentFrame()->GetSlice().normal});
    FollowList();
}

void DMFrameViewBase::OnDisplaySetsMerged() {
    if (!images.FollowMergedDisplaySet(GetLumedraDocument().GetDisplaySets()))
        ShowDisplaySet(nullptr);
}

void DMFrameViewBase::ReleaseElements(const DMDicomTreeElement& ancestor) {
    const DMImage* const image = state.GetFrame().GetImage();
    const bool isShown = image && image->IsDescendantOf(ancestor);
    if (isShown)
        LeaveFrame();
    images.ReleaseElementsBelow(ancestor);
    if (firstFrame && firstFrame->GetImage()->IsDescendantOf(ancestor))
        firstFrame.reset();
    hasNavigated &= GetFrameList().HasFrames();
    if (!isShown)
        return;
    state.ReleaseFrame();
    pixels.MarkNoImage();
    ShowFrame();
}

void DMFrameViewBase::ResetView() {
    state.ReleaseFrame();
    images.Clear();
    firstFrame.reset();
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

void DMFrameViewBase::StayHere() {
    hasNavigated = GetFrameList().HasFrames();
    isAtBeginning = false;
    MarkSeen();
}

void DMFrameViewBase::KeepSeries() {
    isAtBeginning |= !hasNavigated;
    hasNavigated = GetFrameList().HasFrames();
}

void DMFrameViewBase::GoToFrame(std::size_t frameIndex) {
    StayHere();
    if (!GetFrameList().GoToIndex(frameIndex))
        return;
    placeFromSlice = {};
    ShowFrame();
}

std::size_t DMFrameViewBase::GetLastIndex() {
    return GetFrameList().GetFrameCount() - 1;
}

std::size_t DMFrameViewBase::FindIndexAfter(int count) {
    const int current = static_cast<int>(GetFrameList().GetCurrentIndex()), last = static_cast<int>(GetLastIndex());
    return static_cast<std::size_t>(std::clamp(current + count, 0, count > 0 ? std::max(current, last) : current));
}

// As in a survey of several
bool DMFrameViewBase::LeadsToAnotherPlane(std::size_t frameIndex) {
    return AreCrossing(GetFrameList().GetCurrentFrame()->GetSlice(), GetFrameList().GetFrame(frameIndex)->GetSlice());
}

// Parallel stacks go the same distance. Of those that lie across, the first one goes the same number of images and
// leads the others; so does each that does not tell where it lies. They go to another plane only together. Views
// from several sides follow only their like: the front of a bone scan is not to become its back with the next slice.
void DMFrameViewBase::LeadLinkedViews(std::size_t destination, int count) {
    auto linked = FindLinkedNavigators(*this);
    std::erase_if(linked, [this](auto* view) { return GetKind(*view) != GetKind(*this); });
    if (linked.empty())
        return;
    std::vector ways{FindSliceWay(GetFrameList(), placeFromSlice, destination)};
    const bool changesPlane = LeadsToAnotherPlane(destination);
    for (DMFrameViewBase* const view : linked) {
        const auto follows = [view](const std::optional<SliceWay>& way) { return way && view->Follow(*way); };
        const std::size_t next = view->FindIndexAfter(count);
        if (std::ranges::any_of(ways, follows) || view->LeadsToAnotherPlane(next) != changesPlane)
            continue;
        ways.push_back(FindSliceWay(view->GetFrameList(), {}, next));
        if (!follows(ways.back()))
            view->GoToFrame(next);
    }
}

void DMFrameViewBase::GoToPlaceOf(std::size_t frameIndex) {
    if (GetFrameList().GetCurrentFrame())
        LeadLinkedViews(frameIndex, 0);
    GoToFrame(frameIndex);
}

bool DMFrameViewBase::Follow(const SliceWay& way) {
    const std::size_t last = std::max(GetLastIndex(), GetFrameList().GetCurrentIndex());
    const auto place = FollowSliceWay(way, GetFrameList(), placeFromSlice, last);
    if (!place)
        return false;
    if (place->index != GetFrameList().GetCurrentIndex())
        GoToFrame(place->index);
    StayHere();
    placeFromSlice = place->fromSlice;
    return true;
}

void DMFrameViewBase::ActivateFrame(std::size_t frameIndex) {
    if (GetFrameList().GetCurrentFrame())
        StepBy(static_cast<int>(std::min(frameIndex, GetLastIndex())) -
               static_cast<int>(GetFrameList().GetCurrentIndex()));
}

void DMFrameViewBase::StepBy(int count) {
    const DMNavigatableFrameList& frames = GetFrameList();
    if (!frames.GetCurrentFrame())
        return;
    const std::size_t destination = FindIndexAfter(count);
    LeadLinkedViews(destination, count);
    const bool isAtEnd = count > 0 ? frames.GetCurrentIndex() >= GetLastIndex() : count < 0 && frames.IsAtFirst();
    DMDisplaySet* const next = isAtEnd ? FindSeries(count > 0 ? 1 : -1) : nullptr;
    if (!next || !GetLumedraDocument().GetNavigationConfiguration().NavigatesOverAllSeries(*GetDisplaySet()))
        return GoToFrame(destination);
    MarkSeen();
    if (count > 0)
        return ShowFromBeginning(next);
    ShowDisplaySet(next);
    GoToFrame(GetLastIndex());
}

void DMFrameViewBase::ScrollBy(int notches) {
    pixels.UpdateReductionLevel(ReductionContext::Navigation);
    StepBy(notches);
}

bool DMFrameViewBase::HasOtherSeries() const {
    const auto displaySets =
        GetLumedraDocument().GetDisplaySets().GetDisplaySets(DMDisplaySetManager::Reports::Excluded);
    return std::ranges::any_of(displaySets, [this](const auto* set) { return set != GetDisplaySet(); });
}

// What other viewports show is passed over as long as there is something else. After the last series come those that
// nobody has seen yet.
void DMFrameViewBase::StepBySeries(int count) {
    MarkShownImagesSeen(GetLumedraDocument());
    DMDisplaySet* next = FindSeries(count, GetDisplaySetsBeside());
    if (!next && count > 0)
        next = FindMissedSeries();
    if (!next)
        next = FindSeries(count);
    if (!next)
        return;
    hasNavigated = true;
    ShowAtLinkedPlace(next);
}

std::optional<SeenPlace> DMFrameViewBase::GetSeenPlace() const {
    const DMFrame* const frame = images.GetList().GetCurrentFrame();
    return frame ? FindSeenPlace(*frame, placeFromSlice) : std::nullopt;
}

bool DMFrameViewBase::ShowAtLinkedPlace(DMDisplaySet* set) {
    std::vector<SeenPlace> places;
    for (const DMFrameViewBase* const view : FindLinkedNavigators(*this))
        if (const auto place = view->GetSeenPlace())
            places.push_back(*place);
    if (const auto own = GetSeenPlace(); own && !places.empty())
        places.insert(places.begin(), *own);
    ShowDisplaySet(set);
    for (const SeenPlace& place : places) {
        const auto nearest = FindNearestSlice(place, GetFrameList());
        if (!nearest)
            continue;
        GoToFrame(*nearest);
        return Follow(*FindWayTo(place, *GetFrameList().GetCurrentFrame()));
    }
    return false;
}

// None where this viewport has all the room.
std::set<const DMDisplaySet*> DMFrameViewBase::GetDisplaySetsBeside() const {
    std::set<const DMDisplaySet*> beside;
    for (platform::View* const each : GetLumedraDocument().GetViews())
        if (const auto* const view = dynamic_cast<DMFrameViewBase*>(each);
            view && view != this && view->place && !view->size().isEmpty())
            beside.insert(view->GetDisplaySet());
    return beside;
}

// The newest study comes first. An empty viewport begins at either end. Null beyond them.
DMDisplaySet* DMFrameViewBase::FindSeries(int distance, const std::set<const DMDisplaySet*>& passedOver) const {
    auto displaySets = GetLumedraDocument().GetDisplaySets().GetDisplaySets(DMDisplaySetManager::Reports::Excluded);
    SortDisplaySetsByStudyDateTime(displaySets);
    std::erase_if(displaySets, [&](const auto* set) { return set != GetDisplaySet() && passedOver.contains(set); });
    const auto own = std::ranges::find(displaySets, GetDisplaySet());
    if (own == displaySets.end() && !displaySets.empty())
        return distance > 0 ? displaySets.front() : displaySets.back();
    const auto index = static_cast<std::size_t>(own - displaySets.begin() + distance); // -1 is beyond the end, too
    return index < displaySets.size() ? displaySets[index] : nullptr;
}

DMDisplaySet* DMFrameViewBase::FindMissedSeries() const {
    auto missed = GetLumedraDocument().GetDisplaySets().GetMissedDisplaySets();
    SortDisplaySetsByStudyDateTime(missed);
    return missed.empty() ? nullptr : missed.front();
}

void DMFrameViewBase::Fit() {
    const auto fit = [](DMFrameViewBase& view) {
        view.hasOwnScale = true;
        view.state.Fit();
    };
    DoWithOthers(FindFollowers(), fit, fit);
    FitMammogramsAlike(GetLumedraDocument());
}

void DMFrameViewBase::PanBy(POINT distance) {
    const auto pan = [=, this](DMFrameViewBase& view) {
        const LONG x = AreMirrored(*this, view) ? -distance.x : distance.x;
        view.state.PanBy(static_cast<float>(x), static_cast<float>(distance.y));
    };
    DoWithOthers(FindFollowers(), pan, pan);
}

void DMFrameViewBase::ZoomAbout(float factor, POINT point) {
    const auto zoom = [=, this](DMFrameViewBase& view) {
        const POINT place = &view == this ? point : FindSamePlace(*this, point, view);
        view.state.ZoomAbout(factor, {static_cast<float>(place.x), static_cast<float>(place.y)});
    };
    DoWithOthers(FindFollowers(), zoom, zoom);
}

void DMFrameViewBase::ChangeWindowLevel(double centre, double width) {
    if (!DMWindowLevel::IsValid(centre, width))
        return;
    StayHere();
    state.SetWindowLevel(centre, width);
    Redraw();
}

// Those that move with this one
std::vector<DMFrameViewBase*> DMFrameViewBase::FindFollowers() {
    auto followers = FindLinkedViews(*this);
    DMFrameViewBase* const paired = FindPairedView(*this);
    if (paired && std::ranges::find(followers, paired) == followers.end())
        followers.push_back(paired);
    return followers;
}

void DMFrameViewBase::DoWithOthers(const std::vector<DMFrameViewBase*>& others, const Action& own,
                                   const Action& other) {
    const auto act = [](DMFrameViewBase& view, const Action& action) {
        view.StayHere();
        action(view);
        view.Redraw();
    };
    act(*this, own);
    for (DMFrameViewBase* const view : others)
        act(*view, other);
}

// The frame that is shown

bool DMFrameViewBase::ShowsCurrentOfList() const {
    const DMFrame* const current = images.GetList().GetCurrentFrame();
    return current && *current == state.GetFrame();
}

// The view may live on until the present event has been handled, the images may not.
void DMFrameViewBase::OnLeave() {
    LeaveFrame();
    statusTimer.stop();
    ResetView();
}

void DMFrameViewBase::LeaveFrame() {
    if (!state.GetFrame().IsValid())
        return;
    OnLeavingFrame();
    KeepLook();
}

// A radiograph keeps how it was looked at; a stack is looked at as a whole.
void DMFrameViewBase::KeepLook() {
    if (DMFrame* const shown = GetFrameList().FindFrame(state.GetFrame()); shown && !shown->IsStackModality())
        shown->SetPresentationState(state);
}

bool DMFrameViewBase::ShowFrame() {
    if (ShowsCurrentOfList()) {
        ReapplyState();
        return true;
    }
    LeaveFrame();
    hasOwnScale = false;
    if (const DMFrame* const frame = GetFrameList().GetCurrentFrame())
        TakeFrame(*frame);
    else
        state.ReleaseFrame();
    FitMammogramsAlike(GetLumedraDocument());
    Redraw();
    ShowSelection();
    OnFrameChanged();
    if (isActive)
        TellShownFrame();
    NoteSeen();
    return state.GetFrame().IsValid();
}

// A former picture must not pass for a frame that cannot be shown.
void DMFrameViewBase::TakeFrame(const DMFrame& frame) {
    try {
        state.SetFrame(frame);
        PutBreastAtItsEdge();
        UpdateOverlays();
        for (const std::string& message : frame.GetImage()->TakeMessages())
            platform::PostToUserInterfaceThread([message] { platform::ShowMessageBox(message); });
    } catch (const DMException& exception) {
        LogException(LogLevel::Error, exception);
        state.ReleaseFrame();
        pixels.MarkNoImage(exception.GetDescription());
    }
}

// A grid does not know which breast it gets. Side by side, the right one touches the left one.
void DMFrameViewBase::PutBreastAtItsEdge() {
    const DMImage& image = *GetCurrentImage();
    const std::string side = putsBreastsTogether && IsMammogram(image) ? GetMammographyView(image).side : "";
    const auto edge = side == "R" ? ImageAlignment::Right : ImageAlignment::Left;
    if (side.empty() || state.GetImageAlignment() == edge)
        return;
    state.SetImageAlignment(edge);
    state.AlignImage();
}

// As long as images are coming, another one may still take its place.
void DMFrameViewBase::NoteSeen() {
    if ((hasNavigated && !isAtBeginning) || GetLumedraDocument().AreImagesShown())
        MarkSeen();
}

void DMFrameViewBase::MarkSeen() {
    const DMFrame& frame = state.GetFrame();
    DMImage* const image = frame.GetImage();
    if (!image || image->IsSeen(frame.GetFrameNumber()))
        return;
    const DMDicomTreeElement& series = *image->GetParent();
    const bool isFirstOfSeries = !IsAnySeen(series);
    image->SetSeen(frame.GetFrameNumber());
    if (GetLumedraDocument().AreImagesShown() &&
        (isFirstOfSeries || !frame.IsStackModality() || CountScintigrams(series) > 0))
        GetLumedraDocument().UpdateAllViews(nullptr, hint::PresentationOutdated); // they tell what is left
}

void DMFrameViewBase::MarkShownImagesSeen(DMLumedraDoc& document) {
    for (platform::View* const each : document.GetViews())
        if (auto* const view = dynamic_cast<DMFrameViewBase*>(each))
            view->MarkSeen();
}

void DMFrameViewBase::ReapplyState() {
    const DMFrame* const shown = GetFrameList().FindFrame(state.GetFrame());
    if (!shown)
        return;
    KeepLook();
    TakeFrame(*shown);
    Redraw();
}

void DMFrameViewBase::UpdateOverlays() {
    state.SetOverlay(OverlayType::Annotations, state.GetFrame().GetAnnotationsOverlay());
    state.SetFrameNumber(state.GetFrame().GetFrameNumber());
    UpdateTexts();
}

void DMFrameViewBase::UpdateTexts() {
    if (!state.GetFrame().IsValid())
        return;
    texts = std::make_shared<ViewportTexts>(*this, GetSeriesStatus());
    state.SetOverlay(OverlayType::Dicom, texts);
    Redraw();
}

// Whose image it is and when it was made is always told, also where the protocol has no texts of its own.
const DMDicomOverlayConfiguration* DMFrameViewBase::GetOverlayConfiguration() const {
    const auto* const own = state.GetDicomOverlayConfiguration();
    return own ? own : GetLumedraDocument().GetDicomOverlayConfigurations().GetFirstDicomOverlayConfiguration();
}

// As long as images are being loaded, it changes by itself.
void DMFrameViewBase::UpdateSeriesStatus() {
    constexpr int interval = 500; // milliseconds
    const DMDisplaySet* const set = GetDisplaySet();
    seriesStatus = set ? SeriesStatus(*set->GetSeries(), GetLumedraDocument()) : SeriesStatus();
    if (seriesStatus.isLoading)
        statusTimer.start(interval);
}

void DMFrameViewBase::ResetLook() {
    const auto reset = [](DMFrameViewBase& view) { view.ResetOwnLook(); };
    DoWithOthers(FindFollowers(), reset, reset);
}

void DMFrameViewBase::ResetOwnLook() {
    DMFrame* const frame = GetFrameList().FindFrame(state.GetFrame());
    if (!frame)
        return;
    frame->ForgetPresentationState();
    TurnImages(*GetDisplaySet(), *frame, [](DMImage& image) { image.RestoreOrientation(); });
    OnLeavingFrame();
    state.ReleaseFrame(); // its look is not to be kept
    BeginAsProtocolSays();
    ShowFrame();
}

void DMFrameViewBase::TurnImages(const DMDisplaySet& set, const DMFrame& frame,
                                 const std::function<void(DMImage&)>& turn) {
    std::vector<DMFrame*> turned;
    for (const auto& other : set.GetFrameList())
        if (other->GetImage() == frame.GetImage() || frame.IsStackModality()) {
            turn(*other->GetImage());
            turned.push_back(other.get());
        }
    DMFrameVectorHint hint(std::move(turned));
    GetLumedraDocument().UpdateAllViews(this, hint::FramesChanged, &hint);
    FitMammogramsAlike(GetLumedraDocument()); // a turned one needs another room
}

DMViewPortPresentationState* DMFrameViewBase::FindState(const DMDisplaySet* set, const DMFrame& frame) {
    if (!set || !GetLumedraDocument().GetDisplaySets().ContainsDisplaySet(set))
        return nullptr;
    if (set == GetDisplaySet() && (frame.IsStackModality() || state.GetFrame().GetImage() == frame.GetImage()))
        return &state;
    return images.FindFormerState(set, frame);
}

std::shared_ptr<DMViewPortPresentationState> DMFrameViewBase::CopyLook(const DMDisplaySet* set, const DMFrame& frame) {
    const auto* const shown = FindState(set, frame);
    if (!shown)
        return nullptr;
    auto look = std::make_shared<DMViewPortPresentationState>(*shown);
    look->ShareOverlays(*shown);
    const bool isBesideShown = shown == &state && state.GetFrame() != frame && GetFrameList().FindFrame(frame);
    if (isBesideShown && state.ShowsWindowOfImage())
        look->SetWindowLevel(0, DMWindowLevel::NoWindow);
    return look;
}

// Size and place

bool DMFrameViewBase::SetZoom(float zoom) {
    if (!state.GetFrame().IsValid())
        return false;
    const float factor = zoom / state.GetZoomFactor();
    DoWithOthers(
        FindFollowers(), [=](DMFrameViewBase& view) { view.state.SetZoom(zoom); },
        [=](DMFrameViewBase& view) { view.state.SetZoom(view.state.GetZoomFactor() * factor); });
    return true;
}

bool DMFrameViewBase::ReapplyZoom() {
    state.SetViewPortSize(pixels.GetViewportSize());
    Redraw();
    if (!state.GetFrame().IsValid())
        return false;
    FitMammogramsAlike(GetLumedraDocument());
    return true;
}

void DMFrameViewBase::resizeEvent(QResizeEvent*) {
    ReapplyZoom();
}

// Also where a tile is empty. With the control key it zooms, which needs a picture below the pointer.
void DMFrameViewBase::wheelEvent(QWheelEvent* event) {
    constexpr int jump = 10;
    if (event->modifiers().testFlag(Qt::ControlModifier))
        return;
    wheelRemainder -= event->angleDelta().y(); // away from the user
    const int notches = wheelRemainder / QWheelEvent::DefaultDeltasPerStep;
    wheelRemainder %= QWheelEvent::DefaultDeltasPerStep;
    if (notches != 0)
        GetNavigator().ScrollBy(event->modifiers().testFlag(Qt::ShiftModifier) ? jump * notches : notches);
}

// What happens elsewhere

void DMFrameViewBase::TellShownFrame() {
    const DMDisplaySet* const set = GetDisplaySet();
    const DMFrame* const current = GetFrameList().GetCurrentFrame();
    const int index = set && current ? set->GetFrameList().IndexOf(*current) : 0;
    DMDisplaySetHint payload(GetDisplaySet(), static_cast<std::size_t>(std::max(index, 0)), this);
    GetLumedraDocument().UpdateAllViews(this, hint::ThumbnailsOutdated, &payload);
}

void DMFrameViewBase::OnActivateView(bool activate, View*, View*) {
    isActive = activate;
    pixels.SetViewportBorder(activate);
    if (activate)
        TellShownFrame();
}

void DMFrameViewBase::OnUpdate(View*, int hint, platform::Payload* payload) {
    switch (hint) {
    case hint::DisplaySetsChanged:
        return OnDisplaySetsChanged(GetPayload<DMDisplaySetVectorHint>(payload));
    case hint::DisplaySetsMerged:
        return OnDisplaySetsMerged();
    case hint::ImagesPlaced:
        return OnImagesPlaced();
    case hint::ElementsRemoved:
        return ReleaseElements(GetPayload<DMRemovalHint>(payload).ancestor);
    case hint::DisplaySettingsChanged:
        return pixels.ApplyDisplaySettings();

    case hint::AnnotationsChanged:
        return OnAnnotationsChanged(GetPayload<DMOverlayHint>(payload).overlay);
    case hint::DicomOverlayChanged:
        return OnDicomOverlayChanged(GetPayload<DMDicomOverlayHint>(payload).configuration);
    case hint::FramesChanged:
        return OnFramesChanged(GetPayload<DMFrameVectorHint>(payload).frames);
    case hint::ImagesReady:
        LeaveKeysToImages(); // only now does each viewport have what it will show
        NoteSeen();
        [[fallthrough]]; // only now is it known which images nobody sees
    case hint::PresentationOutdated:
        UpdateSeriesStatus();
        return UpdateTexts();
    case hint::LinkageSwitchedOn:
    case hint::LinkageSwitchedOff:
        placeFromSlice = {};
        return UpdateTexts();
    case hint::UndoneOrRedone:
        return ReapplyState();
    case hint::FrameSelectionChanged:
        return ShowSelection();

    case hint::ThumbnailsWanted:
        if (isActive)
            TellShownFrame();
        return;
    case hint::ThumbnailClicked:
        return OnThumbnailClicked(GetPayload<DMDisplaySetHint>(payload));
    case hint::PresentationStateWanted:
        return TellPresentationState(GetPayload<DMGetPresentationStateHint>(payload));
    case hint::PrintAreaWanted:
        return TellPrintArea(GetPayload<DMPrintAreaHint>(payload));
    }
}

// No more images will come.
void DMFrameViewBase::OnImagesPlaced() {
    UpdateSeriesStatus(); // of the series that was expected here
    const std::string reason = seriesStatus.missingReason;
    Deal deal;
    TakeDeal(deal, ImagesToCome::None);
    if (GetFrameList().IsEmpty())
        pixels.MarkNoImage(reason);
    UpdateSeriesStatus();
    ReapplyState();
}

// The keys are for images. A hanging protocol may have none for its first viewport, or none on its monitor.
void DMFrameViewBase::LeaveKeysToImages() {
    if (!isActive || !place || GetFrameList().HasFrames())
        return;
    DMFrameViewBase *first = nullptr, *firstHere = nullptr;
    for (View* const other : GetLumedraDocument().GetViews()) {
        auto* const view = dynamic_cast<DMFrameViewBase*>(other);
        if (!view || !view->place || !view->isVisible() || !view->GetFrameList().HasFrames())
            continue;
        const auto comesBefore = [view](const DMFrameViewBase* former) {
            return !former || view->viewPort.IsReadBefore(former->viewPort);
        };
        if (comesBefore(first))
            first = view;
        if (view->window() == window() && comesBefore(firstHere))
            firstHere = view;
    }
    if (!first)
        return;
    const bool hasKeys = window()->focusWidget() == this; // and not a field in which the user types
    if (firstHere) {
        if (hasKeys)
            firstHere->setFocus();
        GetParentFrame()->SetActiveView(firstHere);
    }
    const bool isElsewhere = !firstHere || first->viewPort.IsReadBefore(firstHere->viewPort);
    if (isElsewhere && hasKeys && platform::GetWindowInUse() == window())
        platform::BringToFront(*first->window());
}

void DMFrameViewBase::OnAnnotationsChanged(const DMAnnotationsOverlay& overlay) {
    if (&overlay == state.GetOverlay(OverlayType::Annotations))
        UpdateTexts(); // which tell what its sizes are worth
}

void DMFrameViewBase::OnDicomOverlayChanged(const DMDicomOverlayConfiguration& configuration) {
    const auto* const own = state.GetDicomOverlayConfiguration();
    if (!own || own == &configuration)
        ReapplyState();
}

void DMFrameViewBase::OnFramesChanged(const std::vector<DMFrame*>& changed) {
    if (std::ranges::none_of(changed, [this](const DMFrame* frame) { return *frame == state.GetFrame(); }))
        return;
    state.FollowTurnedImage();
    ReapplyState();
}

void DMFrameViewBase::ShowSelection() {
    const DMFrameSelection& selection = GetLumedraDocument().GetFrameSelection();
    pixels.MarkSelected(selection.IsSelected(state.GetFrame()));
    if (auto* const frame = dynamic_cast<DMImageViewerFrameWnd*>(GetParentFrame()))
        frame->SetSelectedFrameCount(selection.GetCount());
}

bool DMFrameViewBase::HoldsActiveView() const {
    return isActive || isAncestorOf(GetParentFrame()->GetActiveView());
}

void DMFrameViewBase::OnThumbnailClicked(const DMDisplaySetHint& hint) {
    if (!HoldsActiveView() || &GetNavigator() != this || !hint.sender || hint.sender->window() != window())
        return;
    CheckDisplaySet(hint.displaySet);
    MarkSeen();
    if (!hint.frameIndex) {
        if (hint.displaySet == GetDisplaySet() || !ShowAtLinkedPlace(hint.displaySet))
            ShowFromBeginning(hint.displaySet);
        return;
    }
    const bool isAtLinkedPlace = hint.displaySet == GetDisplaySet() || ShowAtLinkedPlace(hint.displaySet);
    const DMFrame* const clicked = hint.displaySet->GetFrameList().GetFrame(*hint.frameIndex);
    if (!clicked)
        return;
    const std::size_t index = std::min(static_cast<std::size_t>(GetFrameList().IndexOf(*clicked)), GetLastIndex());
    if (isAtLinkedPlace)
        GoToPlaceOf(index);
    else
        GoToFrame(index);
}

// The first view to answer is right: others may show the frame in another window.
void DMFrameViewBase::TellPresentationState(DMGetPresentationStateHint& hint) {
    if (hint.found || hint.displaySet != GetDisplaySet() ||
        (hint.isMeantForShownFrame && state.GetFrame() != hint.frame))
        return;
    if (const auto look = CopyLook(hint.displaySet, hint.frame)) {
        hint.state = *look;
        hint.state.ShareOverlays(*look);
        hint.found = true;
    }
}

void DMFrameViewBase::TellPrintArea(DMPrintAreaHint& hint) {
    if (hint.printingView.window() == window())
        hint.areas.push_back({state.GetFrame().IsValid() ? &state.GetFrame() : nullptr, &state, GetDisplaySet(),
                              platform::ToRect({mapToGlobal(QPoint()), size()})});
}

void DMFrameViewBase::Redraw() {
    pixels.Redraw();
}

void DMFrameViewBase::paintEvent(QPaintEvent*) {
    platform::PixelPainter painter(*this);
    pixels.Present(painter);
    if (state.GetFrame().IsValid() && texts && !state.IsOverlayShown(OverlayType::Dicom))
        pixels.DrawAnnotations(painter, texts->GetWarnings());
    PaintOnPicture(painter);
}
