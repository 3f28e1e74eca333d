#include "ImageViewer/InstalledTemplate.h"
#include "ImageViewer/ViewingStation.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Undo/CCommandHistory.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Annotations/DMFixedTextAnnotation.h"
#include "StudyDataModel/Annotations/Joints/DMCupWearMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoProsthesisAnnotation.h"
#include "StudyDataModel/Annotations/Joints/DMTotalHipMeasurementAnnotation.h"
#include "Support/ScriptedDialogs.h"
#include "Support/ScriptedMessageBoxes.h"

#include <QCheckBox>
#include <QLineEdit>
#include <QPushButton>
#include <QTest>

#include <gmock/gmock.h>

using namespace testing;

namespace {

class OrthoCommandsTest : public Test {
protected:
    OrthoCommandsTest() { station.Show(samples::DxPelvis({.matrix = 256})); }

    DMFrameView& View() { return station.GetView(); }
    double PixelSize() {
        DMCalibrationInfo calibration;
        View().GetState().GetFrame().GetCalibration(calibration);
        return calibration.spacingX;
    }
    QPoint At(POINT point) {
        const POINT place = View().GetState().GetTransformationWithoutAspectRatio().ImageToDisplayPoint(point);
        return {place.x + 2, place.y + 2};
    }
    void Click(std::initializer_list<POINT> points) {
        for (const POINT point : points)
            QTest::mouseClick(&View(), Qt::LeftButton, {}, At(point));
    }
    void Drag(POINT from, POINT to) {
        QTest::mousePress(&View(), Qt::LeftButton, {}, At(from));
        QTest::mouseMove(&View(), At(to));
        QTest::mouseRelease(&View(), Qt::LeftButton, {}, At(to));
    }
    bool Run(unsigned id) { return View().OnCmdMsg(id, 0, {}); }
    platform::CommandState State(unsigned id) { return platform::GetCommandState(View(), id); }
    void SetOrientation(const char* rowsAndColumns) {
        View().GetCurrentImage()->SetAttributeValue(tag::PatientOrientation, rowsAndColumns);
    }

    ViewingStation station;
};

// As most detectors deliver them: nobody has told the device how far above it the patient lies.
samples::Images AtDetector(const samples::Images& images) {
    return {[make = images.front()] {
        auto dataset = make();
        dataset->findAndDeleteElement(DCM_PixelSpacingCalibrationType);
        dataset->putAndInsertString(DCM_PixelSpacing, "0.5\\0.5");
        dataset->putAndInsertString(DCM_ImagerPixelSpacing, "0.5\\0.5");
        return dataset;
    }};
}

std::vector<std::string> GetTexts(const DMFrameView& view) {
    std::vector<std::string> texts;
    for (const auto& annotation : view.GetState().GetOverlay(OverlayType::Dicom)->GetAnnotationList())
        texts.push_back(dynamic_cast<const DMFixedTextAnnotation&>(*annotation).GetText());
    return texts;
}

constexpr const char* prosthesisOnOtherSide = "Prosthesis and image tell different sides";

void Answer(platform::Dialog& dialog, int button, bool neverAgain) {
    dialog.Control<QCheckBox>(5992)->setChecked(neverAgain);
    dialog.Control<QPushButton>(button)->click();
}

} // namespace

