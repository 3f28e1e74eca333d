#include "ImageViewer/Commands/DrawingTools.h"
#include "ImageViewer/ViewingStation.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/AttributeChange.h"
#include "LumedraDataModel/Operations/AttributeWriter.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "LumedraInfrastructure/Errors/MissedMessages.h"
#include "LumedraInfrastructure/Undo/CCommandHistory.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Texts/Resources.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlayParser.h"
#include "StudyDataModel/Annotations/DMUnsupportedAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMLengthMeasurementAnnotation.h"
#include "Support/ScriptedDialogs.h"
#include "Support/ScriptedMessageBoxes.h"
#include "Support/Waiting.h"

#include <QDialog>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTest>

#include <gmock/gmock.h>

using namespace std::chrono_literals;
using namespace testing;

namespace {

// Below the tool in its menu
unsigned GetClearingCommand(unsigned tool) {
    for (const auto& menu : platform::LoadMenu(6027))
        if (std::ranges::count(menu.items, tool, &platform::MenuItem::command) == 1)
            return menu.items.back().command;
    ADD_FAILURE() << tool << " is in no menu";
    return command::DeleteAnnotation;
}

class AnnotationCommandsTest : public Test {
protected:
    explicit AnnotationCommandsTest(const samples::Images& images = samples::CrThorax({.matrix = 64})) {
        station.Show(images);
    }

    DMFrameView& View() { return station.GetView(); }
    const DMAnnotationsOverlay& Overlay() { return *View().GetCurrentImage()->GetAnnotationsOverlay(); }
    std::vector<AnnotationType> Types() {
        std::vector<AnnotationType> types;
        for (const auto& annotation : Overlay().GetAnnotationList())
            types.push_back(annotation->GetType());
        return types;
    }
    // Where the mouse has to be for a point of the image
    QPoint At(POINT point) {
        const POINT place = View().GetState().GetTransformationWithoutAspectRatio().ImageToDisplayPoint(point);
        return {place.x + 2, place.y + 2};
    }
    void Click(std::initializer_list<POINT> points, Qt::MouseButton button = Qt::LeftButton) {
        for (const POINT point : points)
            QTest::mouseClick(&View(), button, {}, At(point));
    }
    void Drag(POINT from, POINT to) {
        QTest::mousePress(&View(), Qt::LeftButton, {}, At(from));
        QTest::mouseMove(&View(), At(to));
        QTest::mouseRelease(&View(), Qt::LeftButton, {}, At(to));
    }
    bool Run(unsigned id) { return View().OnCmdMsg(id, 0, {}); }
    bool IsArmed(unsigned id) { return platform::GetCommandState(View(), id).checked.value_or(false); }

    ViewingStation station;
};

} // namespace

TEST_F(AnnotationCommandsTest, WhoMeasuresOnADiscIsToldAtOnceThatItKeepsNothing) {
    station.TakeImagesFromDisc();
    const test::ScriptedMessageBoxes told{platform::IDOK};
    Run(command::MeasureLength);
    Click({{10, 20}, {30, 20}});
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return !told.Texts().empty(); }));
    EXPECT_THAT(told.Texts(), ElementsAre(HasSubstr("Print or export")));
    EXPECT_THAT(Types(), SizeIs(1));
}

TEST_F(AnnotationCommandsTest, EachToolDrawsWithItsClicks) {
    const struct {
        unsigned command;
        int clicks;
        AnnotationType type;
    } tools[] = {
        {command::DrawLine, 2, AnnotationType::Line},
        {command::DrawArrow, 2, AnnotationType::Arrow},
        {command::DrawExtendedLine, 2, AnnotationType::ExtendedLine},
        {command::DrawParallel, 3, AnnotationType::Parallel},
        {command::DrawPerpendicular, 3, AnnotationType::Perpendicular},
        {command::DrawLongitudinalAxis, 4, AnnotationType::LongitudinalAxis},
        {command::DrawCircle, 3, AnnotationType::Circle},
        {command::DrawRectangle, 2, AnnotationType::Rectangle},
        {command::DrawEllipse, 6, AnnotationType::Ellipse},
        {command::MeasureLength, 2, AnnotationType::LengthMeasurement},
        {command::MeasureAngle, 3, AnnotationType::AngleMeasurement},
        {command::MeasureCobbsAngle, 4, AnnotationType::AngleMeasurement},
        {command::MeasureRatio, 4, AnnotationType::RatioMeasurement},
        {command::MeasureCurve, 3, AnnotationType::CurveMeasurement},
        {command::MeasureCircularArea, 3, AnnotationType::CircAreaMeasurement},
        {command::MeasureRectangularArea, 2, AnnotationType::RectAreaMeasurement},
        {command::MeasureHip, 4, AnnotationType::HipMeasurement},
    };
    constexpr POINT places[] = {{10, 20}, {30, 12}, {50, 22}, {48, 40}, {30, 50}, {12, 42}};
    for (const auto& [command, clicks, type] : tools) {
        ASSERT_TRUE(Run(command));
        EXPECT_TRUE(IsArmed(command));
        for (int click = 0; click < clicks; ++click)
            Click({places[click]});
        EXPECT_THAT(Types(), ElementsAre(type)) << command;
        EXPECT_FALSE(IsArmed(command));
        ASSERT_TRUE(Run(command::DeleteAnnotation));
        EXPECT_THAT(Types(), IsEmpty());
    }
}

