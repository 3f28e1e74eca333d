#pragma once

#include "ImageViewer/Views/DMPixelManager.h"
#include "ImageViewer/Views/DMPresentationStateManager.h"
#include "ImageViewer/Views/FrameNavigator.h"
#include "ImageViewer/Views/LinkedViews.h"
#include "ImageViewer/Views/SeriesStatus.h"
#include "ImageViewer/Views/SliceWay.h"
#include "ImageViewer/Views/ViewportFrames.h"
#include "LumedraDataModel/Hanging/DealDisplaySets.h"
#include "Platform/Windows/View.h"
#include "StudyDataModel/Hanging/DMHangingProtocolMonitorViewPort.h"

#include <QTimer>

#include <functional>
#include <optional>
#include <set>

class DMAnnotationsOverlay;
class DMDisplaySet;
class DMImage;
class DMLumedraDoc;
class ViewportTexts;
struct DMDisplaySetHint;
struct DMDisplaySetVectorHint;
struct DMGetPresentationStateHint;
struct DMPrintAreaHint;

// Where a viewport lies in the hanging protocol
struct ViewportPlace {
    std::size_t monitor;
    std::size_t position; // row by row

    bool operator==(const ViewportPlace&) const = default;
};

// A viewport: shows one frame at a time of the display set that it was dealt, and follows what the document and other
// views tell.
//
// Whoever changes what is to be seen changes the state and calls Redraw. Nothing is drawn before the window paints, and
// then only what the change asks for.
class DMFrameViewBase : public platform::View, public FrameNavigator {
    Q_OBJECT

public:
    DMFrameViewBase(const platform::CreateContext& context, QWidget* parent);
    ~DMFrameViewBase() override;

    DMLumedraDoc& GetLumedraDocument() const;

    // Which viewport of the hanging protocol this is. To be told before the first update.
    virtual void SetViewPort(std::size_t monitor, std::size_t position);
    const std::optional<ViewportPlace>& GetPlace() const { return place; }
    const DMHangingProtocolMonitorViewPort& GetViewPort() const { return viewPort; }

    DMDisplaySet* GetDisplaySet() const { return images.GetDisplaySet(); } // null: none, or it has gone
    void CheckDisplaySet(const DMDisplaySet* set) const;                   // throws when the document has it no more
    void ShowDisplaySet(DMDisplaySet* set);                                // as it was shown here last
    DMNavigatableFrameList& GetFrameList() override { return images.GetList(); }
    // Who steps through the frames when the user does so here: the view itself or, for a tile, the view around it.
    FrameNavigator& GetNavigator();
    // Tiles that always look alike have one that stands for all of them. Other views stand for themselves.
    virtual const DMFrameViewBase& GetModelOfLook() const { return *this; }
    // The frame that is shown, and how. Whoever steps through the frames goes on from the current one of the list,
    // which is there also when it cannot be shown.
    DMPresentationStateManager& GetState() { return state; }
    const DMPresentationStateManager& GetState() const { return state; }
    DMPixelManager& GetPixelManager() { return pixels; }
    const DMPixelManager& GetPixelManager() const { return pixels; }
    POINT ToViewport(const QPointF& position) const; // of a mouse event, in pixels of the viewport
    DMImage* GetCurrentImage() const { return state.GetFrame().GetImage(); } // null when no frame is shown
    // Of the viewport or, when it has none, the one that the user has selected. Null when there is none at all.
    const DMDicomOverlayConfiguration* GetOverlayConfiguration() const;

    // Whether the rows point to the patient's left and the columns to the feet, as the tool of this command needs it.
    // None when the image does not say.
    std::optional<bool> CheckOrthoOrientation(unsigned command) const;

    // What the user does with the picture: tools and commands call these, so that linked viewports do the same. They
    // draw anew, too.
    void ActivateFrame(std::size_t frameIndex) override; // he goes to this frame
    void StepBy(int count) override;
    void ScrollBy(int notches) override;
    void GoToPlaceOf(std::size_t frameIndex); // with linked stacks that are parallel; the others stay
    bool HasOtherSeries() const override;
    void StepBySeries(int count) override;
    virtual void StayHere(); // he works on this frame: images that arrive don't take its place
    static void MarkShownImagesSeen(DMLumedraDoc& document); // he goes on from what all viewports show now
    void Fit(); // also beside other mammograms, until another image is shown
    bool HasOwnScale() const { return hasOwnScale; }
    void PanBy(POINT distance);
    void ZoomAbout(float factor, POINT point);
    void ChangeWindowLevel(double centre, double width); // an impossible one changes nothing

    void ResetLook(); // the frame looks as the viewport and its image define it

    void ShowSelection(); // whether the user has marked the frame, and in the window how many he has
    // Images of a stack are turned together, wherever they are shown.
    void TurnImages(const DMDisplaySet& set, const DMFrame& frame, const std::function<void(DMImage&)>& turn);

    // How the frame of this display set looks here, or looked last. Null when the view no longer keeps it.
    virtual DMViewPortPresentationState* FindState(const DMDisplaySet* set, const DMFrame& frame);
    // How it would look if the user went there now. Its window is NoWindow when it would have its own.
    std::shared_ptr<DMViewPortPresentationState> CopyLook(const DMDisplaySet* set, const DMFrame& frame);

