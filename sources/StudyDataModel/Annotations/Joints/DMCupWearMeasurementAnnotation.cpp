#include "StudyDataModel/Annotations/Joints/DMCupWearMeasurementAnnotation.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Images/DMTransformation.h"

#include <cmath>

namespace {

template <class Shape>
void CheckShape(const Shape& shape, const char* message) {
    if (!shape.IsValid())
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, message);
}

} // namespace

DMCupWearMeasurementAnnotation::DMCupWearMeasurementAnnotation(const DMCalibrationInfo& calibration)
    : DMCompositeMeasurementAnnotation(AnnotationType::CupWearMeasurement, true), wearLine({}, {}, true) {
    AddChild(&wearLine);
    SetCalibration(calibration);
}

DMCupWearMeasurementAnnotation::DMCupWearMeasurementAnnotation(const std::array<POINT, 3>& head,
                                                               const std::array<POINT, 3>& cup,
                                                               const DMCalibrationInfo& calibration)
    : DMCupWearMeasurementAnnotation(calibration) {
    headCircle.emplace(Circle::Through(head[0], head[1], head[2]), true);
    cupCircle.emplace(Circle::Through(cup[0], cup[1], cup[2]), true);
    CheckShape(*headCircle, "Femoral head circle has wrong number of adjustment points \n");
    CheckShape(*cupCircle, "Cup Circle has wrong number of adjustment points \n");
    headCircle->SetCentreMark(true);
    cupCircle->SetCentreMark(true);
    AddShape(&*headCircle);
    AddShape(&*cupCircle);
    FollowShapes();
}

DMCupWearMeasurementAnnotation::DMCupWearMeasurementAnnotation(const std::array<POINT, 6>& head,
                                                               const std::array<POINT, 6>& ring,
                                                               const DMCalibrationInfo& calibration)
    : DMCupWearMeasurementAnnotation(calibration) {
    headEllipse.emplace(head, true);
    cupEllipse.emplace(ring, true);
    CheckShape(*headEllipse, "Femoral head ellipse has wrong number of adjustment points \n");
    CheckShape(*cupEllipse, "Cup Ellipse has wrong number of adjustment points \n");
    AddShape(&*headEllipse);
    AddShape(&*cupEllipse);
    FollowShapes();
}

void DMCupWearMeasurementAnnotation::SetCupOpeningLine(POINT first, POINT second) {
    if (openingLine)
        openingLine->SetPoints(first, second);
    else
        AddShape(&openingLine.emplace(first, second, IsSelectable()));
    Recalculate();
    FollowShapes();
}

void DMCupWearMeasurementAnnotation::MeasureShapes() {
    wearLine.SetPoints(GetHeadCentre(), GetCupCentre());
}

DMVector2d DMCupWearMeasurementAnnotation::GetCupAxis() const {
    if (cupEllipse) {
        const double angle = cupEllipse->GetAngle();
        const DMVector2d axis(std::cos(angle), std::sin(angle));
        return cupEllipse->GetSemiAxisA() >= cupEllipse->GetSemiAxisB() ? axis : DMVector2d(-axis.y, axis.x);
    }
    if (!openingLine)
        throw DMException(DMBasicErrorCode::OBJECT_INVALID,
                          "Cup wear measurement for metal cups does not have cup opening reference line\n");
    return DMVector2d(openingLine->GetEnd()) - DMVector2d(openingLine->GetStart());
}

DMVector2d DMCupWearMeasurementAnnotation::GetViewAxis() const {
    DMTransformation view;
    view.SetAngle(static_cast<float>(viewAngle));
    view.SetMirrorFlag(viewMirrored);
    const PointF axis = view.DisplayToImage({1, 0});
    return {axis.x, axis.y};
}

DMVector2d DMCupWearMeasurementAnnotation::GetWearVector() const {
    const DMVector2d cupAxis = GetCupAxis();
    const DMVector2d pixel = GetCalibration().GetPixelSize();
    DMVector2d along(cupAxis.x * pixel.x, cupAxis.y * pixel.y);
    along.Normalize();
    if (cupAxis.Dot(GetViewAxis()) < 0)
        along = along.Scaled(-1);
    const DMVector2d across = viewMirrored ? DMVector2d(-along.y, along.x) : DMVector2d(along.y, -along.x);
    const DMVector2d wear = GetCalibration().Measure(GetCupCentre(), GetHeadCentre());
    return {wear.Dot(along), wear.Dot(across)};
}

double DMCupWearMeasurementAnnotation::GetWearAngle() const {
    return DMVector2d(1, 0).SignedAngle(GetWearVector());
}

std::optional<std::pair<DMVector2d, DMVector2d>> DMCupWearMeasurementAnnotation::GetCupOpeningPoints() const {
    if (!cupCircle)
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "cup wear measurement has no cup circle");
    if (!openingLine)
        throw DMException(DMBasicErrorCode::OBJECT_INVALID,
                          "Cup wear measurement does not have a cup opening reference line");
    auto points = cupCircle->IntersectLine(DMVector2d(openingLine->GetStart()), DMVector2d(openingLine->GetEnd()));
    // The cup opens downwards in the view, and arcs are drawn counter-clockwise, or clockwise when it is mirrored.
    if (points && (GetViewAxis().Dot(points->second - points->first) > 0) != viewMirrored)
        std::swap(points->first, points->second);
    return points;
}