TEST_F(AnnotationCommandsTest, WhatEachToolDrawsIsSeenAndCanBeReadAgainAndCleared) {
    constexpr POINT places[] = {{10, 20}, {30, 12}, {50, 22}, {48, 40}, {30, 50}, {12, 42}};
    const test::ScriptedDialogs user({[](platform::Dialog& dialog) {
        QTest::keyClicks(dialog.Control(6208), "Fracture");
        QTest::keyClick(dialog.Control(6208), Qt::Key_Return);
    }});
    const QImage untouched = View().grab().toImage();
    for (const DrawingTool& tool : GetDrawingTools()) {
        if (tool.command == command::CalibrateWithLine || tool.command == command::CalibrateWithCircle)
            continue; // they leave nothing behind
        Run(tool.command);
        for (const POINT place : std::span(places).first(tool.clicks))
            Click({place});
        ASSERT_THAT(Types(), SizeIs(1)) << tool.command;
        EXPECT_NE(View().grab().toImage(), untouched) << tool.command;

        DMAnnotation& drawn = *Overlay().GetAnnotationList().front();
        drawn.SetTextOffset({0, 5000});
        View().Redraw();
        EXPECT_EQ(View().grab().toImage(), untouched) << tool.command << ": a part stays behind while it is dragged";
        drawn.ResetTextOffset();

        std::string stored;
        Overlay().WriteAnnotations(stored);
        DMAnnotationsOverlay opened(Overlay().GetRecordCoordinates());
        DMAnnotationsOverlayParser(opened).Parse(stored);
        ASSERT_THAT(opened.GetAnnotationList(), SizeIs(1)) << tool.command;
        EXPECT_EQ(opened.GetAnnotationList().front()->GetType(), Types().front()) << stored;
        Run(GetClearingCommand(tool.command));
        ASSERT_EQ(View().grab().toImage(), untouched) << tool.command;
    }
}

TEST_F(AnnotationCommandsTest, EveryDragCanBeUndone) {
    const auto getRecords = [this] {
        std::string records;
        Overlay().WriteAnnotations(records);
        return records;
    };
    constexpr POINT places[] = {{10, 20}, {30, 12}, {50, 22}, {48, 40}, {30, 50}, {12, 42}};
    for (const DrawingTool& tool : GetDrawingTools()) {
        if (tool.command == command::DrawText || tool.command == command::CalibrateWithLine ||
            tool.command == command::CalibrateWithCircle)
            continue; // no points to drag
        Run(tool.command);
        for (const POINT place : std::span(places).first(tool.clicks))
            Click({place});
        ASSERT_THAT(Types(), SizeIs(1)) << tool.command;
        const auto& drawn = *Overlay().GetAnnotationList().front();
        std::vector<std::string> states{getRecords()};
        for (int index = 0; index < drawn.GetAdjustmentPointCount(); ++index) {
            const POINT point = drawn.GetAdjustmentPoint(index);
            Drag(point, {point.x + 3, point.y + 5});
            if (getRecords() != states.back())
                states.push_back(getRecords());
        }
        EXPECT_GT(states.size(), 2U) << tool.command;
        for (; states.size() > 1; states.pop_back()) {
            EXPECT_EQ(getRecords(), states.back()) << tool.command;
            CCommandHistory::Instance().Undo();
        }
        EXPECT_EQ(getRecords(), states.front()) << tool.command;
        CCommandHistory::Instance().Redo();
        EXPECT_NE(getRecords(), states.front()) << tool.command;
        View().GetCurrentImage()->GetAnnotationsOverlay()->DeleteAll(); // by another reader
        DMOverlayHint hint(*View().GetCurrentImage()->GetAnnotationsOverlay());
        station.document.UpdateAllViews(nullptr, hint::AnnotationsChanged, &hint);
        CCommandHistory::Instance().Undo();
        EXPECT_THAT(Types(), IsEmpty());
    }
}