TEST_F(OrthoCommandsTest, MeasuresBothHipsInMillimetres) {
    const test::ScriptedMessageBoxes user{platform::IDOK};
    Run(command::MeasureTotalHip);
    EXPECT_THAT(user.Texts(), ElementsAre(HasSubstr("right and left side")));
    EXPECT_TRUE(State(command::MeasureTotalHip).checked.value_or(false));
    Click({{82, 144}, {240, 140}, {100, 200}, {218, 200}, {50, 210}, {268, 203}});

    const auto* const hips = View().GetTotalHipMeasurement();
    ASSERT_TRUE(hips);
    EXPECT_NEAR(hips->GetRightDistanceToMedialLine(), 77 * PixelSize(), 1e-6);
    EXPECT_NEAR(hips->GetLeftDistanceToMedialLine(), 81 * PixelSize(), 1e-6);
    EXPECT_NEAR(*hips->GetRightCentreHeight(), -56 * PixelSize(), 1e-6);
    EXPECT_NEAR(*hips->GetCentreHeightDifference(), -4 * PixelSize(), 1e-6);
    EXPECT_NEAR(*hips->GetLegLengthDifference(), -3 * PixelSize(), 1e-6);

    EXPECT_FALSE(State(command::MeasureTotalHip).enabled) << "there is one already";
    auto& annotations = dynamic_cast<DMAnnotationsOverlay&>(*View().GetState().GetOverlay(OverlayType::Annotations));
    annotations.AddAnnotation(std::make_unique<DMTotalHipMeasurementAnnotation>(
        TotalHipLandmarks{{80, 144}, {240, 140}, {100, 200}, {218, 200}, {50, 210}, {268, 203}},
        DMCalibrationInfo(1, 1)));
    EXPECT_EQ(View().GetTotalHipMeasurement(), hips) << "not the one that another reader has drawn meanwhile";
    annotations.RemoveAnnotation(annotations.GetAnnotationList().back().get());
    Run(command::DeleteAnnotation);
    EXPECT_FALSE(View().GetTotalHipMeasurement());
    EXPECT_TRUE(State(command::MeasureTotalHip).enabled);
}

TEST_F(OrthoCommandsTest, TheLegsAreNotExchangedWhenTheLeftHipIsClickedFirst) {
    const test::ScriptedMessageBoxes user{platform::IDOK};
    Run(command::MeasureTotalHip);
    Click({{240, 140}, {82, 144}, {100, 200}, {218, 200}, {268, 203}, {50, 210}});
    const auto* const hips = View().GetTotalHipMeasurement();
    ASSERT_TRUE(hips);
    EXPECT_EQ(hips->GetRightSide().centre.GetCentre(), (POINT{82, 144}));
    EXPECT_NEAR(*hips->GetLegLengthDifference(), -3 * PixelSize(), 1e-6);
}

TEST_F(OrthoCommandsTest, WhereOnlySizesAtTheDetectorAreKnownTheSurgeonIsToldAndCalibrates) {
    station.document.GetWorkList().RemoveAllChildren();
    station.Show(AtDetector(samples::DxPelvis({.matrix = 256})));
    const auto& cup = InstallTemplate(OrthoComponentType::Cup, 50);
    {
        const test::ScriptedMessageBoxes user{platform::IDOK, platform::IDNO, platform::IDYES, platform::IDOK};
        View().PlaceProsthesisTemplate(cup, 0);
        EXPECT_FALSE(View().GetSelectedProsthesis());
        Run(command::MeasureTotalHip);
        EXPECT_FALSE(State(command::MeasureTotalHip).checked.value_or(false));
        Run(command::MeasureTotalHip);
        EXPECT_THAT(user.Texts(), ElementsAre(HasSubstr("Calibrate the image first"), HasSubstr("calibrate later?"),
                                              HasSubstr("calibrate later?"), HasSubstr("right and left side")));
    }
    const std::string atDetector = "Sizes at the detector";
    EXPECT_THAT(GetTexts(View()), Not(Contains(atDetector))) << "nothing is measured yet";
    Click({{82, 144}, {240, 140}, {100, 200}, {218, 200}, {50, 210}, {268, 203}});
    EXPECT_THAT(GetTexts(View()), Contains(atDetector));
    EXPECT_DOUBLE_EQ(View().GetTotalHipMeasurement()->GetRightDistanceToMedialLine(), 77 * 0.5);

    // A ball of 20 mm that is 50 pixels wide
    const test::ScriptedDialogs user({[](platform::Dialog& dialog) {
        dialog.Control<QLineEdit>(6209)->setText("20");
        dialog.Control<QPushButton>(platform::IDOK)->click();
    }});
    Run(command::CalibrateWithLine);
    Click({{60, 20}, {110, 20}});
    EXPECT_THAT(GetTexts(View()), Not(Contains(atDetector)));
    EXPECT_DOUBLE_EQ(View().GetTotalHipMeasurement()->GetRightDistanceToMedialLine(), 77 * 0.4);
    View().PlaceProsthesisTemplate(cup, 0);
    ASSERT_TRUE(View().GetSelectedProsthesis());
    const RECT place = View().GetSelectedProsthesis()->GetBoundingRect();
    EXPECT_NEAR(place.right - place.left, 125, 1) << "50 mm";
}

