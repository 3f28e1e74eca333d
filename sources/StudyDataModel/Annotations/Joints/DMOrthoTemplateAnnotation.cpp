#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateAnnotation.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Values/Conversions.h"
#include "StudyDataModel/Images/PatientOrientation.h"
#include "StudyDataModel/Looks/DMFrameViewSetting.h"

#include <algorithm>
#include <numbers>
#include <numeric>

DMOrthoTemplateAnnotation::DMOrthoTemplateAnnotation(DMOrthoProsthesisAnnotation& owner,
                                                     DMOrthoTemplateData templateData, bool mirrored)
    : DMMeasurementAnnotation(AnnotationType::OrthoTemplate, true), prosthesis(owner), data(std::move(templateData)) {
    SetAdjustable(false);
    turn.SetMirrorFlag(mirrored);
    BuildPolygons();
}

void DMOrthoTemplateAnnotation::SetTemplateData(DMOrthoTemplateData templateData) {
    const bool areBothForJoint = data.GetOutline().rotationPoint && templateData.GetOutline().rotationPoint;
    const PointF formerPlace = GetPlace(areBothForJoint);
    data = std::move(templateData);
    BuildPolygons();
    MoveFrom(GetPlace(areBothForJoint), formerPlace);
}

// The first calibration tells how large the template is that has been read; a later one corrects what the user sees.
void DMOrthoTemplateAnnotation::Calibrate(const DMCalibrationInfo& calibration) {
    const bool isSeen = IsCalibratedInLength(), isForJoint = data.GetOutline().rotationPoint.has_value();
    position = PointToPointF(GetPosition()); // as other readers know it, who are to find it at the same place
    const PointF formerPlace = GetPlace(isForJoint);
    SetCalibration(calibration);
    ApplyCalibration();
    if (isSeen)
        MoveFrom(GetPlace(isForJoint), formerPlace);
}

PointF DMOrthoTemplateAnnotation::GetPlace(bool ofJoint) const {
    return ofJoint ? TemplateToImage(*data.GetOutline().rotationPoint) : PointToPointF(centre);
}

void DMOrthoTemplateAnnotation::MoveFrom(PointF from, PointF to) {
    position = {position.x + to.x - from.x, position.y + to.y - from.y};
    ApplyCalibration();
}

void DMOrthoTemplateAnnotation::BuildPolygons() {
    for (const auto& polygon : polygons)
        RemoveChild(polygon.get());
    polygons.clear();
    for (const DMOrthoPolygonData& outline : data.GetOutline().polygons) {
        polygons.push_back(std::make_unique<DMPolygonAnnotation>(TemplateToImage(outline), true));
        AddChild(polygons.back().get());
    }
    Recalculate();
    UpdateCentre();
}

void DMOrthoTemplateAnnotation::RebuildPolygonPoints() {
    for (std::size_t index = 0; index < polygons.size(); ++index)
        polygons[index]->SetPoints(TemplateToImage(data.GetOutline().polygons[index]));
}

void DMOrthoTemplateAnnotation::UpdateCentre() {
    const RECT rect = GetBoundingRect();
    centre = polygons.empty() ? GetPosition()
                              : POINT{std::midpoint(rect.left, rect.right), std::midpoint(rect.top, rect.bottom)};
}

PointF DMOrthoTemplateAnnotation::TemplateToImage(POINT point) const {
    const DMVector2d pixel = GetCalibration().GetPixelSize();
    const PointF millimetres =
        turn.ImageToDisplay({static_cast<float>(point.x) / 100, static_cast<float>(point.y) / 100});
    return {static_cast<float>(position.x + millimetres.x / pixel.x),
            static_cast<float>(position.y + millimetres.y / pixel.y)};
}

std::vector<POINT> DMOrthoTemplateAnnotation::TemplateToImage(const DMOrthoPolygonData& polygon) const {
    std::vector<POINT> points;
    for (const POINT point : polygon)
        points.push_back(PointFToPoint(TemplateToImage(point)));
    return points;
}

POINT DMOrthoTemplateAnnotation::GetPosition() const {
    return PointFToPoint(position);
}

void DMOrthoTemplateAnnotation::SetPlacement(POINT place, float angle) {
    turn.SetAngle(angle);
    position = PointToPointF(place);
    ApplyCalibration();
}

void DMOrthoTemplateAnnotation::CentreAt(POINT point) {
    Move(point.x - centre.x, point.y - centre.y);
}

