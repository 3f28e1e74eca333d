#pragma once

#include "ImageViewer/Views/DMPixelManager.h"
#include "ImageViewer/Views/DMPresentationStateManager.h"
#include "ImageViewer/Views/FrameNavigator.h"
#include "LumedraDataModel/DealDisplaySets.h"
#include "Platform/View.h"
#include "StudyDataModel/DMDisplaySetPresentation.h"
#include "StudyDataModel/DMHangingProtocolMonitorViewPort.h"
#include "StudyDataModel/DMNavigatableFrameList.h"

#include <map>
#include <memory>
#include <optional>

class DMDisplaySet;
class DMImage;
class DMLumedraDoc;
struct DMDisplaySetVectorHint;
struct DMRemovalHint;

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

    // Which viewport of the selected hanging protocol this is. To be told before the first update.
    void SetViewPort(std::size_t monitor, std::size_t position);

    DMDisplaySet* GetDisplaySet() const { return displaySet.lock().get(); } // null: none, or it has gone
    void CheckDisplaySet(const DMDisplaySet* set) const;                    // throws when the document has it no more
    void ShowDisplaySet(DMDisplaySet* set, const DMFrame* firstFrame = nullptr); // as it was shown here last
    DMNavigatableFrameList& GetFrameList() override { return frames; }
    // Who steps through the frames when the user does so here: the view itself or, for a tile, the view around it.
    FrameNavigator& GetNavigator();
    DMPresentationStateManager& GetState() { return state; }
    DMPixelManager& GetPixelManager() { return pixels; }
    POINT ToViewport(const QPointF& position) const; // of a mouse event, in pixels of the viewport
    DMFrame* GetCurrentFrame() const { return frames.GetCurrentFrame(); }
    DMImage* GetCurrentImage() const; // null when no frame is shown

    // Whether the rows point to the patient's left and the columns to the feet, as the tool of this command needs it.
    // None when the image does not say.
    std::optional<bool> CheckOrthoOrientation(unsigned command) const;

    // What the user does with the picture: tools and commands call these, so that linked viewports do the same. They
    // draw anew, too.
    void ActivateFrame(std::size_t frameIndex) override; // he goes to this frame
    void StepBy(int count) override;
    void ScrollBy(int notches) override;
    void PanBy(POINT distance);
    void ZoomAbout(float factor, POINT point);
    void ChangeWindowLevel(double centre, double width); // an impossible one changes nothing

    virtual void ResetView();         // lets go of everything without reading it
    virtual bool ShowFrame();         // the list's current one; false when there is none
    virtual bool SetZoom(float zoom); // false when no frame is shown
    virtual bool ReapplyZoom();       // after the view has got another size
    virtual void Redraw();            // what is seen has changed

    bool HasTabCommand() const override { return true; } // it goes to the next viewport

protected:
    void OnInitialUpdate() override;
    void OnUpdate(platform::View* sender, int hint, platform::Payload* payload) override;
    void OnActivateView(bool activate, platform::View* activated, platform::View* deactivated) override;
    virtual void OnDisplaySetsChanged(const DMDisplaySetVectorHint& hint);
    void OnLeave() override;
    virtual void OnLeavingFrame() {}                // the one that is shown will no longer be; its image is still there
    virtual void OnFrameChanged() {}                // another one is shown, or none
    virtual void PaintOnPicture(QPainter&) const {} // what is not part of it: marks, clicks, the tool's glass

    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void TakeDeal(ImagesToCome images);
    void TakeNewFrames();
    void TakeMergedDisplaySet();
    void ReleaseElements(const DMRemovalHint& hint);
    void LeaveFrame();
    void UpdateOverlays();
    void SendHint(int hint);

    DMHangingProtocolMonitorViewPort viewPort;
    std::optional<std::pair<std::size_t, std::size_t>> place; // monitor and position in the hanging protocol

    std::weak_ptr<DMDisplaySet> displaySet;
    std::size_t framesTaken = 0; // of the display set, in the order in which they came
    DMNavigatableFrameList frames;
    bool hasNavigated = false;
    std::map<std::weak_ptr<DMDisplaySet>, DMDisplaySetPresentation, std::owner_less<>> formerPresentations;

    DMPresentationStateManager state;
    DMPixelManager pixels{state, *this};
};