TEST_F(OrthoCommandsTest, MeasuresTheWearOfBothKindsOfCups) {
    const test::ScriptedMessageBoxes user{platform::IDOK, platform::IDOK};
    Run(command::MeasureCupWearMetal);
    Click({{20, 30}, {30, 20}, {40, 30}}); // around 30, 30
    Click({{27, 28}, {32, 23}, {37, 28}}); // around 32, 28
    Click({{20, 30}, {40, 30}});
    const auto* wear = View().GetCupWearMeasurement();
    ASSERT_TRUE(wear && wear->HasCupCircle());
    EXPECT_NEAR(wear->GetWearVector().x, 2 * PixelSize(), 1e-6);
    EXPECT_NEAR(wear->GetWearVector().y, 2 * PixelSize(), 1e-6);
    EXPECT_FALSE(State(command::MeasureCupWearPolyethylene).enabled);

    Run(command::DeleteAnnotation);
    Run(command::MeasureCupWearPolyethylene);
    Click({{20, 30}, {24, 27}, {36, 27}, {40, 30}, {36, 33}, {24, 33}}); // flat, around 30, 30
    Click({{29, 25}, {32, 24}, {37, 29}, {35, 33}, {32, 34}, {27, 29}}); // round, around 32, 29
    wear = View().GetCupWearMeasurement();
    ASSERT_TRUE(wear && wear->HasCupEllipse());
    EXPECT_NEAR(wear->GetWearVector().x, 2 * PixelSize(), PixelSize() / 2);
    EXPECT_NEAR(wear->GetWearVector().y, PixelSize(), PixelSize() / 2);
}

TEST_F(OrthoCommandsTest, PointsOnALineAreRefusedAndAskedForAgain) {
    const test::ScriptedMessageBoxes user{platform::IDOK, platform::IDOK};
    Run(command::MeasureCupWearMetal);
    Click({{20, 30}, {30, 30}, {40, 30}, {27, 28}, {32, 23}, {37, 28}, {20, 30}, {40, 30}});
    EXPECT_EQ(user.Texts().back(), "The cup wear measurement is invalid");
    EXPECT_FALSE(View().GetCupWearMeasurement());
    EXPECT_TRUE(State(command::MeasureCupWearMetal).checked.value_or(false));
}

TEST_F(OrthoCommandsTest, HipsAreMeasuredInOneOrientationOnly) {
    Run(command::Mirror);
    for (const unsigned id :
         {command::MeasureTotalHip, command::MeasureCupWearPolyethylene, command::MeasureCupWearMetal})
        EXPECT_FALSE(State(id).enabled) << id;
    SetOrientation("R\\F");
    EXPECT_TRUE(State(command::MeasureTotalHip).enabled);
}

// An image may not tell how the patient lies. Each warning is switched off by itself, and only with OK. Where right and
// left may be exchanged, it comes all the same.
TEST_F(OrthoCommandsTest, WithoutAnOrientationTheUserIsAsked) {
    SetOrientation("L");
    const test::ScriptedMessageBoxes boxes{platform::IDOK, platform::IDOK};
    const test::ScriptedDialogs user({
        [](auto& dialog) { Answer(dialog, platform::IDCANCEL, true); },
        [](auto& dialog) { Answer(dialog, platform::IDOK, true); },
        [](auto& dialog) { Answer(dialog, platform::IDCANCEL, false); },
        [](auto& dialog) { Answer(dialog, platform::IDCANCEL, false); },
        [](auto& dialog) { Answer(dialog, platform::IDCANCEL, false); },
    });
    Run(command::MeasureCupWearMetal);
    EXPECT_FALSE(State(command::MeasureCupWearMetal).checked.value_or(false));
    for (int time = 0; time < 2; ++time) {
        Run(command::MeasureCupWearMetal);
        EXPECT_TRUE(State(command::MeasureCupWearMetal).checked.value_or(false));
        Run(command::MeasureCupWearMetal);
    }
    Run(command::MeasureCupWearPolyethylene);
    EXPECT_FALSE(State(command::MeasureCupWearPolyethylene).checked.value_or(false));

    View().GetCurrentImage()->SetAttributeValue(tag::ViewPosition, "PA");
    Run(command::MeasureCupWearMetal);
    EXPECT_FALSE(State(command::MeasureCupWearMetal).checked.value_or(false));
    View().GetCurrentImage()->SetAttributeValue(tag::ViewPosition, "AP");
    Run(command::Mirror);
    Run(command::MeasureCupWearMetal);
    EXPECT_FALSE(State(command::MeasureCupWearMetal).checked.value_or(false));
}

