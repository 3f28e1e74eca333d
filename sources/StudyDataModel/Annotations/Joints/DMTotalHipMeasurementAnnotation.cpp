#include "StudyDataModel/Annotations/Joints/DMTotalHipMeasurementAnnotation.h"

#include "LumedraInfrastructure/Values/Conversions.h"
#include "StudyDataModel/Images/PatientOrientation.h"

#include <algorithm>

namespace {

std::optional<double> Subtract(std::optional<double> from, std::optional<double> value) {
    return from && value ? std::optional(*from - *value) : std::nullopt;
}

Circle CircleAround(std::span<const POINT, 2> points) {
    return {points[0], DMAnnotation::Distance(points[0], points[1])};
}

} // namespace

DMTotalHipMeasurementAnnotation::Side::Side(std::span<const POINT, 2> circle, std::span<const POINT, 5> axisPoints,
                                            POINT landmark)
    : centre(CircleAround(circle), true),
      axis({axisPoints[0], axisPoints[1], axisPoints[2], axisPoints[3]}, axisPoints[4], true),
      offset({}, {}, true),
      medialDistance({}, {}, true),
      d1({}, {}, true),
      d2({}, {}, landmark, true) {
    centre.SetCentreMark(true);
    medialDistance.SetLabelText("MD");
    d1.SetLabelText("D1");
    d2.SetLabelText("D2");
}

DMTotalHipMeasurementAnnotation::DMTotalHipMeasurementAnnotation(const TotalHipLandmarks& landmarks,
                                                                 const DMCalibrationInfo& calibration)
    : DMTotalHipMeasurementAnnotation(landmarks.PlaceShapes(), calibration) {}

DMTotalHipMeasurementAnnotation::DMTotalHipMeasurementAnnotation(const TotalHipPoints& points,
                                                                 const DMCalibrationInfo& calibration)
    : DMCompositeMeasurementAnnotation(AnnotationType::TotalHipMeasurement, true),
      referenceLine(points[0], points[1], true),
      right(std::span(points).subspan<2, 2>(), std::span(points).subspan<6, 5>(), points[16]),
      left(std::span(points).subspan<4, 2>(), std::span(points).subspan<11, 5>(), points[17]),
      parts{{{&referenceLine, "Horizontal and Medial Reference Line", true},
             {&left.centre, "Center of Rotation", true},
             {&right.centre, "Center of Rotation", true},
             {&left.axis, "Longitudinal Axis", true},
             {&right.axis, "Longitudinal Axis", true},
             {&left.d2, "Left Leg D2"},
             {&right.d2, "Right Leg D2"},
             {&left.offset, "Left Leg Offset"},
             {&right.offset, "Right Leg Offset"},
             {&left.d1, "Left Leg D1"},
             {&right.d1, "Right Leg D1"},
             {&right.medialDistance, "Right Leg Distance to Medial Line"},
             {&left.medialDistance, "Left Leg Distance to Medial Line"}}} {
    for (DMAnnotation* shape : std::initializer_list<DMAnnotation*>{&referenceLine, &right.centre, &left.centre,
                                                                    &right.axis, &left.axis, &right.d2, &left.d2})
        AddShape(shape);
    for (Side* side : {&right, &left})
        for (DMAnnotation* distance : {&side->offset, &side->medialDistance, &side->d1})
            AddChild(distance);
    SetCalibration(calibration);
    FollowShapes();
}

std::unique_ptr<DMAnnotation> DMTotalHipMeasurementAnnotation::ReadRecord(const AnnotationRecord& record) {
    TotalHipPoints points = record.ReadPoints<18>();
    RenewUntouchedAxes(points);
    return std::make_unique<DMTotalHipMeasurementAnnotation>(points, DMCalibrationInfo());
}

void DMTotalHipMeasurementAnnotation::WriteRecord(std::string& records, const RecordCoordinates& coordinates) const {
    std::vector<POINT> points = referenceLine.GetAdjustmentPoints();
    for (const Side* side : {&right, &left}) {
        points.push_back(side->centre.GetCentre());
        points.push_back(side->centre.GetAdjustmentPoint(0));
    }
    for (const Side* side : {&right, &left})
        points.insert(points.end(), side->axis.GetAdjustmentPoints().begin(), side->axis.GetAdjustmentPoints().end());
    for (const Side* side : {&right, &left})
        points.push_back(side->d2.GetAdjustmentPoint(0));
    AnnotationRecord::Append(records, 'H', points, coordinates);
}

std::string DMTotalHipMeasurementAnnotation::GetPatientOrientation() const {
    const POINT centre = right.centre.GetCentre(), otherCentre = left.centre.GetCentre();
    const POINT femur = Midpoint(right.axis.GetAdjustmentPoint(0), right.axis.GetAdjustmentPoint(1));
    return MakePatientOrientation(PointToPointF({otherCentre.x - centre.x, otherCentre.y - centre.y}),
                                  PointToPointF({femur.x - centre.x, femur.y - centre.y}));
}

void DMTotalHipMeasurementAnnotation::ApplyCalibration() {
    for (Side* side : {&right, &left}) {
        for (DMMeasurementAnnotation* distance : std::initializer_list<DMMeasurementAnnotation*>{
                 &side->offset, &side->medialDistance, &side->d1, &side->d2})
            distance->SetCalibration(GetCalibration());
    }
    MeasureShapes(); // what lies at right angles depends on the shape of the pixels
}

void DMTotalHipMeasurementAnnotation::MeasureShapes() {
    MeasureSide(right);
    MeasureSide(left);
}