    virtual void ResetView();         // lets go of everything without reading it
    virtual bool ShowFrame();         // the list's current one; false when there is none
    virtual bool SetZoom(float zoom); // false when no frame is shown
    virtual bool ReapplyZoom();       // after the view has got another size
    virtual void Redraw();            // what is seen has changed

    bool HasTabCommand() const override { return true; } // it goes to the next viewport

protected:
    // For a view that is a part of another one.
    void BeginAs(const DMFrameViewBase& whole);

    void OnInitialUpdate() override;
    void OnUpdate(platform::View* sender, int hint, platform::Payload* payload) override;
    void OnActivateView(bool activate, platform::View* activated, platform::View* deactivated) override;
    virtual void OnDisplaySetsChanged(DMDisplaySetVectorHint& hint);
    virtual void OnDisplaySetsMerged();
    virtual void OnImagesPlaced();
    virtual void TellPrintArea(DMPrintAreaHint& hint);
    void OnLeave() override;
    virtual void LeaveFrame();                      // another one will be shown, or none
    virtual void OnLeavingFrame() {}                // the one that is shown will no longer be; its image is still there
    virtual void OnFrameChanged() {}                // another one is shown, or none
    virtual bool IsHeld() const { return false; }   // by a mouse button that is down
    virtual void PaintOnPicture(QPainter&) const {} // what is not part of it: marks, clicks, the tool's glass

    virtual void FollowList();          // when the list has another current frame than the one that is shown
    virtual std::size_t GetLastIndex(); // of the list; stepping through it ends there
    void GoToFrame(std::size_t frameIndex);
    virtual bool IsInUse() const { return hasNavigated || IsHeld(); }
    void KeepSeries(); // which begins with whatever comes first in it, unless the user has gone on
    void LeadLinkedViews(std::size_t destination, int count); // before this one goes there, which is so many frames on
    void ShowSingleFrame(DMDisplaySet* set, const DMFrame* frame); // nothing else of its display set; null: nothing
    void ReapplyState();                                           // something that belongs to the frame has changed
    virtual const SeriesStatus& GetSeriesStatus() const { return seriesStatus; }
    virtual void UpdateTexts();

    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    void BeginAsProtocolSays();
    void TakeDeal(Deal& deal, ImagesToCome toCome);
    void ShowDealt();
    const DMDicomTreeElement* GetShown() const; // an image, or the series of a stack; null: nothing
    DealtImages* FindShownIn(Deal& deal) const;
    void KeepWhatIsInUse(Deal& deal) const;
    void LeaveKeysToImages();
    void GoToBeginning();
    void ShowFromBeginning(DMDisplaySet* set);
    // Where the patient was seen here or is seen in linked viewports. False when they do not tell.
    bool ShowAtLinkedPlace(DMDisplaySet* set);
    std::optional<SeenPlace> GetSeenPlace() const;
    void ReleaseElements(const DMDicomTreeElement& ancestor);

    using Action = std::function<void(DMFrameViewBase&)>;
    void DoWithOthers(const std::vector<DMFrameViewBase*>& others, const Action& own, const Action& other);
    std::vector<DMFrameViewBase*> FindFollowers();
    std::size_t FindIndexAfter(int count); // as far as the list goes; there must be a current frame
    bool LeadsToAnotherPlane(std::size_t frameIndex);
    bool Follow(const SliceWay& way);                           // false when the view shows no slices parallel to it
    std::set<const DMDisplaySet*> GetDisplaySetsBeside() const; // which other viewports show
    // From the present one, as the user steps through them
    DMDisplaySet* FindSeries(int distance, const std::set<const DMDisplaySet*>& passedOver = {}) const;
    DMDisplaySet* FindMissedSeries() const; // the first that no viewport has shown; null when there is none

    bool ShowsCurrentOfList() const;
    void KeepLook();
    void TakeFrame(const DMFrame& frame);
    void PutBreastAtItsEdge();
    void NoteSeen();
    void MarkSeen();
    void ResetOwnLook();
    void UpdateOverlays();
    void UpdateSeriesStatus();

    bool HoldsActiveView() const;
    void TellShownFrame();
    void OnAnnotationsChanged(const DMAnnotationsOverlay& overlay);
    void OnDicomOverlayChanged(const DMDicomOverlayConfiguration& configuration);
    void OnFramesChanged(const std::vector<DMFrame*>& changed);
    void OnThumbnailClicked(const DMDisplaySetHint& hint);
    void TellPresentationState(DMGetPresentationStateHint& hint);

    DMHangingProtocolMonitorViewPort viewPort;
    std::optional<ViewportPlace> place; // none: the hanging protocol does not have it
    std::optional<DMFrame> firstFrame;  // to begin with; none: the first one in its order
    bool hasOwnScale = false;           // the user has fitted the image
    bool hasNavigated = false;          // the user has chosen what he wants to see here
    bool isAtBeginning = false;         // of a series that he has chosen: it begins with whatever comes first in it
    bool isActive = false;
    bool putsBreastsTogether = false;
    DMVector3d placeFromSlice;                     // see SliceWay
    const DMDicomTreeElement* lastDealt = nullptr; // what the protocol has shown here last; it may have gone

    ViewportFrames images;
    DMPresentationStateManager state;
    DMPixelManager pixels{state, *this};

    SeriesStatus seriesStatus;
    QTimer statusTimer; // runs while images are being loaded
    std::shared_ptr<ViewportTexts> texts;
    int wheelRemainder = 0; // less than a notch
};