TEST_F(OrthoCommandsTest, AToolForOneImageIsGoneWithIt) {
    const test::ScriptedMessageBoxes user{platform::IDOK};
    Run(command::MeasureTotalHip);
    Click({{18, 36}});
    View().ShowDisplaySet(nullptr);
    EXPECT_FALSE(State(command::MeasureTotalHip).checked.value_or(false));
}

TEST_F(OrthoCommandsTest, TemplatesMakeOneProsthesisAtItsTrueSize) {
    const auto& cup = InstallTemplate(OrthoComponentType::Cup, 50);
    const auto& largerCup = InstallTemplate(OrthoComponentType::Cup, 60);
    const auto& stem = InstallTemplate(OrthoComponentType::Stem, 90);
    View().PlaceProsthesisTemplate(cup, 0);
    const auto* const prosthesis = View().GetSelectedProsthesis();
    ASSERT_TRUE(prosthesis);
    const RECT place = prosthesis->GetComponent(0)->GetBoundingRect();
    EXPECT_NEAR(place.right - place.left, 50 / PixelSize(), 1);
    const SIZE viewport = View().GetPixelManager().GetViewportSize();
    const POINT middle = View().GetState().ToOverlayPoint({viewport.cx / 2, viewport.cy / 2});
    EXPECT_NEAR(place.left + place.right, 2 * middle.x, 2);
    EXPECT_NEAR(place.top + place.bottom, 2 * middle.y, 2);

    View().PlaceProsthesisTemplate(stem, 1);
    View().PlaceProsthesisTemplate(largerCup, 0);
    EXPECT_EQ(View().GetSelectedProsthesis(), prosthesis);
    EXPECT_EQ(prosthesis->GetComponent(0)->GetTemplateData().GetDisplayName(), "60");
    const RECT larger = prosthesis->GetComponent(0)->GetBoundingRect();
    EXPECT_NEAR(larger.left + larger.right, place.left + place.right, 2) << "it has the same centre";
    EXPECT_TRUE(prosthesis->GetComponent(1));

    DMOrthoTemplateDataId rightCup = cup.GetId();
    rightCup.side = OrthoSide::Right;
    for (const auto& ofOtherJoint : {DMOrthoTemplateData(rightCup), InstallTemplate(OrthoComponentType::Femur, 70)}) {
        View().PlaceProsthesisTemplate(ofOtherJoint, 0);
        EXPECT_NE(View().GetSelectedProsthesis(), prosthesis);
        EXPECT_EQ(prosthesis->GetComponent(0)->GetTemplateData().GetDisplayName(), "60");
    }
    EXPECT_THROW(View().PlaceProsthesisTemplate(cup, 2), DMException);
}

TEST_F(OrthoCommandsTest, AProsthesisForTheOtherSideThanTheImagesIsQuestioned) {
    const auto& leftFemur = InstallTemplate(OrthoComponentType::Femur, 70);
    const auto& largerFemur = InstallTemplate(OrthoComponentType::Femur, 80);
    const test::ScriptedMessageBoxes user{platform::IDNO, platform::IDYES};
    View().GetCurrentImage()->SetAttributeValue(tag::ImageLaterality, "R");
    View().PlaceProsthesisTemplate(leftFemur, 0);
    EXPECT_FALSE(View().GetSelectedProsthesis());
    View().PlaceProsthesisTemplate(leftFemur, 0);
    EXPECT_TRUE(View().GetSelectedProsthesis());
    EXPECT_THAT(user.Texts(), Each(StartsWith("Side of the image: Right\nSide of the prosthesis: Left\n")));
    View().PlaceProsthesisTemplate(largerFemur, 0);
    EXPECT_EQ(user.Texts().size(), 2) << "another size of it raises no new question";

    Run(command::DeleteAnnotation); // so that a new prosthesis begins
    View().GetCurrentImage()->SetAttributeValue(tag::ImageLaterality, "L");
    View().PlaceProsthesisTemplate(leftFemur, 0);
    EXPECT_TRUE(View().GetSelectedProsthesis());
    EXPECT_EQ(user.Texts().size(), 2);
}

