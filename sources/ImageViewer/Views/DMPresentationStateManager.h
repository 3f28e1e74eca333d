#pragma once

#include "PixelPipeline/DMPipelineMediator.h"
#include "StudyDataModel/Images/DMFrame.h"
#include "StudyDataModel/Looks/DMViewPortPresentationState.h"

#include <memory>
#include <optional>

// The shown frame: which one a view shows now, and how. Whatever acts on the picture or tells of it asks here. Points
// and sizes are pixels of the viewport, which is the view without its border.
class DMPresentationStateManager : public DMViewPortPresentationState {
public:
    DMPresentationStateManager() = default;
    explicit DMPresentationStateManager(const DMFrame& frame) { SetFrame(frame); }

    // Takes over how a viewport shows its images: frames without a state of their own begin like this. What belongs to
    // the view and to its frame stays.
    void Assign(const DMViewPortPresentationState& state);
    // Takes up again how images were looked at before. A stack gets its look back; other frames have states of their
    // own, or begin as assigned before.
    void Restore(const DMViewPortPresentationState& state);

    const DMFrame& GetFrame() const { return frame; } // not valid while none is shown
    // A frame of the same stack keeps the look, any other gets its own back, or begins anew. Throws for one that is not
    // loaded or cannot be shown: then the former frame stays.
    void SetFrame(const DMFrame& newFrame);
    void ReleaseFrame(); // and all that belongs to it; does not touch the image, which may be gone already
    DMPipelineMediator& GetMediator() { return *mediator; }
    const DMPipelineMediator& GetMediator() const { return *mediator; }
    void RenewMediator();                                    // after a change of the settings that it reads
    int GetMediatorNumber() const { return mediatorNumber; } // each mediator has another one
    // False when the window was impossible. Then it is logged, and the default window of the frame takes its place.
    bool ValidateWindowLevel();
    bool ShowsWindowOfImage() const;  // which each slice of a stack has, until the user chooses one
    DMWindowLevel GetWindowOfImage(); // the default one when it has none stored
    // Whether this image has been missing so far to tell the default window.
    bool AwaitsWindowOf(const DMImage* image) const { return awaitedImage && awaitedImage == image; }

    // When it was turned elsewhere. One that is no longer turned lies as it was assigned to the viewport.
    void FollowTurnedImage();

    // To be called before the picture is drawn: finds the part of the image that the viewport shows, and puts the
    // position letters at its edges. Throws without a loaded image.
    void UpdateDisplayedImageArea();
    void PlacePositionLetters(); // where no text covers them

    POINT ToOverlayPoint(POINT point) const;           // in the coordinates of annotations
    POINT ToImagePoint(POINT point) const;             // the pixel under the pointer; it may lie outside the image
    std::optional<POINT> FindPixel(POINT point) const; // the same; none outside

private:
    bool IsScrolledTo(const DMFrame& newFrame) const;
    std::optional<DMImageTransformation> FindOrientationOfImage() const; // none: it lies as the viewport says
    void TakeOrientation(const DMImageTransformation& orientation);
    void SetMediator(std::unique_ptr<DMPipelineMediator> newMediator);
    friend void ApplyPresentationState(const DMViewPortPresentationState& state, DMPresentationStateManager& manager);

    DMFrame frame;
    std::unique_ptr<DMPipelineMediator> mediator = std::make_unique<DMPipelineMediator>(frame);
    int mediatorNumber = 0;
    const DMImage* awaitedImage = nullptr;                       // may have gone meanwhile
    DMWindowLevel preliminaryWindow{0, DMWindowLevel::NoWindow}; // until it comes
    DMViewPortPresentationState viewPort;                        // as it was assigned
    std::optional<DMViewPortPresentationState> restored;         // for the next frame
    bool startsAnew = true;                                      // the next frame does not follow the one before
};

// Gives the frame of the manager the look that the state remembers. Which overlays are shown stays as it is in the
// view.
void ApplyPresentationState(const DMViewPortPresentationState& state, DMPresentationStateManager& manager);