void DMTotalHipMeasurementAnnotation::MeasureSide(Side& side) {
    const DMCalibrationInfo& calibration = GetCalibration();
    const POINT centre = side.centre.GetCentre();
    const auto footOn = [&](POINT lineStart, POINT lineEnd) {
        return DMPerpendicularLengthMeasurementAnnotation::FindFoot(lineStart, lineEnd, centre, calibration);
    };
    const DMParallelAnnotation& axis = side.axis.GetAxis();
    const DMPerpendicularAnnotation& reference = referenceLine.GetLines();
    const bool hasOffset = side.axis.IsFitted(); // else there is nothing to be seen of it
    side.offset.SetPoints(hasOffset ? footOn(axis.GetSecondLineStart(), axis.GetSecondLineEnd()) : centre, centre);
    side.offset.SetLabelText(hasOffset ? "Offset" : "");
    side.medialDistance.SetPoints(footOn(reference.GetSecondLineStart(), reference.GetSecondLineEnd()), centre);
    side.d1.SetPoints(footOn(reference.GetFirstLineStart(), reference.GetFirstLineEnd()), centre);

    const DMVector2d pixel = calibration.GetPixelSize();
    constexpr double length = 1000; // of a line whose direction is not lost when its ends are rounded
    const DMVector2d along = GetDirection(side).value_or(DMVector2d(0, 1)).Scaled(length);
    const DMVector2d across(-along.y / pixel.x, along.x / pixel.y);
    side.d2.SetPoints(centre, (DMVector2d(centre) + across).Round(), side.d2.GetAdjustmentPoint(0));
}

DMAnnotation* DMTotalHipMeasurementAnnotation::FindPart(POINT point, int tolerance, const TextPlaces& texts) const {
    const auto isHit = [&](const Part& part) {
        // Of these only the landmark can be grabbed.
        const bool isLeg = part.annotation == &left.d2 || part.annotation == &right.d2;
        return isLeg ? part.annotation->IsOnAdjustmentPoint(point)
                     : part.annotation->HitTestAnnotation(point, tolerance, texts) != nullptr;
    };
    const auto found = std::ranges::find_if(parts, isHit);
    return found == parts.end() ? nullptr : found->annotation;
}

const DMTotalHipMeasurementAnnotation::Part* DMTotalHipMeasurementAnnotation::GetNamedHitPart() const {
    const auto found = std::ranges::find(parts, GetHitPart(), &Part::annotation);
    return found == parts.end() ? nullptr : &*found;
}

bool DMTotalHipMeasurementAnnotation::IsMovable() const {
    const Part* part = GetNamedHitPart();
    return part && part->isMovable;
}

std::string DMTotalHipMeasurementAnnotation::GetToolTipText() const {
    const Part* part = GetNamedHitPart();
    return part ? part->name : "";
}

std::optional<DMVector2d> DMTotalHipMeasurementAnnotation::GetDownwards() const {
    const DMVector2d horizontal =
        GetCalibration().Measure(referenceLine.GetAdjustmentPoint(0), referenceLine.GetAdjustmentPoint(1));
    if (horizontal.Length() == 0)
        return std::nullopt;
    DMVector2d down(-horizontal.y, horizontal.x);
    down.Normalize();
    const POINT femur = Midpoint(right.axis.GetAdjustmentPoint(0), right.axis.GetAdjustmentPoint(1));
    const bool isUpwards = down.Dot(GetCalibration().Measure(right.centre.GetCentre(), femur)) < 0;
    return isUpwards ? down.Scaled(-1) : down;
}

// Legs can only be compared when both are measured in the same way: straight down until both shafts are known.
std::optional<DMVector2d> DMTotalHipMeasurementAnnotation::GetDirection(const Side& side) const {
    if (!right.axis.IsFitted() || !left.axis.IsFitted())
        return GetDownwards();
    const auto& points = side.axis.GetAdjustmentPoints();
    DMVector2d along = GetCalibration().Measure(Midpoint(points[0], points[1]), Midpoint(points[2], points[3]));
    along.Normalize();
    return along.Length() == 0 ? std::nullopt : std::optional(along);
}

std::optional<double> DMTotalHipMeasurementAnnotation::GetOffset(const Side& side) {
    return side.axis.IsFitted() ? std::optional(side.offset.GetLength()) : std::nullopt;
}

std::optional<double> DMTotalHipMeasurementAnnotation::GetCentreHeight(const Side& side) const {
    const auto down = GetDownwards();
    if (!down)
        return std::nullopt;
    return down->Dot(GetCalibration().Measure(referenceLine.GetAdjustmentPoint(0), side.centre.GetCentre()));
}

std::optional<double> DMTotalHipMeasurementAnnotation::GetLegLength(const Side& side) const {
    const auto down = GetDownwards(), along = GetDirection(side);
    if (!down || !along || along->Dot(*down) == 0)
        return std::nullopt;
    const double length = along->Dot(GetCalibration().Measure(side.centre.GetCentre(), side.d2.GetAdjustmentPoint(0)));
    return along->Dot(*down) < 0 ? -length : length;
}

std::optional<double> DMTotalHipMeasurementAnnotation::GetCentreHeightDifference() const {
    return Subtract(GetLeftCentreHeight(), GetRightCentreHeight());
}

std::optional<double> DMTotalHipMeasurementAnnotation::GetLegLengthDifference() const {
    return Subtract(GetLeftLegLength(), GetRightLegLength());
}

std::optional<double> DMTotalHipMeasurementAnnotation::GetTotalDifference() const {
    const auto height = GetCentreHeightDifference();
    const auto length = GetLegLengthDifference();
    return height && length ? std::optional(*height + *length) : std::nullopt;
}