// However the picture is turned and zoomed, the line lies under the clicked points.
TEST_F(AnnotationCommandsTest, DrawsWhereTheUserClicks) {
    Run(command::RotateRight);
    Run(command::Mirror);
    Run(command::ZoomIn);
    Run(command::DrawLine);
    Drag({20, 30}, {40, 35});
    ASSERT_THAT(Types(), ElementsAre(AnnotationType::Line));
    const auto& line = *Overlay().GetAnnotationList().front();
    EXPECT_EQ(line.GetAdjustmentPoint(0), (POINT{20, 30}));
    EXPECT_EQ(line.GetAdjustmentPoint(1), (POINT{40, 35}));
}

TEST_F(AnnotationCommandsTest, ClicksStayOnWhatWasClickedWhenThePictureMoves) {
    Run(command::MeasureLength);
    Click({{20, 30}});
    Run(command::ZoomIn);
    Run(command::Mirror);
    Click({{40, 30}});
    ASSERT_THAT(Types(), ElementsAre(AnnotationType::LengthMeasurement));
    const auto& line = *Overlay().GetAnnotationList().front();
    EXPECT_EQ(line.GetAdjustmentPoint(0), (POINT{20, 30}));
    EXPECT_EQ(line.GetAdjustmentPoint(1), (POINT{40, 30}));
}

TEST_F(AnnotationCommandsTest, AMeasurementBegunElsewhereIsForgotten) {
    station.Hang(1, 2);
    station.document.UpdateAllViews(nullptr, hint::ImagesPlaced);
    Run(command::MeasureLength);
    Click({{10, 10}});
    QTest::keyClick(&station.GetView(1), Qt::Key_Escape);
    station.GetView(1).OnCmdMsg(command::MeasureLength, 0, {});
    Click({{20, 30}});
    EXPECT_THAT(Types(), IsEmpty()) << "a length needs two points";
    Click({{40, 30}});
    ASSERT_THAT(Types(), ElementsAre(AnnotationType::LengthMeasurement));
    EXPECT_EQ(Overlay().GetAnnotationList().front()->GetAdjustmentPoint(0), (POINT{20, 30}));
}

TEST_F(AnnotationCommandsTest, AToolShowsAnnotationsThatWereHidden) {
    Run(command::ShowAnnotationsOverlay);
    ASSERT_FALSE(View().GetState().IsOverlayShown(OverlayType::Annotations));
    Run(command::MeasureLength);
    EXPECT_TRUE(View().GetState().IsOverlayShown(OverlayType::Annotations));
    Run(command::ShowAnnotationsOverlay);
    Drag({10, 20}, {30, 12});
    EXPECT_THAT(Types(), ElementsAre(AnnotationType::LengthMeasurement)) << "not another window";
    EXPECT_TRUE(View().GetState().IsOverlayShown(OverlayType::Annotations));
}

TEST_F(AnnotationCommandsTest, AnnotationsMayBeHiddenWhileTheMouseButtonIsDown) {
    const auto dragAndHide = [&](POINT from, POINT to) {
        QTest::mousePress(&View(), Qt::LeftButton, {}, At(from));
        QTest::mouseMove(&View(), At(to));
        Run(command::ShowAnnotationsOverlay);
        QTest::mouseRelease(&View(), Qt::LeftButton, {}, At(to));
    };
    Run(command::MeasureLength);
    dragAndHide({10, 20}, {30, 12});
    EXPECT_THAT(Types(), ElementsAre(AnnotationType::LengthMeasurement));
    EXPECT_TRUE(View().GetState().IsOverlayShown(OverlayType::Annotations)) << "the new one is to be seen";
    dragAndHide({30, 12}, {40, 40});
    EXPECT_EQ(Overlay().GetAnnotationList().front()->GetAdjustmentPoint(1), (POINT{40, 40}));
}

