#include "StudyDataModel/Annotations/AnnotationRecord.h"

#include "LumedraInfrastructure/DMException.h"
#include "StudyDataModel/Annotations/DMAngleMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/DMArrowAnnotation.h"
#include "StudyDataModel/Annotations/DMCalibrateCircleMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/DMCalibrateMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/DMCircAreaMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/DMEllipseAnnotation.h"
#include "StudyDataModel/Annotations/DMExtendedLineAnnotation.h"
#include "StudyDataModel/Annotations/DMHipMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/DMLongitudinalAxisAnnotation.h"
#include "StudyDataModel/Annotations/DMMediaReferenceLineAnnotation.h"
#include "StudyDataModel/Annotations/DMRatioMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/DMRectAreaMeasurementAnnotation.h"
#include "StudyDataModel/DMTransformation.h"
#include "Support/CommaLocale.h"

#include <gtest/gtest.h>

namespace {

std::string WriteBack(RecordReader read, std::string_view record, float aspectRatio = 1) {
    DMTransformation transformation;
    transformation.SetAspectRatio(aspectRatio);
    const auto annotation = read(AnnotationRecord(record), transformation);
    std::string text;
    if (annotation)
        annotation->WriteRecord(text, transformation);
    return text;
}

struct RecordCase {
    RecordReader read;
    std::string_view stored;
    std::string_view written; // empty: as it was stored
};

const RecordCase recordCases[] = {
    {DMEllipseAnnotation::ReadRecord, "@ 10 20 30.9 5 0.5", "@ 10 20 30 5 0.5000"},
    {DMArrowAnnotation::ReadRecord, "A 10 20 30 40"},
    {DMCalibrateMeasurementAnnotation::ReadRecord, "B 1 2 3 4", "B 3 4 1 2"},
    {DMCircleAnnotation::ReadRecord, "C 10 21 7"},
    {DMCurveMeasurementAnnotation::ReadRecord, "D 10 21 7"},
    {DMCalibrateCircleMeasurementAnnotation::ReadRecord, "F 10 21 7"},
    {DMLongitudinalAxisAnnotation::ReadRecord, "G 20 1 2 3 4 50 60 7 8 9"},
    {DMCircAreaMeasurementAnnotation::ReadRecord, "I 10 21 7"},
    {DMLengthMeasurementAnnotation::ReadRecord, "J 10 20 30 41"},
    {DMParallelAnnotation::ReadRecord, "K 1 2 30 4 5 60"},
    {DMLineAnnotation::ReadRecord, "L -10 20 30 41"},
    {DMLineAnnotation::ReadRecord, "L 7", "L 7 7 7 7"},
    {DMMediaReferenceLineAnnotation::ReadRecord, "M 10 20 30 41"},
    {DMMediaReferenceLineAnnotation::ReadRecord, "M 10100 0 -9900 0"},
    {DMRatioMeasurementAnnotation::ReadRecord, "O 0 0 5 0 0 10 30 10"},
    {DMRectangleAnnotation::ReadRecord, "R 30 40 10 21"},
    {DMRectAreaMeasurementAnnotation::ReadRecord, "S 30 40 10 21", "S 10 21 30 40"},
    {DMTextAnnotation::ReadRecord, "T 3 5 'it''s 3 mm\xC2\xB2'"},
    {DMTextAnnotation::ReadRecord, "T 3 5 ''"},
    {DMPerpendicularAnnotation::ReadRecord, "U 1 2 30 4 5 60"},
    {DMAngleMeasurementAnnotation::ReadRecord, "V 10 0 0 0 0 0 0 10"},
    {DMAngleMeasurementAnnotation::ReadRecord, "V 0 0 10 0 0 0 0 10"},
    {DMHipMeasurementAnnotation::ReadRecord, "W 0 0 10 0 20 0 20 10"},
    {DMExtendedLineAnnotation::ReadRecord, "X 1 2 3 4", "X 3 4 1 2"},
};

} // namespace

TEST(AnnotationRecord, IsWrittenBackAsItWasRead) {
    const test::CommaLocale locale;
    for (const RecordCase& c : recordCases)
        for (const float aspectRatio : {1.0F, 1.37F, 0.6F}) {
            const std::string expected = "\r\n" + std::string(c.written.empty() ? c.stored : c.written);
            EXPECT_EQ(WriteBack(c.read, c.stored, aspectRatio), expected) << "aspect ratio " << aspectRatio;
        }
}

TEST(AnnotationRecord, RefusesWhatNoImageHoldsAndTextsThatAreMissing) {
    EXPECT_THROW(WriteBack(DMLineAnnotation::ReadRecord, "L 10 20 30 99999999999"), DMException);
    EXPECT_THROW(WriteBack(DMEllipseAnnotation::ReadRecord, "@ 10 20 inf 5 nan"), DMException);
    EXPECT_THROW(WriteBack(DMTextAnnotation::ReadRecord, "T 3 4"), DMException);
    EXPECT_EQ(WriteBack(DMCircleAnnotation::ReadRecord, "C 5 5 0"), "");
}

TEST(AnnotationRecord, TextStaysOnOneLine) {
    std::string records;
    DMTextAnnotation("first\r\nL 1 2 3 4", {3, 4}, true).WriteRecord(records, DMTransformation());
    EXPECT_EQ(records, "\r\nT 3 4 'first  L 1 2 3 4'");
}