void DMOrthoTemplateAnnotation::StandUprightIn(const DMTransformation& picture) {
    const float angle = picture.GetAngle();
    SetPlacement(GetPosition(), turn.IsMirrored() || angle == 0 ? angle : 360 - angle);
}

// From the front, templates are drawn with the patient's left on the right.
std::string DMOrthoTemplateAnnotation::GetPatientOrientation() const {
    if (data.GetId().imageOrientation != OrthoImageOrientation::AP)
        return "";
    return MakePatientOrientation(turn.ImageToDisplay({1, 0}), turn.ImageToDisplay({0, 1})); // about the origin
}

bool DMOrthoTemplateAnnotation::IsCalibratedInLength() const {
    return GetCalibration().IsCalibrated() && !GetCalibration().noLengthUnit;
}

void DMOrthoTemplateAnnotation::BeginRotation() {
    startAngle = GetAngle();
    const DMVector2d pixel = GetCalibration().GetPixelSize();
    startOffset = DMVector2d((position.x - static_cast<float>(centre.x)) * pixel.x,
                             (position.y - static_cast<float>(centre.y)) * pixel.y);
    SetOutlined(false);
}

void DMOrthoTemplateAnnotation::Rotate(POINT anchor, POINT current) {
    const DMCalibrationInfo& calibration = GetCalibration();
    const double radians = calibration.Measure(centre, anchor).SignedAngle(calibration.Measure(centre, current));
    const auto degrees = static_cast<float>(radians * 180 / std::numbers::pi);
    // Behind the mirror it turns the other way.
    float angle = startAngle + (turn.IsMirrored() ? -degrees : degrees);
    if (angle < 0)
        angle += 360;
    turn.SetAngle(angle < 360 ? angle : angle - 360);

    const DMVector2d pixel = calibration.GetPixelSize();
    DMVector2d offset = startOffset;
    offset.Rotate(radians);
    position = {static_cast<float>(centre.x + offset.x / pixel.x), static_cast<float>(centre.y + offset.y / pixel.y)};
    RebuildPolygonPoints();
}

void DMOrthoTemplateAnnotation::EndRotation() {
    SetOutlined(DMFrameViewSetting::GetCurrent().overlayOutlining);
}

void DMOrthoTemplateAnnotation::WriteRecord(std::string&, const RecordCoordinates&) const {
    throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "Save is not implemented\n"); // the prosthesis is stored
}

bool DMOrthoTemplateAnnotation::HitTest(POINT point, int tolerance) const {
    return IsCalibratedInLength() &&
           std::ranges::any_of(polygons, [&](const auto& polygon) { return polygon->HitTest(point, tolerance); });
}

void DMOrthoTemplateAnnotation::Move(int dx, int dy) {
    position = {position.x + static_cast<float>(dx), position.y + static_cast<float>(dy)};
    centre = {centre.x + dx, centre.y + dy};
    RebuildPolygonPoints();
}

std::function<void()> DMOrthoTemplateAnnotation::KeepShape() {
    const auto findJoint = [this] {
        return data.GetOutline().rotationPoint ? std::optional(GetPlace(true)) : std::nullopt;
    };
    return [=, this, formerData = data, formerTurn = turn, formerPosition = position, formerCentre = centre,
            formerJoint = findJoint()] {
        if (formerData.GetId() != data.GetId()) {
            data = formerData;
            BuildPolygons();
        }
        turn = formerTurn;
        position = formerPosition;
        centre = formerCentre;
        RebuildPolygonPoints();
        if (const auto joint = findJoint(); joint && formerJoint)
            MoveFrom(*joint, *formerJoint); // it may have got another size since
    };
}

RECT DMOrthoTemplateAnnotation::GetBoundingRect() const {
    RECT rect;
    for (const auto& polygon : polygons)
        rect = Unite(rect, polygon->GetBoundingRect());
    return rect;
}

// It has no outline while it is dragged.
void DMOrthoTemplateAnnotation::SetTextOffset(POINT offset) {
    SetOutlined(false);
    DMMeasurementAnnotation::SetTextOffset(offset);
}

void DMOrthoTemplateAnnotation::ResetTextOffset() {
    SetOutlined(DMFrameViewSetting::GetCurrent().overlayOutlining);
    DMMeasurementAnnotation::ResetTextOffset();
}

void DMOrthoTemplateAnnotation::ApplyCalibration() {
    RebuildPolygonPoints();
    UpdateCentre();
}