TEST_F(AnnotationCommandsTest, ADialogThatComesUpWhileTheMouseButtonIsDownEndsTheDrag) {
    Run(command::DrawLine);
    Click({{10, 10}, {40, 10}});
    QTest::mousePress(&View(), Qt::LeftButton, {}, At({25, 10}));
    QTest::mouseMove(&View(), At({25, 20}));
    QDialog dialog;
    dialog.setModal(true);
    dialog.show();
    dialog.close(); // the button has gone up meanwhile
    const auto& line = *Overlay().GetAnnotationList().front();
    EXPECT_EQ(line.GetAdjustmentPoint(0), (POINT{10, 20}));
    QTest::mouseMove(&View(), At({25, 50}));
    Drag({25, 20}, {25, 30});
    EXPECT_EQ(line.GetAdjustmentPoint(0), (POINT{10, 30}));
}

TEST_F(AnnotationCommandsTest, EscapeAndARightClickLeadOut) {
    for (const bool usesKey : {true, false}) {
        Run(command::DrawCircle);
        Click({{10, 10}, {20, 20}});
        if (usesKey)
            QTest::keyClick(&View(), Qt::Key_Escape);
        else
            Click({{30, 30}}, Qt::RightButton);
        EXPECT_FALSE(IsArmed(command::DrawCircle));
        Click({{30, 10}});
        EXPECT_THAT(Types(), IsEmpty());
    }
}

TEST_F(AnnotationCommandsTest, PointsThatMakeNoShapeAreRefusedAndTheToolWaitsForOthers) {
    const test::ScriptedMessageBoxes user{platform::IDOK};
    Run(command::DrawCircle);
    Click({{10, 10}, {20, 20}, {30, 30}});
    EXPECT_THAT(user.Texts(), ElementsAre("The circle is not valid"));
    Click({{10, 10}, {20, 20}, {10, 30}});
    EXPECT_THAT(Types(), ElementsAre(AnnotationType::Circle));
}

TEST_F(AnnotationCommandsTest, AnnotationsAreMovedReshapedAndCleared) {
    Run(command::DrawLine);
    Click({{10, 10}, {40, 10}});
    Drag({25, 10}, {25, 20});
    const auto& line = *Overlay().GetAnnotationList().front();
    EXPECT_EQ(line.GetAdjustmentPoint(0), (POINT{10, 20}));
    Drag({40, 20}, {40, 50});
    EXPECT_EQ(line.GetAdjustmentPoint(0), (POINT{10, 20}));
    EXPECT_EQ(line.GetAdjustmentPoint(1), (POINT{40, 50}));

    Run(command::MeasureLength);
    Click({{5, 60}, {60, 60}});
    Run(command::ClearAnnotations);
    EXPECT_THAT(Types(), ElementsAre(AnnotationType::LengthMeasurement));
    Run(command::ClearMeasurements);
    EXPECT_THAT(Types(), IsEmpty());
}

TEST_F(AnnotationCommandsTest, APlanThatCannotBeShownHereIsNotCleared) {
    View().GetCurrentImage()->GetAnnotationsOverlay()->AddAnnotation(
        std::make_unique<DMUnsupportedAnnotation>("Y 1 2"));
    for (const unsigned id : {command::ClearAnnotations, command::ClearMeasurements})
        Run(id);
    EXPECT_THAT(Types(), ElementsAre(AnnotationType::Unsupported));
}

TEST_F(AnnotationCommandsTest, WhatIsDrawnIsTakenAwayWithUndo) {
    Run(command::DrawLine);
    Click({{10, 10}, {40, 10}});
    Run(command::MeasureLength);
    Click({{5, 60}, {60, 60}});
    CCommandHistory::Instance().Undo();
    EXPECT_THAT(Types(), ElementsAre(AnnotationType::Line));
    EXPECT_FALSE(GetCommandState(View(), command::DeleteAnnotation).enabled) << "nothing is selected";
    CCommandHistory::Instance().Redo();
    EXPECT_THAT(Types(), UnorderedElementsAre(AnnotationType::Line, AnnotationType::LengthMeasurement));
    CCommandHistory::Instance().Undo();
    CCommandHistory::Instance().Undo();
    EXPECT_THAT(Types(), IsEmpty());
}

