#include "StudyDataModel/Annotations/AnnotationRecord.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Annotations/Measurements/DMLengthMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMEllipseAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMRectangleAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMTextAnnotation.h"
#include "StudyDataModel/Images/DMTransformation.h"
#include "Support/CommaLocale.h"

#include <gtest/gtest.h>

namespace {

std::string WriteBack(RecordReader read, std::string_view record, float aspectRatio = 1) {
    DMTransformation transformation;
    transformation.SetAspectRatio(aspectRatio);
    std::string text;
    read(AnnotationRecord(record, transformation))->WriteRecord(text, transformation);
    return text;
}

} // namespace

TEST(AnnotationRecord, NumbersHaveAFullStopInAnyLanguage) {
    const test::CommaLocale locale;
    EXPECT_EQ(WriteBack(DMEllipseAnnotation::ReadRecord, "@ 10 20 30 5 0.7854"), "\r\n@ 10 20 30 5 0.7854");
}

TEST(AnnotationRecord, PixelsOfTheImageSurviveItsAspectRatio) {
    for (const float aspectRatio : {0.37F, 0.6F, 1.01F, 1.5F})
        for (int pixel = 0; pixel < 3000; pixel += 7) {
            const std::string number = " " + std::to_string(pixel);
            const std::string record = "R" + number + number + " 5 11";
            ASSERT_EQ(WriteBack(DMRectangleAnnotation::ReadRecord, record, aspectRatio), "\r\n" + record);
        }
}

// An image pixel of 3.0 x 0.7 mm is four pixels high on the screen, and the user measures from any of them.
TEST(AnnotationRecord, MeasurementsOnStretchedImagesComeBackAsTheyWere) {
    for (const float aspectRatio : {3.0F / 0.7F, 0.4F / 0.8F, 0.013F}) {
        DMTransformation stretch;
        stretch.SetAspectRatio(aspectRatio);
        const RecordCoordinates coordinates(stretch, true);
        for (int place = 0; place < 4000; place += 3) {
            const POINT start{place, 2 * place}, end{4000 - place, 1};
            std::string text;
            DMLengthMeasurementAnnotation(start, end, true).WriteRecord(text, coordinates);
            const auto opened =
                DMLengthMeasurementAnnotation::ReadRecord(AnnotationRecord(text.substr(2), coordinates));
            ASSERT_EQ(opened->GetAdjustmentPoint(0), start) << text;
            ASSERT_EQ(opened->GetAdjustmentPoint(1), end) << text;
        }
    }
}

TEST(AnnotationRecord, RefusesNumbersThatNoImageHolds) {
    for (const char* record : {"@ 10 20 30 99999999999 0", "@ 10 20 inf 5 0", "@ 10 20 30 5 nan"})
        EXPECT_THROW(WriteBack(DMEllipseAnnotation::ReadRecord, record), DMException) << record;
}

TEST(AnnotationRecord, TextStaysOnOneLine) {
    std::string records;
    DMTextAnnotation("first\r\nL 1 2 3 4", {3, 4}, true).WriteRecord(records, DMTransformation());
    EXPECT_EQ(records, "\r\nT 3 4 'first  L 1 2 3 4'");
}
