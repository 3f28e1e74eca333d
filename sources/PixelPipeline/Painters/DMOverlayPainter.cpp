#include "PixelPipeline/Painters/DMOverlayPainter.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Annotations/DMFixedTextAnnotation.h"
#include "StudyDataModel/Annotations/DMOverlay.h"
#include "StudyDataModel/Annotations/DMScoutLineAnnotation.h"
#include "StudyDataModel/Annotations/Joints/DMCupWearMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Joints/DMHipMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoProsthesisAnnotation.h"
#include "StudyDataModel/Annotations/Joints/DMTotalHipMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMAngleMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMCalibrateMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMCircleMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMRatioMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMRectAreaMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMArrowAnnotation.h"
#include "StudyDataModel/Looks/DMViewPortPresentationState.h"

#include <algorithm>
#include <functional>
#include <map>
#include <vector>

namespace {

using Painter = DMOverlayPainter;

void PaintArrowHead(Painter& painter, const DMArrowHeadAnnotation& head) {
    painter.DrawLine(head.GetFirstBarb());
    painter.DrawLine(head.GetSecondBarb());
}

void PaintArrow(Painter& painter, const DMArrowAnnotation& arrow) {
    painter.DrawOtherLine(arrow);
    PaintArrowHead(painter, arrow.GetHead());
}

void PaintScoutLine(Painter& painter, const DMScoutLineAnnotation& scoutLine) {
    for (const DMLineAnnotation* side : scoutLine.GetSides())
        painter.DrawLine(*side);
    painter.DrawLine(scoutLine.GetCut());
}

void PaintMediaReferenceLine(Painter& painter, const DMMediaReferenceLineAnnotation& reference) {
    painter.DrawParallel(reference.GetLines());
}

void PaintLongitudinalAxis(Painter& painter, const DMLongitudinalAxisAnnotation& axis) {
    painter.DrawLine(axis.GetFirstLine());
    painter.DrawLine(axis.GetSecondLine());
    painter.DrawParallel(axis.GetAxis());
}

void PaintPolygon(Painter& painter, const DMPolygonAnnotation& polygon) {
    const DMPolygonAnnotation* const polygons[] = {&polygon};
    painter.DrawPolygons(polygons);
}

void PaintOrthoTemplate(Painter& painter, const DMOrthoTemplateAnnotation& outline) {
    if (!outline.IsCalibratedInLength())
        return;
    std::vector<const DMPolygonAnnotation*> polygons;
    for (const auto& polygon : outline.GetPolygons())
        polygons.push_back(polygon.get());
    painter.DrawPolygons(polygons);
}

void PaintOrthoProsthesis(Painter& painter, const DMOrthoProsthesisAnnotation& prosthesis) {
    for (int index = 0; index < prosthesis.GetComponentCount(); ++index)
        if (const auto* component = prosthesis.GetComponent(index); component && component->IsSelectable())
            PaintOrthoTemplate(painter, *component);
}

void PaintAngle(Painter& painter, const DMAngleMeasurementAnnotation& angle) {
    painter.DrawOtherLine(angle.GetFirstLine());
    painter.DrawOtherLine(angle.GetSecondLine());
    if (angle.GetSpan())
        painter.DrawAngleBetweenLines(angle);
    else
        painter.DrawText(angle.GetLabel());
}

void PaintRatio(Painter& painter, const DMRatioMeasurementAnnotation& ratio) {
    painter.DrawOtherLine(ratio.GetFirstLine());
    painter.DrawOtherLine(ratio.GetSecondLine());
    painter.DrawText(ratio.GetLabel());
}

void PaintLength(Painter& painter, const DMLengthMeasurementAnnotation& length) {
    painter.DrawLine(length.GetLine());
    PaintArrowHead(painter, length.GetFirstArrowHead());
    PaintArrowHead(painter, length.GetSecondArrowHead());
    painter.DrawNumber(length.GetLabel(), length.GetLine());
}

void PaintCalibration(Painter& painter, const DMCalibrateMeasurementAnnotation& calibration) {
    painter.DrawLine(calibration.GetLine());
    painter.DrawNumber(calibration.GetLabel(), calibration.GetLine());
}

void PaintCircleMeasurement(Painter& painter, const DMCircleMeasurementAnnotation& measurement) {
    painter.DrawCircle(measurement.GetCircle());
    painter.DrawText(measurement.GetLabel());
}

void PaintRectArea(Painter& painter, const DMRectAreaMeasurementAnnotation& area) {
    painter.DrawRectangle(area.GetRectangle());
    painter.DrawText(area.GetLabel());
}

void PaintHip(Painter& painter, const DMHipMeasurementAnnotation& hip) {
    for (int index = 0; index < 3; ++index)
        painter.DrawOtherLine(hip.GetLine(index));
    painter.DrawText(hip.GetFirstLabel());
    painter.DrawText(hip.GetSecondLabel());
}

void PaintTotalHip(Painter& painter, const DMTotalHipMeasurementAnnotation& hips) {
    PaintMediaReferenceLine(painter, hips.GetReferenceLine());
    for (const auto* side : {&hips.GetLeftSide(), &hips.GetRightSide()}) {
        painter.DrawCircle(side->centre);
        PaintLongitudinalAxis(painter, side->axis);
        for (const auto* length : {&side->offset, &side->medialDistance, &side->d1, &side->d2.GetLengthMeasurement()})
            PaintLength(painter, *length);
    }
}

// The part of the circle that the opening line cuts off is only thought.
void PaintCupCircle(Painter& painter, const DMCupWearMeasurementAnnotation& wear) {
    painter.DrawLine(*wear.GetCupOpeningLine());
    if (const auto opening = wear.GetCupOpeningPoints())
        painter.DrawArc(*wear.GetCupCircle(), opening->first, opening->second);
    else
        painter.DrawCircle(*wear.GetCupCircle());
}

void PaintCupWear(Painter& painter, const DMCupWearMeasurementAnnotation& wear) {
    if (wear.HasCupEllipse()) {
        painter.DrawBestEllipse(*wear.GetHeadEllipse());
        painter.DrawBestEllipse(*wear.GetCupEllipse());
    } else {
        painter.DrawCircle(*wear.GetHeadCircle());
        if (wear.GetCupOpeningLine())
            PaintCupCircle(painter, wear);
        else
            painter.DrawCircle(*wear.GetCupCircle()); // the user has yet to draw the line
    }
    PaintLength(painter, wear.GetWearLine());
}

// What an operation paints
template <class Annotation>
const Annotation* GetSubject(void (Painter::*)(const Annotation&));
template <class Annotation>
const Annotation* GetSubject(void (*)(Painter&, const Annotation&));

template <auto operation>
void Paint(Painter& painter, const DMAnnotation& annotation) {
    const auto* subject = dynamic_cast<decltype(GetSubject(operation))>(&annotation);
    if (!subject)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Invalid pointer.\n");
    std::invoke(operation, painter, *subject);
}

// Types that are missing are not to be seen, or only as parts of others.
const std::map<AnnotationType, void (*)(Painter&, const DMAnnotation&)> operations{
    {AnnotationType::ScoutLine, Paint<PaintScoutLine>},
    {AnnotationType::Line, Paint<&Painter::DrawOtherLine>},
    {AnnotationType::ExtendedLine, Paint<&Painter::DrawOtherLine>},
    {AnnotationType::Arrow, Paint<PaintArrow>},
    {AnnotationType::Circle, Paint<&Painter::DrawCircle>},
    {AnnotationType::Rectangle, Paint<&Painter::DrawRectangle>},
    {AnnotationType::Text, Paint<&Painter::DrawText>},
    {AnnotationType::FixedText, Paint<&Painter::DrawText>},
    {AnnotationType::Polygon, Paint<PaintPolygon>},
    {AnnotationType::OrthoTemplate, Paint<PaintOrthoTemplate>},
    {AnnotationType::MediaReferenceLine, Paint<PaintMediaReferenceLine>},
    {AnnotationType::Perpendicular, Paint<&Painter::DrawParallel>},
    {AnnotationType::LongitudinalAxis, Paint<PaintLongitudinalAxis>},
    {AnnotationType::Ellipse, Paint<&Painter::DrawBestEllipse>},
    {AnnotationType::Parallel, Paint<&Painter::DrawParallel>},
    {AnnotationType::OrthoProsthesis, Paint<PaintOrthoProsthesis>},
    {AnnotationType::AngleMeasurement, Paint<PaintAngle>},
    {AnnotationType::LengthMeasurement, Paint<PaintLength>},
    {AnnotationType::CurveMeasurement, Paint<PaintCircleMeasurement>},
    {AnnotationType::CalibrateCircleMeasurement, Paint<PaintCircleMeasurement>},
    {AnnotationType::CalibrateMeasurement, Paint<PaintCalibration>},
    {AnnotationType::RectAreaMeasurement, Paint<PaintRectArea>},
    {AnnotationType::CircAreaMeasurement, Paint<PaintCircleMeasurement>},
    {AnnotationType::CupWearMeasurement, Paint<PaintCupWear>},
    {AnnotationType::TotalHipMeasurement, Paint<PaintTotalHip>},
    {AnnotationType::RatioMeasurement, Paint<PaintRatio>},
    {AnnotationType::HipMeasurement, Paint<PaintHip>},
};

// A picture that moves with the mouse has none.
bool ShowsHandles(const DMAnnotation& annotation) {
    const int current = annotation.GetCurrentAdjustmentPoint();
    const bool isGrabbed = current >= 0 && current < annotation.GetAdjustmentPointCount();
    return annotation.IsAdjustable() && (annotation.IsHot() || isGrabbed) && annotation.GetTextOffset() == POINT{};
}

// Where there is little room, what comes first keeps its place: of the texts in the view those at its edges, and before
// what somebody has written on the image the numbers at their lines.
float GetRank(const DMAnnotation* annotation) {
    if (annotation->GetType() == AnnotationType::Text)
        return 1;
    const auto* const text = dynamic_cast<const DMFixedTextAnnotation*>(annotation);
    const float line = text ? text->GetRelativePosition().y : 0;
    return std::min(line, 1 - line);
}

} // namespace

void DMOverlayPainter::DrawOtherLine(const DMLineAnnotation& line) {
    DrawLine(line);
    NoteOtherLine(line);
}

void DMOverlayPainter::PaintOverlays(const std::vector<const DMOverlay*>& overlays) {
    for (const DMOverlay* const overlay : overlays) {
        std::vector<const DMAnnotation*> painted;
        for (const auto& annotation : overlay->GetAnnotationList())
            if (annotation->IsSelectable() && annotation->IsOnFrame(settings.state.GetFrameNumber()))
                painted.push_back(annotation.get());
        std::ranges::stable_sort(painted, {}, GetRank);
        for (const DMAnnotation* const annotation : painted)
            PaintParts(*annotation);
    }
    FinishTexts();
}

void DMOverlayPainter::PaintAnnotation(const DMAnnotation& annotation) {
    PaintParts(annotation);
    FinishTexts();
}

void DMOverlayPainter::PaintParts(const DMAnnotation& annotation) {
    if (const auto found = operations.find(annotation.GetType()); found != operations.end())
        found->second(*this, annotation);
    if (ShowsHandles(annotation))
        DrawAdjustmentPoints(annotation);
}
