#pragma once

#include "ImageViewer/Commands/ViewportCommands.h"

class AnnotationCommands;
class DMCupWearMeasurementAnnotation;
class DMOrthoProsthesisAnnotation;
class DMOrthoTemplateAnnotation;
class DMOrthoTemplateData;
class DMTotalHipMeasurementAnnotation;
struct DrawingTool;

// Measures hips and the wear of their prostheses, and plans new ones with templates. Each reader measures an image
// once.
class OrthoCommands : public ViewportCommands {
public:
    OrthoCommands(DMFrameView& view, AnnotationCommands& annotations)
        : ViewportCommands(view), annotations(annotations) {}

    // Of the frame that is shown: the only one, or the selected one where another reader has measured it, too.
    DMTotalHipMeasurementAnnotation* GetTotalHipMeasurement() const;
    DMCupWearMeasurementAnnotation* GetCupWearMeasurement() const;
    bool IsMeasured(unsigned command) const;
    const DMOrthoTemplateAnnotation* GetSelectedTemplate() const;
    DMOrthoProsthesisAnnotation* GetSelectedProsthesis() const;

    // Gives the selected prosthesis this component, 0 or 1. When none of the same joint is selected, it begins a new
    // one with it in the middle of the viewport.
    void PlaceProsthesisTemplate(const DMOrthoTemplateData& data, int component);
    void ReleaseSelectedAnnotation();

    std::unique_ptr<MouseTool> TakeMouse(Qt::MouseButton button, POINT point, Qt::KeyboardModifiers modifiers) override;

private:
    const platform::CommandMap& GetCommandMap() const override;
    void OnMeasure(unsigned id);
    void OnUpdateMeasure(platform::CommandState& state);
    DrawingTool MakeTool(unsigned command) const;

    AnnotationCommands& annotations;
};