TEST_F(AnnotationCommandsTest, WhatIsDeletedComesBackWithUndo) {
    Run(command::DrawLine);
    Click({{10, 10}, {40, 10}});
    Run(command::MeasureLength);
    Click({{5, 60}, {60, 60}});
    for (const unsigned id : {command::ClearAnnotations, command::ClearMeasurements, command::DeleteAnnotation}) {
        if (id == command::DeleteAnnotation)
            Click({{30, 60}});
        Run(id);
        EXPECT_THAT(Types(), SizeIs(1)) << id;
        CCommandHistory::Instance().Undo();
        EXPECT_THAT(Types(), UnorderedElementsAre(AnnotationType::Line, AnnotationType::LengthMeasurement)) << id;
        CCommandHistory::Instance().Redo();
        EXPECT_THAT(Types(), SizeIs(1)) << id;
        CCommandHistory::Instance().Undo();
    }
}

TEST_F(AnnotationCommandsTest, UndoLeavesWhatAColleagueHasDrawnMeanwhile) {
    Run(command::DrawLine);
    Click({{10, 10}, {40, 10}});
    Drag({25, 10}, {25, 20});
    View().GetCurrentImage()->SetAttributeValue(tag::GraphAttribute, "N\r\nC 30 40 5");
    View().GetCurrentImage()->ReadNewAnnotations();
    for (int edits = 2; edits > 0; --edits) {
        EXPECT_THAT(Types(), UnorderedElementsAre(AnnotationType::Line, AnnotationType::Circle));
        CCommandHistory::Instance().Undo();
    }
    EXPECT_THAT(Types(), ElementsAre(AnnotationType::Circle));
    CCommandHistory::Instance().Redo();
    EXPECT_THAT(Types(), UnorderedElementsAre(AnnotationType::Line, AnnotationType::Circle));
}

// A larger image beside it must not make a measurement answer to a mouse that is far away.
TEST_F(AnnotationCommandsTest, HandlesAreAsLargeAsTheirOwnImageAsks) {
    Run(command::DrawLine);
    Click({{10, 10}, {40, 10}});
    DMImage larger;
    larger.SetDataset(std::make_unique<DMDataset>(samples::CrThorax({.matrix = 1024}).front()()));
    larger.ValidateDataset();
    const DMPresentationStateManager elsewhere(*larger.GetFrameList()->GetFirstFrame());
    Drag({40, 18}, {40, 50});
    EXPECT_EQ(Overlay().GetAnnotationList().front()->GetAdjustmentPoint(1), (POINT{40, 10}));
}

// On the screen both ends of the length are 180 pixels apart.
TEST_F(AnnotationCommandsTest, OnAMagnifiedImageADragBesideAMeasurementChangesTheWindowOnly) {
    station.document.GetWorkList().RemoveAllChildren();
    station.Show(samples::CrThorax({.matrix = 1024}));
    View().SetZoom(3);
    const SIZE viewport = View().GetPixelManager().GetViewportSize();
    const POINT start = View().GetState().ToOverlayPoint({viewport.cx / 2, viewport.cy / 2});
    const POINT end{start.x + 60, start.y};
    Run(command::MeasureLength);
    Click({start, end});
    const auto& length = *Overlay().GetAnnotationList().front();
    const auto drag = [&](QPoint fromEnd, QPoint travel) {
        const QPoint pressed = At(end) + fromEnd;
        QTest::mousePress(&View(), Qt::LeftButton, {}, pressed);
        QTest::mouseMove(&View(), pressed + travel);
        QTest::mouseRelease(&View(), Qt::LeftButton, {}, pressed + travel);
    };
    const double width = View().GetState().GetWindowLevel().GetWidth();
    drag({0, 20}, {45, 0});
    EXPECT_THAT(length.GetAdjustmentPoints(), ElementsAre(start, end));
    EXPECT_NE(View().GetState().GetWindowLevel().GetWidth(), width);

    drag({0, 6}, {45, 0});
    EXPECT_THAT(length.GetAdjustmentPoints(), ElementsAre(start, POINT{end.x + 15, end.y})) << "no more than the mouse";
}

TEST_F(AnnotationCommandsTest, AResetViewMarksNothing) {
    Run(command::DrawLine);
    Click({{10, 10}, {40, 10}});
    Run(command::ResetView);
    EXPECT_FALSE(Overlay().GetAnnotationList().front()->IsSelected());
}

