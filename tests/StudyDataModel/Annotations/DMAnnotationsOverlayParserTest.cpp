#include "StudyDataModel/Annotations/DMAnnotationsOverlayParser.h"

#include "LumedraInfrastructure/Errors/Log.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Annotations/Shapes/DMLineAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMTextAnnotation.h"
#include "StudyDataModel/LoggedText.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class AnnotationsTest : public testing::Test {
protected:
    // What is written after the text has been read, and the type of each annotation.
    std::string Rewrite(const std::string& text) {
        overlay.DeleteAll();
        parser.Parse(text);
        types.clear();
        for (const auto& annotation : overlay.GetAnnotationList())
            types.push_back(annotation->GetType());
        return Write();
    }
    std::string Write() const {
        std::string written = "N";
        overlay.WriteAnnotations(written);
        return written;
    }
    template <class Annotation>
    const Annotation& First() const {
        return dynamic_cast<const Annotation&>(*overlay.GetAnnotationList().front());
    }

    // Pixels of the image are higher than wide by a half.
    static DMTransformation Stretched() {
        DMTransformation transformation;
        transformation.SetAspectRatio(1.5);
        return transformation;
    }

    DMAnnotationsOverlay overlay{Stretched()};
    DMAnnotationsOverlayParser parser{overlay};
    std::vector<AnnotationType> types;
};

} // namespace

TEST_F(AnnotationsTest, EveryRecordIsWrittenAsItWasRead) {
    using enum AnnotationType;
    struct Case {
        std::string record;
        AnnotationType type;
        std::string written = record;
    };
    const Case cases[] = {
        {"@ 100 120 40 20 0.7854", Ellipse},
        {"@ 10 20 30.9 5 0.5", Ellipse, "@ 10 20 30.9 5 0.5000"},
        {"A 10 20 30 40", Arrow},
        {"B 10 20 30 40", CalibrateMeasurement, "B 30 40 10 20"},
        {"C 50 60 7", Circle},
        {"D 50 60 7", CurveMeasurement},
        {"F 50 60 7", CalibrateCircleMeasurement},
        {"G 20 1 2 3 4 50 60 7 8 9", LongitudinalAxis},
        {"H 300 400 700 400 200 290 50 290 800 300 650 300 50 450 250 450 70 575 230 575 -50 300 "
         "750 450 950 450 770 575 930 575 1050 300 175 390 825 400",
         TotalHipMeasurement},
        {"I 50 60 7", CircAreaMeasurement},
        {"J 10 20 30 41", LengthMeasurement},
        {"K 10 20 30 40 50 60", Parallel},
        {"L -10 21 30 43", Line},
        {"M 10 20 30 40", MediaReferenceLine},
        {"M 10100 0 -9900 0", MediaReferenceLine}, // as older versions stored it
        {"O 0 0 5 0 0 10 30 10", RatioMeasurement},
        {"R 10 21 31 45", Rectangle},
        {"S 30 40 10 21", RectAreaMeasurement},
        {"T 3 5 'It's 5 mm, \"ca.\" '", Text},
        {"U 10 20 30 40 50 60", Perpendicular},
        {"V 10 0 0 0 0 0 0 10", AngleMeasurement},
        {"V 0 0 10 0 0 0 0 10", AngleMeasurement},
        {"W 0 0 10 0 20 0 20 10", HipMeasurement},
        {"X 10 20 30 40", ExtendedLine, "X 30 40 10 20"},
        // Of other programs, or of newer versions of this one.
        {"Z 1 2 3", Unsupported},
        {"l 10 20 30 40", Unsupported},
        {"E", Unsupported},
        {" ", Unsupported},
        // Lines of a text that was stored with its line ends.
        {"Left lung: 3 nodules'", Unsupported},
        {"A nodule'", Unsupported},
        {"Nodule'", Unsupported},
        // Numbers that no image has room for.
        {"L 10 20 30 4000000000", Unsupported},
        {"T 3 5", Unsupported},
    };
    for (const auto& [record, type, written] : cases) {
        EXPECT_EQ(Rewrite("N\r\n" + record + "\r\nL 1 2 3 4"), "N\r\n" + written + "\r\nL 1 2 3 4") << record;
        EXPECT_THAT(types, ElementsAre(type, Line)) << record;
        EXPECT_TRUE(overlay.GetAnnotationList().front()->IsSelectable()) << record;
    }
}

TEST_F(AnnotationsTest, SomeRecordsStandForNothing) {
    for (const char* record : {"", "N", "P 1 2 3", "Q", "C 5 5 0"})
        EXPECT_EQ(Rewrite(record), "N") << record;
}

TEST_F(AnnotationsTest, RecordsArePartedByLineEndsOfAnyKind) {
    const std::string written = "N\r\nL 1 2 30 40\r\nJ 5 6 70 80";
    for (const char* text :
         {"N\r\nL 1 2 30 40\r\nJ 5 6 70 80", "\r\nL 1 2 30 40\r\nJ 5 6 70 80\r\n", "N\nL 1 2 30 40\nJ 5 6 70 80",
          "L 1 2 30 40\n\n\r\nJ 5 6 70 80", "N\r\nL 1 2 30 40\r\n~ =a.1\r\nJ 5 6 70 80\r\n~ a.1"})
        EXPECT_EQ(Rewrite(text), written) << text;
}

