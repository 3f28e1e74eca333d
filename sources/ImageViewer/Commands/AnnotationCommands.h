#pragma once

#include "ImageViewer/Commands/ViewportCommands.h"

#include <QTimer>

#include <string>
#include <vector>

class DMAnnotation;
class DMAnnotationsOverlay;
class ShownFrame;
struct DrawingTool;

// Draws, measures, reshapes and deletes on the picture, and has the archive keep it.
//
// A drawing tool is armed for all viewports at once, unless it is made for what one of them shows. Its clicks are
// collected in one of them until they make an annotation.
class AnnotationCommands : public ViewportCommands {
public:
    explicit AnnotationCommands(DMFrameView& view);

    void SaveChanges() override;
    void OnLeavingFrame() override;
    void OnFrameChanged() override;
    void OnUpdate(int hint, platform::Payload* payload) override;
    std::unique_ptr<MouseTool> TakeMouse(Qt::MouseButton button, POINT point, Qt::KeyboardModifiers modifiers) override;
    bool Hover(POINT point) override;
    std::optional<QCursor> GetCursor() const override;
    bool IsUnderWay() const override;
    void Abandon() override;
    void Paint(QPainter& painter) const override;

    DMAnnotationsOverlay* GetOverlay() const;           // null without a frame, or while its annotations are hidden
    DMAnnotation* FindAnnotationAt(POINT point) const;  // null: none is seen there
    void Add(std::unique_ptr<DMAnnotation> annotation); // to the frame that is shown

    void ArmHere(const DrawingTool& tool); // for one annotation on the frame that is shown
    bool IsArmed(unsigned command) const;
    // In pixels of the viewport, as the mouse has them
    void AddClick(POINT point, bool staysArmed);
    DMAnnotation* GetSelected() const { return selected; }
    void Select(DMAnnotation* annotation);
    bool IsSelected(const DMAnnotation& annotation) const { return selected == &annotation; } // else it may be gone
    void OnReshaped();                                                                        // while the user drags it
    void PutDown();              // the selected one, which is drawn where he has dragged it
    void OnAnnotationsChanged(); // of the frame that is shown

private:
    const platform::CommandMap& GetCommandMap() const override;

    void ShowAnnotations();
    void OnArm(unsigned id);
    void OnUpdateArm(platform::CommandState& state);
    void OnClear(unsigned id);
    void OnUpdateClear(platform::CommandState& state);
    void OnDelete();
    void OnUpdateDelete(platform::CommandState& state);
    void Remove(unsigned id, const std::vector<DMAnnotation*>& annotations); // by this command

    const DrawingTool* GetArmedTool() const; // null: the mouse draws nothing in this viewport
    void StopDrawingHere();
    void TellWhatToDo(const DrawingTool& tool, std::size_t clicksBefore) const;
    void Finish(const DrawingTool& tool, bool staysArmed);
    void Calibrate(const DMAnnotation& known);
    std::optional<double> AskForLength(double pixels, const ShownFrame& drawnOn);
    void SaveChangesSoon();
    void OnUserRests();
    int GetTolerance() const;  // in the coordinates of annotations
    SIZE GetImageSize() const; // likewise
    int GetFrameNumber() const;

    POINT pointer;                    // in the coordinates of annotations
    DMAnnotation* selected = nullptr; // of the frame that is shown, as are the next two
    DMAnnotation* hot = nullptr;
    const DMAnnotation* beingMeasured = nullptr; // while the user tells its true length
    bool isChanged = false;
    QTimer rest;
};