TEST_F(AnnotationCommandsTest, AnAnnotationStaysWhereItWasDraggedWhenTheUserGoesOnMeanwhile) {
    Run(command::DrawLine);
    Click({{10, 10}, {40, 10}});
    const auto& line = *Overlay().GetAnnotationList().front();
    QTest::mousePress(&View(), Qt::LeftButton, {}, At({25, 10}));
    QTest::mouseMove(&View(), At({25, 20}));
    View().StepBySeries(1);
    QTest::mouseRelease(&View(), Qt::LeftButton, {}, At({25, 30}));
    EXPECT_EQ(line.GetTextOffset(), POINT());
    EXPECT_EQ(line.GetAdjustmentPoint(0), (POINT{10, 20}));
}

TEST_F(AnnotationCommandsTest, AMeasurementOnOneFrameOfAMovieIsNotSeenOnTheOthers) {
    station.document.GetWorkList().RemoveAllChildren();
    station.Show(samples::Angiography({.matrix = 64, .images = 3}));
    const auto isMeasured = [this] {
        Click({{30, 20}});
        return platform::GetCommandState(View(), command::DeleteAnnotation).enabled;
    };
    View().ActivateFrame(2);
    const QImage former = View().grab().toImage();
    View().ActivateFrame(1);
    Run(command::MeasureLength);
    Click({{10, 20}, {50, 20}});
    EXPECT_TRUE(isMeasured());

    View().ActivateFrame(2);
    EXPECT_EQ(View().grab().toImage(), former);
    EXPECT_FALSE(isMeasured());
    Run(command::ClearMeasurements);
    EXPECT_THAT(Types(), SizeIs(1)) << "what is not seen is not deleted";

    View().ActivateFrame(1);
    EXPECT_TRUE(isMeasured());
    Run(command::ClearMeasurements);
    EXPECT_THAT(Types(), IsEmpty());
}

// The program may be killed while its image is still looked at.
TEST_F(AnnotationCommandsTest, AMeasurementIsNotedOnDiskWithinASecond) {
    const AttributeWriter& writer = station.document.GetOperations().GetAttributeWriter();
    const auto notes = AttributeChange::FindLeftNotes().size();
    Run(command::MeasureLength);
    Click({{10, 20}, {30, 12}});
    EXPECT_TRUE(writer.IsIdle()) << "the click does not wait for that";
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return AttributeChange::FindLeftNotes().size() > notes; }, 1s));
}

TEST_F(AnnotationCommandsTest, AKnownLengthGivesAllMeasurementsTheirUnit) {
    const test::ScriptedDialogs user({[](platform::Dialog& dialog) {
        auto& edit = *dialog.Control<QLineEdit>(6209);
        auto& ok = *dialog.Control<QPushButton>(platform::IDOK);
        edit.setText("0");
        ok.click();
        EXPECT_TRUE(dialog.isVisible()) << "nothing is that long";
        edit.setText("200,0");
        ok.click();
    }});
    Run(command::MeasureLength);
    Click({{10, 20}, {30, 20}});
    const auto& length = dynamic_cast<DMLengthMeasurementAnnotation&>(*Overlay().GetAnnotationList().front());
    Run(command::CalibrateWithLine);
    Click({{10, 40}, {50, 40}});
    EXPECT_NEAR(length.GetLength(), 100, 1e-6);
    EXPECT_EQ(length.GetLabel().GetText(), "100.0 mm");
    EXPECT_THAT(Types(), SizeIs(1)) << "the known line is gone";
}

namespace {

auto TypeLength(const char* length) {
    return [=](platform::Dialog& dialog) {
        dialog.Control<QLineEdit>(6209)->setText(length);
        dialog.Control<QPushButton>(platform::IDOK)->click();
    };
}

} // namespace

// The image is 64 pixels and 352 mm high, and 20 pixels of it are 100 mm of the patient.
class CalibrationTest : public AnnotationCommandsTest {
protected:
    CalibrationTest() { View().GetCurrentImage()->SetAttributeValue(tag::ImagerPixelSpacing, "5.5\\5.5"); }

    double Calibrate() {
        Run(command::CalibrateWithLine);
        Click({{10, 40}, {30, 40}});
        DMCalibrationInfo calibration;
        View().GetCurrentImage()->GetCalibration(calibration);
        return calibration.spacingX;
    }
};