TEST_F(OrthoCommandsTest, WhatWasMeasuredAndPlannedBeforeTheSidesWereCorrectedIsMarked) {
    const test::ScriptedMessageBoxes user{platform::IDOK};
    Run(command::MeasureTotalHip);
    Click({{82, 144}, {240, 140}, {100, 200}, {218, 200}, {50, 210}, {268, 203}});
    View().PlaceProsthesisTemplate(InstallTemplate(OrthoComponentType::Cup, 50), 0);
    const auto hips = Contains("Hips and image tell different sides");
    const auto prosthesis = Contains(prosthesisOnOtherSide);
    const auto getTexts = [this](std::uint32_t tag, const char* value) {
        View().GetCurrentImage()->SetAttributeValue(tag, value);
        station.document.UpdateAllViews(nullptr, hint::PresentationOutdated);
        return GetTexts(View());
    };
    for (const unsigned turn : {command::Mirror, command::RotateRight, command::ResetView}) {
        Run(turn);
        EXPECT_THAT(getTexts(tag::PatientOrientation, "R\\F"), AllOf(hips, prosthesis));
        EXPECT_THAT(getTexts(tag::PatientOrientation, "A\\F"), Not(AnyOf(hips, prosthesis))) << "tells no sides";
        EXPECT_THAT(getTexts(tag::PatientOrientation, "L\\F"), Not(AnyOf(hips, prosthesis)));
    }
    EXPECT_THAT(getTexts(tag::ImageLaterality, "R"), prosthesis) << "made for a left leg";
    EXPECT_THAT(getTexts(tag::ImageLaterality, "L"), Not(prosthesis));
}

TEST_F(OrthoCommandsTest, ATemplateOnTheOtherOfTwoKneesIsMarked) {
    SetOrientation("L\\F");
    View().GetCurrentImage()->SetAttributeValue(tag::ImageLaterality, "B");
    View().PlaceProsthesisTemplate(InstallTemplate(OrthoComponentType::Femur, 70), 0); // for a left knee
    EXPECT_THAT(GetTexts(View()), Not(Contains(prosthesisOnOtherSide))) << "the user has yet to move it";
    const RECT place = View().GetSelectedProsthesis()->GetComponent(0)->GetBoundingRect();
    const POINT edge{place.left, (place.top + place.bottom) / 2};
    Drag(edge, {edge.x - 80, edge.y});
    EXPECT_THAT(GetTexts(View()), Contains(prosthesisOnOtherSide));
    Drag({edge.x - 80, edge.y}, {edge.x + 80, edge.y});
    EXPECT_THAT(GetTexts(View()), Not(Contains(prosthesisOnOtherSide)));
}

TEST_F(OrthoCommandsTest, TemplatesFitThePatientsSideHoweverThePictureIsMirrored) {
    const auto isMirroredIn = [this](const char* rowsAndColumns) {
        SetOrientation(rowsAndColumns);
        Run(command::DeleteAnnotation); // so that a new prosthesis begins
        View().PlaceProsthesisTemplate(InstallTemplate(OrthoComponentType::Cup, 50), 0);
        std::string record;
        View().GetSelectedProsthesis()->WriteRecord(record, {});
        return record.ends_with(" 1");
    };
    EXPECT_FALSE(isMirroredIn("L\\F"));
    EXPECT_TRUE(isMirroredIn("R\\F")) << "as it was stored";
    EXPECT_FALSE(isMirroredIn("A\\F")) << "from the side";
    Run(command::Mirror);
    EXPECT_FALSE(isMirroredIn("L\\F"));
    EXPECT_TRUE(isMirroredIn("R\\F"));
    EXPECT_TRUE(isMirroredIn("A\\F"));
}

