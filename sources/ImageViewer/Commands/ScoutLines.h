#pragma once

#include "ImageViewer/Commands/ViewportCommands.h"
#include "StudyDataModel/Images/DMNavigatableFrameList.h"

#include <memory>
#include <string>

class DMDisplaySet;
class DMScoutLinesOverlay;
struct DMDisplaySetHint;

// Shows on the picture of a localizer where the slices of another viewport lie, and goes to the slice whose line the
// user drags.
class ScoutLines : public ViewportCommands {
public:
    explicit ScoutLines(DMFrameView& view);
    ~ScoutLines() override;

    void OnFrameChanged() override;
    void OnUpdate(int hint, platform::Payload* payload) override;
    std::unique_ptr<MouseTool> TakeMouse(Qt::MouseButton button, POINT point, Qt::KeyboardModifiers modifiers) override;

    void GoToLineAt(POINT point); // the nearest one, and its slice
    bool IsOnLine(POINT point) const;

private:
    void ShowLinesOf(const DMDisplaySetHint& hint);
    void TakeNewSlices();
    void Rebuild();
    bool CrossesCurrentSlice() const;
    void MoveTo(const DMFrame& slice);
    void HighlightCurrentSlice();
    int GetTolerance() const;

    std::weak_ptr<DMDisplaySet> displaySet; // of the slices
    std::string series;
    DMNavigatableFrameList slices;
    std::size_t slicesTaken = 0; // of the display set, in the order in which they came
    std::shared_ptr<DMScoutLinesOverlay> overlay;
};