TEST_F(CalibrationTest, ALengthThatNoPatientFitsIsAskedAbout) {
    {
        const test::ScriptedDialogs user({TypeLength("1000"), TypeLength("10"), TypeLength("100")});
        const test::ScriptedMessageBoxes boxes{platform::IDNO, platform::IDNO};
        EXPECT_DOUBLE_EQ(Calibrate(), 5);
        EXPECT_THAT(boxes.Texts(), ElementsAre(AllOf(HasSubstr("is 1000 mm long"), HasSubstr("320.0 cm high"),
                                                     HasSubstr("a height of 35.2 cm")),
                                               HasSubstr("3.2 cm high")));
    }
    const test::ScriptedDialogs user({TypeLength("120")});
    const test::ScriptedMessageBoxes boxes{platform::IDYES};
    EXPECT_DOUBLE_EQ(Calibrate(), 6) << "the user knows better";
}

TEST_F(CalibrationTest, ALengthThatMakesASliceSmallerThanItIsIsAskedAbout) {
    View().GetCurrentImage()->SetAttributeValue(tag::Modality, "CT");
    const test::ScriptedDialogs user({TypeLength("100"), TypeLength("110")});
    const test::ScriptedMessageBoxes boxes{platform::IDNO};
    EXPECT_DOUBLE_EQ(Calibrate(), 5.5);
}

TEST_F(CalibrationTest, ALengthThatMakesABreastLessThanHalfAsLargeIsAskedAbout) {
    View().GetCurrentImage()->SetAttributeValue(tag::Modality, "MG");
    const test::ScriptedDialogs user({TypeLength("50"), TypeLength("60")});
    const test::ScriptedMessageBoxes boxes{platform::IDNO};
    EXPECT_DOUBLE_EQ(Calibrate(), 3);
}

// Only its region says that its pixels are twice as high as wide.
class HighPixelsTest : public AnnotationCommandsTest {
protected:
    static constexpr double width = 4, height = 8; // in millimetres

    HighPixelsTest() : AnnotationCommandsTest({MakeImage}) {}

    static std::unique_ptr<DcmDataset> MakeImage() {
        auto image = samples::Ultrasound({.matrix = 64, .images = 1}).front()();
        DcmItem* region = nullptr;
        EXPECT_TRUE(image->findAndGetSequenceItem(DCM_SequenceOfUltrasoundRegions, region).good());
        region->putAndInsertFloat64(DCM_PhysicalDeltaX, width / 10);
        region->putAndInsertFloat64(DCM_PhysicalDeltaY, height / 10);
        return image;
    }

    void ClickPixels(POINT from, POINT to) {
        const DMTransformation stretch = View().GetCurrentImage()->GetTransformation();
        Click({stretch.ImageToDisplayPoint(from), stretch.ImageToDisplayPoint(to)});
    }
};

TEST_F(HighPixelsTest, AKnownLengthInOneDirectionCalibratesBoth) {
    const test::ScriptedDialogs user({TypeLength("80")});
    Run(command::CalibrateWithLine);
    ClickPixels({20, 10}, {40, 10});
    for (const POINT end : {POINT{40, 10}, {20, 30}}) {
        Run(command::MeasureLength);
        ClickPixels({20, 10}, end);
    }
    std::vector<std::string> lengths;
    for (const auto& annotation : Overlay().GetAnnotationList())
        lengths.push_back(dynamic_cast<const DMLengthMeasurementAnnotation&>(*annotation).GetLabel().GetText());
    EXPECT_THAT(lengths, ElementsAre("80.0 mm", "160.0 mm"));
}

// Time runs sideways.
class MovementTest : public AnnotationCommandsTest {
protected:
    MovementTest() : AnnotationCommandsTest({MakeImage}) {}

    static std::unique_ptr<DcmDataset> MakeImage() {
        auto image = samples::Ultrasound({.matrix = 64, .images = 1}).front()();
        DcmItem* region = nullptr;
        EXPECT_TRUE(image->findAndGetSequenceItem(DCM_SequenceOfUltrasoundRegions, region).good());
        region->putAndInsertUint16(DCM_PhysicalUnitsXDirection, 4);
        return image;
    }
};

TEST_F(MovementTest, CannotBeCalibrated) {
    const test::ScriptedMessageBoxes boxes{platform::IDOK, platform::IDOK};
    Run(command::CalibrateWithLine);
    Click({{20, 20}, {35, 40}});
    Run(command::CalibrateWithCircle);
    Click({{20, 20}, {35, 40}, {20, 40}});
    EXPECT_THAT(boxes.Texts(), ElementsAre(HasSubstr("cannot be calibrated"), HasSubstr("cannot be calibrated")));
}