TEST_F(OrthoCommandsTest, TemplatesComeUprightOnTheScreenHoweverTheImageIsStored) {
    const struct {
        const char* rowsAndColumns;
        unsigned turn;
        bool isMirrored; // on the screen
    } cases[] = {{"", command::RotateRight, false},    {"F\\R", command::RotateRight, false},
                 {"F\\L", command::RotateRight, true}, {"H\\L", command::RotateLeft, false},
                 {"L\\H", command::Flip, false},       {"", command::Flip, false}};
    for (const auto& [rowsAndColumns, turn, isMirrored] : cases) {
        Run(command::DeleteAnnotation); // so that a new prosthesis begins
        SetOrientation(rowsAndColumns);
        Run(command::ResetView);
        Run(turn);
        View().PlaceProsthesisTemplate(InstallTemplate(OrthoComponentType::Cup, 50), 0);
        const auto& corners = View().GetSelectedProsthesis()->GetComponent(0)->GetPolygons().front()->GetPoints();
        const auto toScreen = [this](POINT point) {
            return View().GetState().GetTransformationWithoutAspectRatio().ImageToDisplayPoint(point);
        };
        const POINT start = toScreen(corners[0]), across = toScreen(corners[1]), down = toScreen(corners[3]);
        EXPECT_EQ(across.x < start.x, isMirrored) << rowsAndColumns << ", " << turn;
        EXPECT_NEAR(across.y, start.y, 1);
        EXPECT_GT(down.y, start.y + 10) << rowsAndColumns << ", " << turn;
        EXPECT_THAT(GetTexts(View()), Not(Contains(prosthesisOnOtherSide))) << rowsAndColumns << ", " << turn;
    }
}

// The medial line of the hips, at x = 159, crosses the template.
TEST_F(OrthoCommandsTest, ADragMovesTheTemplateAndNotTheHipsBelowItAndCanBeUndone) {
    const test::ScriptedMessageBoxes user{platform::IDOK};
    Run(command::MeasureTotalHip);
    Click({{82, 144}, {240, 140}, {100, 200}, {218, 200}, {50, 210}, {268, 203}});
    const auto hips = View().GetTotalHipMeasurement()->GetAdjustmentPoints();
    View().PlaceProsthesisTemplate(InstallTemplate(OrthoComponentType::Cup, 90), 0);
    auto& cup = *View().GetSelectedProsthesis()->GetComponent(0);
    cup.CentreAt({170, 100});
    const RECT before = cup.GetBoundingRect();
    const auto drag = [&](POINT from, POINT to) {
        QTest::mousePress(&View(), Qt::LeftButton, {}, At(from));
        QTest::mouseMove(&View(), At(to));
        QTest::mouseRelease(&View(), Qt::LeftButton, {}, At(to));
    };
    Click({{5, 5}}); // which selects nothing
    for (const char* const state : {"new", "selected"}) {
        drag({159, cup.GetBoundingRect().top}, {165, cup.GetBoundingRect().top + 8});
        EXPECT_EQ(View().GetTotalHipMeasurement()->GetAdjustmentPoints(), hips) << state;
    }
    EXPECT_EQ(cup.GetBoundingRect(), (RECT{before.left + 12, before.top + 16, before.right + 12, before.bottom + 16}));
    CCommandHistory::Instance().Undo();
    CCommandHistory::Instance().Undo();
    EXPECT_EQ(cup.GetBoundingRect(), before);

    drag({159, 20}, {165, 20});
    EXPECT_EQ(View().GetTotalHipMeasurement()->GetAdjustmentPoint(0).x, hips.front().x + 6) << "the line by itself";
    CCommandHistory::Instance().Undo();
    EXPECT_EQ(View().GetTotalHipMeasurement()->GetAdjustmentPoints(), hips);

    constexpr std::size_t endsOfLinesAcross[] = {11, 13};
    for (const std::size_t index : endsOfLinesAcross) {
        EXPECT_FALSE(View().GetTotalHipMeasurement()->GetRightOffset()) << "both lines have to be fitted";
        const POINT end = hips.at(index);
        drag(end, {end.x - 20, end.y + 5});
    }
    EXPECT_TRUE(View().GetTotalHipMeasurement()->GetRightOffset());
    CCommandHistory::Instance().Undo();
    EXPECT_FALSE(View().GetTotalHipMeasurement()->GetRightOffset()) << "the femur is not fitted again";
}

