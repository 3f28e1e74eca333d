#pragma once

#include "Platform/Commands/CommandTarget.h"

#include <vector>

class DMDicomTreeElement;
class DMFrameViewBase;
class DMImage;
class DMImageViewerFrameWnd;

// The programs of other makers that an image viewer starts for the images: one that shows volumes, and one for reviews.
class ViewerPrograms : public platform::CommandTarget {
public:
    explicit ViewerPrograms(DMImageViewerFrameWnd& frame) : frame(frame) {}

private:
    const platform::CommandMap& GetCommandMap() const override;
    void StartSelected3DViewer();
    void OnUpdateStartSelected3DViewer(platform::CommandState& state);
    void OnReview();
    void OnUpdateReview(platform::CommandState& state);

    std::vector<DMImage*> ChooseImages() const; // none: the user does not want them
    DMFrameViewBase* FindActiveView() const;    // null when it shows no image

    DMImageViewerFrameWnd& frame;
};