TEST_F(AnnotationCommandsTest, WhatIsSelectedStaysSoWhenAnotherViewportChangesTheImage) {
    Run(command::DrawLine);
    Click({{10, 10}, {40, 10}});
    DMOverlayHint changed(Overlay());
    station.document.UpdateAllViews(nullptr, hint::AnnotationsChanged, &changed);
    ASSERT_TRUE(platform::GetCommandState(View(), command::DeleteAnnotation).enabled);
    Click({{30, 50}});
    EXPECT_FALSE(Overlay().GetAnnotationList().front()->IsSelected());
}

TEST_F(AnnotationCommandsTest, WhatAnotherViewportDeletesIsNoLongerMarked) {
    station.Hang(1, 2);
    station.document.UpdateAllViews(nullptr, hint::ImagesPlaced);
    DMFrameView& other = station.GetView(1);
    other.ShowDisplaySet(View().GetDisplaySet());
    ASSERT_EQ(other.GetCurrentImage(), View().GetCurrentImage());
    Run(command::DrawLine);
    Click({{10, 10}, {40, 10}});
    const POINT place = other.GetState().GetTransformationWithoutAspectRatio().ImageToDisplayPoint({25, 10});
    QTest::mouseClick(&other, Qt::LeftButton, {}, {place.x + 2, place.y + 2});
    EXPECT_TRUE(platform::GetCommandState(other, command::DeleteAnnotation).enabled);
    other.OnCmdMsg(command::ShowAnnotationsOverlay, 0, {});
    Run(command::ClearAnnotations);
    other.OnCmdMsg(command::ShowAnnotationsOverlay, 0, {});
    EXPECT_FALSE(platform::GetCommandState(other, command::DeleteAnnotation).enabled);
    QTest::mouseMove(&other, {5, 5});
}

TEST_F(AnnotationCommandsTest, ATextThatHadToMakeWayFollowsTheMouseFromWhereItIsSeen) {
    DMAnnotationsOverlay& overlay = *View().GetCurrentImage()->GetAnnotationsOverlay();
    for (int i = 0; i < 2; ++i)
        overlay.AddAnnotation(std::make_unique<DMTextAnnotation>("N", POINT{20, 20}, true));
    View().grab();
    const auto& text = dynamic_cast<const DMTextAnnotation&>(*overlay.GetAnnotationList().back());
    const RECT place = View().GetPixelManager().GetTextPlaces().at(&text);
    ASSERT_NE(place, RECT({20, 20, 20 + place.Width(), 20 + place.Height()}));
    const POINT middle{(place.left + place.right) / 2, (place.top + place.bottom) / 2};
    Drag(middle, {middle.x + 15, middle.y + 20});
    EXPECT_NEAR(text.GetPosition().x, place.left + 15, 1);
    EXPECT_NEAR(text.GetPosition().y, place.top + 20, 1);
}

TEST_F(AnnotationCommandsTest, ATextThatTheEndOfTheProgramInterruptsIsReadAtTheNextStart) {
    const test::ScriptedDialogs user({[&](platform::Dialog& dialog) {
        QTest::keyClicks(dialog.Control(6208), "Fracture");
        dialog.OnInterrupted();
        QTest::keyClick(dialog.Control(6208), Qt::Key_Escape);
    }});
    Run(command::DrawText);
    Click({{10, 10}});
    const test::ScriptedMessageBoxes nextStart{platform::IDOK};
    ShowMissedMessages();
    EXPECT_THAT(nextStart.Texts(), ElementsAre(HasSubstr("Sample, Sophie (SAMPLE-00), study of 11-03-2024 10:15, "
                                                         "series 1 THORAX PA:\nFracture")));
}

TEST_F(AnnotationCommandsTest, ATextNeverGoesToAnImageThatCameWhileItWasTyped) {
    const auto all = station.document.GetDisplaySets().GetDisplaySets(DMDisplaySetManager::Reports::Excluded);
    const test::ScriptedDialogs user({[&](platform::Dialog& dialog) {
        View().ShowDisplaySet(View().GetDisplaySet() == all.front() ? all.back() : all.front());
        QTest::keyClicks(dialog.Control(6208), "Fracture");
        QTest::keyClick(dialog.Control(6208), Qt::Key_Return);
    }});
    Run(command::DrawText);
    Click({{10, 10}});
    EXPECT_THAT(Types(), IsEmpty());
}
