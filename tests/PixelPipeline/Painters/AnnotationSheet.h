#pragma once

#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Annotations/DMScoutLineAnnotation.h"
#include "StudyDataModel/Annotations/Joints/DMCupWearMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Joints/DMHipMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Joints/DMMediaReferenceLineAnnotation.h"
#include "StudyDataModel/Annotations/Joints/DMTotalHipMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMAngleMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMCalibrateCircleMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMCalibrateMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMCircAreaMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMCurveMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMRatioMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMRectAreaMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMArrowAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMExtendedLineAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMPolygonAnnotation.h"

// Annotations of all kinds but those with endless lines, side by side in square cells, five to a row.
class AnnotationSheet {
public:
    explicit AnnotationSheet(int cellSize) : cellSize(cellSize) {
        const DMCalibrationInfo calibration(0.5, 0.5);
        Add<DMLineAnnotation>(At(10, 10), At(90, 60));
        Add<DMArrowAnnotation>(At(10, 90), At(90, 10));
        Add<DMTextAnnotation>("Fracture ÄÖÜ ß", At(5, 40));
        Add<DMRectangleAnnotation>(At(10, 10), At(90, 70));
        Add<DMCircleAnnotation>(Circle{At(50, 50), 0.4 * cellSize});
        Add<DMEllipseAnnotation>(At(50, 50), 0.4 * cellSize, 0.2 * cellSize, 0.5);
        Add<DMPolygonAnnotation>(std::vector{At(10, 10), At(90, 20), At(60, 90), At(20, 70)});
        Add<DMLengthMeasurementAnnotation>(At(10, 10), At(90, 90)).SetCalibration(calibration);
        Add<DMCalibrateMeasurementAnnotation>(At(10, 90), At(90, 90)).SetCalibration(calibration);
        Add<DMAngleMeasurementAnnotation>(std::array{At(90, 20), At(10, 80), At(10, 80), At(90, 80)});
        Add<DMRatioMeasurementAnnotation>(std::array{At(10, 20), At(90, 20), At(10, 80), At(50, 80)});
        Add<DMCurveMeasurementAnnotation>(Circle{At(50, 50), 0.4 * cellSize}).SetCalibration(calibration);
        Add<DMCalibrateCircleMeasurementAnnotation>(Circle{At(50, 50), 0.3 * cellSize});
        Add<DMCircAreaMeasurementAnnotation>(Circle{At(50, 50), 0.4 * cellSize}).SetCalibration(calibration);
        Add<DMRectAreaMeasurementAnnotation>(RECT{At(10, 0).x, At(0, 10).y, At(90, 0).x, At(0, 70).y});
        Next(std::make_unique<DMHipMeasurementAnnotation>(std::array{At(10, 50), At(40, 50), At(60, 60), At(90, 90)}));
        auto cupWear = std::make_unique<DMCupWearMeasurementAnnotation>(
            std::array{At(30, 50), At(70, 50), At(50, 70)}, std::array{At(10, 45), At(90, 45), At(50, 5)}, calibration);
        cupWear->SetCupOpeningLine(At(5, 60), At(95, 55));
        Next(std::move(cupWear));
        Next(std::make_unique<DMScoutLineAnnotation>(std::array{At(10, 30), At(90, 40), At(88, 60), At(8, 50)},
                                                     std::array{At(9, 40), At(89, 50)}, DMFrame(), true));
    }

    DMAnnotationsOverlay& GetOverlay() { return *overlay; }
    std::shared_ptr<DMAnnotationsOverlay> ShareOverlay() { return overlay; }

private:
    POINT At(int x, int y) const { // in hundredths of the cell
        return {(index % 5 * 100 + x) * cellSize / 100, (index / 5 * 100 + y) * cellSize / 100};
    }

    template <class Annotation, class... Arguments>
    Annotation& Add(Arguments... arguments) {
        auto annotation = std::make_unique<Annotation>(arguments..., true);
        auto& added = *annotation;
        Next(std::move(annotation));
        return added;
    }

    void Next(std::unique_ptr<DMAnnotation> annotation) {
        overlay->AddAnnotation(std::move(annotation));
        ++index;
    }

    int cellSize;
    int index = 0;
    std::shared_ptr<DMAnnotationsOverlay> overlay = std::make_shared<DMAnnotationsOverlay>(DMTransformation());
};

// Those with lines across the whole image, which is a square
inline std::shared_ptr<DMAnnotationsOverlay> MakeEndlessLines(int size) {
    auto overlay = std::make_shared<DMAnnotationsOverlay>(DMTransformation());
    const auto at = [=](int x, int y) { return POINT{x * size / 100, y * size / 100}; };
    overlay->AddAnnotation(std::make_unique<DMExtendedLineAnnotation>(at(5, 90), at(20, 85), true));
    overlay->AddAnnotation(std::make_unique<DMParallelAnnotation>(at(5, 5), at(20, 8), at(10, 12), true));
    overlay->AddAnnotation(std::make_unique<DMPerpendicularAnnotation>(at(60, 5), at(70, 18), at(80, 12), true));
    overlay->AddAnnotation(std::make_unique<DMMediaReferenceLineAnnotation>(at(10, 80), at(50, 82), true));
    overlay->AddAnnotation(std::make_unique<DMLongitudinalAxisAnnotation>(
        std::array{at(80, 60), at(90, 62), at(80, 80), at(90, 82)}, true));
    overlay->AddAnnotation(std::make_unique<DMTotalHipMeasurementAnnotation>(
        TotalHipLandmarks{at(20, 40), at(80, 42), at(30, 50), at(70, 50), at(32, 70), at(68, 72)},
        DMCalibrationInfo(0.5, 0.5)));
    return overlay;
}