TEST_F(AnnotationsTest, MissingNumbersRepeatTheFirst) {
    EXPECT_EQ(Rewrite("L 7"), "N\r\nL 7 7 7 7");
    EXPECT_EQ(Rewrite("J 7 8 9"), "N\r\nJ 7 8 9 7");
}

TEST_F(AnnotationsTest, PointsOfTheImageAreStretchedWithIt) {
    Rewrite("L 10 20 30 40");
    EXPECT_EQ(First<DMLineAnnotation>().GetStart(), (POINT{10, 30}));
    EXPECT_EQ(First<DMLineAnnotation>().GetEnd(), (POINT{30, 60}));
    Rewrite("T 3 4 'it''s'");
    EXPECT_EQ(First<DMTextAnnotation>().GetText(), "it''s");
    EXPECT_EQ(First<DMTextAnnotation>().GetPosition(), (POINT{3, 6}));
}

TEST_F(AnnotationsTest, UnknownRecordsAreNamedInTheLog) {
    SetLogThreshold(LogLevel::Warn);
    EXPECT_THAT(LoggedBy([&] { Rewrite("Z 1 2 3"); }), HasSubstr("Unknown annotation type: Z 1 2 3"));
}

TEST_F(AnnotationsTest, RecordsOfOtherProgramsAreCarriedOver) {
    const std::string stored = "N\r\nP 1 2 3\r\nL 10 20 30 40\r\nZ 1 2 3\r\nQ";
    Rewrite(stored);
    EXPECT_TRUE(overlay.RemoveAnnotation(overlay.GetAnnotationList().front().get()));
    std::string text = Write();
    EXPECT_EQ(text, "N\r\nZ 1 2 3");
    EXPECT_TRUE(DMAnnotationsOverlay::CarryOverForeignRecords(stored, text));
    EXPECT_EQ(text, "N\r\nZ 1 2 3\r\nP 1 2 3\r\nQ");
    EXPECT_FALSE(DMAnnotationsOverlay::CarryOverForeignRecords("N\r\nZ 1 2 3", text));
}

TEST_F(AnnotationsTest, AnAnnotationOfAMovieStaysOnItsFrame) {
    const std::string stored = "N\r\nJ 1 2 3 4\r\nJ 5 6 7 8\r\n# 12 J 5 6 7 8\r\nX 5 6 7 8\r\n# 3 X 5 6 7 8";
    EXPECT_EQ(Rewrite(stored), "N\r\nJ 1 2 3 4\r\nJ 5 6 7 8\r\n# 12 J 5 6 7 8\r\nX 7 8 5 6\r\n# 3 X 7 8 5 6");
    std::vector<int> frames;
    for (const auto& annotation : overlay.GetAnnotationList())
        frames.push_back(annotation->GetFrameNumber());
    EXPECT_THAT(frames, ElementsAre(0, 12, 3)) << "older versions tell none: it is seen on all";

    // An older version has changed the annotation, but kept what it did not know.
    const std::string changed = "N\r\nJ 5 6 7 9\r\n# 12 J 5 6 7 8";
    EXPECT_EQ(Rewrite(changed), changed);
    EXPECT_EQ(overlay.GetAnnotationList().front()->GetFrameNumber(), 0);
}

TEST_F(AnnotationsTest, WhatTheReaderLeavesAloneIsWrittenAsItWasRead) {
    const std::string stored = "\r\nX 1 2 3 4\r\n@ 10 20 30.9 5 0.5\r\nB 1 2 3 4\r\n# 5 B 1 2 3 4";
    overlay.FollowArchive(stored);
    EXPECT_EQ(Write(), "N" + stored);
    overlay.GetAnnotationList().front()->Move(1, 1);
    EXPECT_EQ(Write().substr(0, 14), "N\r\nX 4 5 2 3\r\n");
}

TEST_F(AnnotationsTest, AnnotationsAndMeasurementsAreFoundApart) {
    const std::string text = "N\r\nL 1 2 3 4\r\nZ 1\r\nJ 5 6 7 8\r\nT 1 2 'a'";
    const auto remove = [&](AnnotationKind kind) {
        for (const auto* const annotation : overlay.FindAnnotations(kind))
            EXPECT_TRUE(overlay.RemoveAnnotation(annotation));
    };
    Rewrite(text);
    remove(AnnotationKind::Measurements());
    EXPECT_EQ(Write(), "N\r\nL 1 2 3 4\r\nZ 1\r\nT 1 2 'a'");
    Rewrite(text);
    remove(AnnotationKind::Plain());
    EXPECT_EQ(Write(), "N\r\nZ 1\r\nJ 5 6 7 8") << "nobody has seen the other one";
}
