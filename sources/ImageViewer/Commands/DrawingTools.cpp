#include "ImageViewer/Commands/DrawingTools.h"

#include "ImageViewer/Dialogs/DMAnnotationTextDialog.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Texts/StringTable.h"
#include "StudyDataModel/Annotations/Joints/DMHipMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Joints/DMLongitudinalAxisAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMAngleMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMCalibrateCircleMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMCalibrateMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMCircAreaMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMLengthMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMRatioMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMRectAreaMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/Circle.h"
#include "StudyDataModel/Annotations/Shapes/DMArrowAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMEllipseAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMExtendedLineAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMPerpendicularAnnotation.h"
#include "StudyDataModel/Images/DMFrame.h"

#include <QApplication>

namespace {

using Points = std::span<const POINT>;

template <std::size_t count>
std::array<POINT, count> Take(Points points) {
    std::array<POINT, count> taken;
    std::ranges::copy(points.first<count>(), taken.begin());
    return taken;
}

template <class Annotation>
std::unique_ptr<DMAnnotation> Check(std::unique_ptr<Annotation> annotation, const DMFrame& frame) {
    if constexpr (std::derived_from<Annotation, DMMeasurementAnnotation>) {
        DMCalibrationInfo calibration;
        frame.GetCalibration(calibration);
        annotation->SetCalibration(calibration);
        annotation->ApplyCalibration();
    }
    if constexpr (requires { annotation->IsValid(); })
        if (!annotation->IsValid())
            return nullptr;
    return annotation;
}

// Annotations differ in what they are made of.

template <class Annotation>
std::unique_ptr<DMAnnotation> FromTwoPoints(Points points, const DMFrame& frame) {
    return Check(std::make_unique<Annotation>(points[0], points[1], true), frame);
}

template <class Annotation>
std::unique_ptr<DMAnnotation> FromThreePoints(Points points, const DMFrame& frame) {
    return Check(std::make_unique<Annotation>(points[0], points[1], points[2], true), frame);
}

template <class Annotation, std::size_t count>
std::unique_ptr<DMAnnotation> FromPoints(Points points, const DMFrame& frame) {
    return Check(std::make_unique<Annotation>(Take<count>(points), true), frame);
}

template <class Annotation>
std::unique_ptr<DMAnnotation> FromCircle(Points points, const DMFrame& frame) {
    return Check(std::make_unique<Annotation>(Circle::Through(points[0], points[1], points[2]), true), frame);
}

template <class Annotation>
std::unique_ptr<DMAnnotation> FromCorners(Points points, const DMFrame& frame) {
    const RECT rect = DMAnnotation::Normalize({points[0].x, points[0].y, points[1].x, points[1].y});
    return Check(std::make_unique<Annotation>(rect, true), frame);
}

std::unique_ptr<DMAnnotation> MakeArrow(Points points, const DMFrame&) {
    return std::make_unique<DMArrowAnnotation>(points[1], points[0], true); // the user begins at the tip
}

std::unique_ptr<DMAnnotation> MakeAngle(Points points, const DMFrame& frame) {
    const std::array vertexTwice{points[0], points[1], points[1], points[2]};
    return FromPoints<DMAngleMeasurementAnnotation, 4>(vertexTwice, frame);
}

std::unique_ptr<DMAnnotation> MakeHip(Points points, const DMFrame& frame) {
    return Check(std::make_unique<DMHipMeasurementAnnotation>(Take<4>(points)), frame);
}

std::unique_ptr<DMAnnotation> MakeText(Points points, const DMFrame& frame) {
    DMAnnotationTextDialog dialog(*frame.GetImage(), QApplication::activeWindow());
    if (dialog.DoModal() != platform::IDOK || dialog.GetText().empty())
        return nullptr;
    return std::make_unique<DMTextAnnotation>(dialog.GetText(), points[0], true);
}

} // namespace

const std::vector<DrawingTool>& GetDrawingTools() {
    static const std::vector<DrawingTool> tools = [] {
        const std::string badAngle = "The angle measurement is invalid";
        return std::vector<DrawingTool>{
            {command::DrawLine, 2, FromTwoPoints<DMLineAnnotation>, {}},
            {command::DrawArrow, 2, MakeArrow, {}},
            {command::DrawExtendedLine, 2, FromTwoPoints<DMExtendedLineAnnotation>, {}},
            {command::DrawParallel, 3, FromThreePoints<DMParallelAnnotation>, platform::LoadString(6086)},
            {command::DrawPerpendicular, 3, FromThreePoints<DMPerpendicularAnnotation>, platform::LoadString(6087)},
            {command::DrawLongitudinalAxis, 4, FromPoints<DMLongitudinalAxisAnnotation, 4>, {}},
            {command::DrawCircle, 3, FromCircle<DMCircleAnnotation>, "The circle is not valid"},
            {command::DrawRectangle, 2, FromCorners<DMRectangleAnnotation>, "The rectangular area is invalid"},
            {command::DrawEllipse, 6, FromPoints<DMEllipseAnnotation, 6>, "The ellipse is not valid"},
            {command::DrawText, 1, MakeText, {}},
            {command::MeasureLength, 2, FromTwoPoints<DMLengthMeasurementAnnotation>,
             "The length measurement is invalid"},
            {command::MeasureAngle, 3, MakeAngle, badAngle},
            {command::MeasureCobbsAngle, 4, FromPoints<DMAngleMeasurementAnnotation, 4>, badAngle},
            {command::MeasureRatio, 4, FromPoints<DMRatioMeasurementAnnotation, 4>,
             "The ratio measurement is invalid."},
            {command::MeasureCurve, 3, FromCircle<DMCurveMeasurementAnnotation>, "The curve measurement is invalid"},
            {command::MeasureCircularArea, 3, FromCircle<DMCircAreaMeasurementAnnotation>,
             "The circle area measurement is invalid"},
            {command::MeasureRectangularArea, 2, FromCorners<DMRectAreaMeasurementAnnotation>,
             "The rectangle area measurement is invalid"},
            {command::MeasureHip, 4, MakeHip, badAngle},
            {command::CalibrateWithLine, 2, FromTwoPoints<DMCalibrateMeasurementAnnotation>,
             "The calibrate measurement is invalid"},
            {command::CalibrateWithCircle, 3, FromCircle<DMCalibrateCircleMeasurementAnnotation>,
             "The circle is invalid"},
        };
    }();
    return tools;
}

const DrawingTool* FindDrawingTool(unsigned command) {
    const auto& tools = GetDrawingTools();
    const auto found = std::ranges::find(tools, command, &DrawingTool::command);
    return found == tools.end() ? nullptr : &*found;
}