TEST_F(OrthoCommandsTest, UndoTakesBackWhatWasPlacedLast) {
    const auto getSizes = [this] {
        std::vector<std::string> sizes;
        for (const auto& annotation : View().GetCurrentImage()->GetAnnotationsOverlay()->GetAnnotationList())
            if (const auto* const prosthesis = dynamic_cast<DMOrthoProsthesisAnnotation*>(annotation.get()))
                for (const int index : {0, 1})
                    if (const auto* const component = prosthesis->GetComponent(index))
                        sizes.push_back(component->GetTemplateData().GetDisplayName());
        return sizes;
    };
    View().PlaceProsthesisTemplate(InstallTemplate(OrthoComponentType::Cup, 50), 0);
    View().PlaceProsthesisTemplate(InstallTemplate(OrthoComponentType::Cup, 60), 0);
    View().PlaceProsthesisTemplate(InstallTemplate(OrthoComponentType::Stem, 90), 1);
    EXPECT_THAT(getSizes(), ElementsAre("60", "90"));
    CCommandHistory::Instance().Undo();
    EXPECT_THAT(getSizes(), ElementsAre("60"));
    CCommandHistory::Instance().Redo();
    EXPECT_THAT(getSizes(), ElementsAre("60", "90"));
    CCommandHistory::Instance().Undo();
    CCommandHistory::Instance().Undo();
    EXPECT_THAT(getSizes(), ElementsAre("50"));
    CCommandHistory::Instance().Undo();
    EXPECT_THAT(getSizes(), IsEmpty());
}

TEST_F(OrthoCommandsTest, ATemplateThatCannotBePlacedLeavesNothing) {
    const test::ScriptedMessageBoxes user{platform::IDOK, platform::IDOK};
    const DMOrthoTemplateData missing(
        {"missing", "Square", OrthoComponentType::Cup, OrthoSide::Left, OrthoImageOrientation::AP});
    View().PlaceProsthesisTemplate(missing, 0);
    View().GetCurrentImage()->SetAttributeValue(tag::PixelSpacing, "0\\0");
    View().PlaceProsthesisTemplate(InstallTemplate(OrthoComponentType::Cup, 50), 0);
    EXPECT_THAT(user.Texts(),
                ElementsAre(StartsWith("Could not find template file\n"), HasSubstr("has not been calibrated")));
    EXPECT_EQ(View().GetCurrentImage()->GetAnnotationsOverlay()->GetAnnotationCount(), 0);
}

TEST_F(OrthoCommandsTest, TheRightButtonTurnsATemplateAndElsewhereChangesTheWindow) {
    View().PlaceProsthesisTemplate(InstallTemplate(OrthoComponentType::Cup, 90), 0);
    const auto& cup = *View().GetSelectedProsthesis()->GetComponent(0);
    const RECT place = cup.GetBoundingRect();
    const POINT middle{(place.left + place.right) / 2, (place.top + place.bottom) / 2};
    const auto drag = [&](POINT from, POINT to) {
        QTest::mousePress(&View(), Qt::RightButton, {}, At(from));
        QTest::mouseMove(&View(), At(to));
        QTest::mouseRelease(&View(), Qt::RightButton, {}, At(to));
    };
    const double width = View().GetState().GetWindowLevel().GetWidth();
    drag({place.right, middle.y}, {middle.x, place.bottom});
    EXPECT_NEAR(cup.GetAngle(), 90, 6);
    EXPECT_EQ(View().GetState().GetWindowLevel().GetWidth(), width);

    const float angle = cup.GetAngle();
    drag(middle, {middle.x + 3, middle.y});
    EXPECT_EQ(cup.GetAngle(), angle);
    EXPECT_NE(View().GetState().GetWindowLevel().GetWidth(), width);
}
