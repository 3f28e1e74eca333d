#include "LumedraDataModel/Operations/SaveAnnotations.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/AttributeWriter.h"
#include "LumedraDataModel/Operations/SaveCalibration.h"
#include "LumedraDataModel/Workstation.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlayParser.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoProsthesisAnnotation.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateManager.h"
#include "StudyDataModel/Annotations/Measurements/DMLengthMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMExtendedLineAnnotation.h"
#include "StudyDataModel/Annotations/TemplateFolder.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "Support/PracticeArchive.h"
#include "Support/ScriptedMessageBoxes.h"
#include "Support/Waiting.h"
#include "samples/SampleStudies.h"

#include <dcmtk/dcmdata/dctk.h>

#include <gmock/gmock.h>

using namespace std::chrono_literals;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace {

// A workstation that shows the only image of the archive.
class Reader {
public:
    explicit Reader(const test::PracticeArchive& archive) {
        workstation.UseArchive(
            {"Practice", "127.0.0.1", archive.AeTitle(), archive.Port(), ArchiveLocationType::Archive, "", true, 0});
        if (!workstation.QueryProfile("Local All Archive") || !workstation.ExpandPatient("SAMPLE-00"))
            throw std::runtime_error("The image is not found: " + testing::PrintToString(workstation.errors));
        if (!workstation.ViewImages("1 X 1"))
            throw std::runtime_error("The image does not come: " + testing::PrintToString(workstation.errors));
    }

    DMImage& GetImage() {
        return dynamic_cast<DMImage&>(*workstation.GetDocument().GetWorkList().GetSelectedImageElements().at(0));
    }
    void Draw(int x) {
        GetImage().GetAnnotationsOverlay()->AddAnnotation(
            std::make_unique<DMExtendedLineAnnotation>(POINT{x, 0}, POINT{x, 9}, true));
    }
    void Measure() {
        DMCalibrationInfo calibration;
        GetImage().GetCalibration(calibration);
        auto length = std::make_unique<DMLengthMeasurementAnnotation>(POINT{0, 0}, POINT{10, 0}, true);
        length->SetCalibration(calibration);
        GetImage().GetAnnotationsOverlay()->AddAnnotation(std::move(length));
    }
    std::vector<double> GetLengths() {
        std::vector<double> lengths;
        for (const auto& annotation : GetImage().GetAnnotationsOverlay()->GetAnnotationList())
            if (const auto* const length = dynamic_cast<const DMLengthMeasurementAnnotation*>(annotation.get()))
                lengths.push_back(length->GetLength());
        return lengths;
    }
    void Calibrate(double size) { ::Calibrate(GetImage(), size, workstation.GetDocument()); }
    void Parse(const std::string& records) {
        DMAnnotationsOverlayParser parser(*GetImage().GetAnnotationsOverlay());
        parser.Parse(records);
        ASSERT_THAT(parser.GetMessages(), IsEmpty());
        GetImage().CalibrateMeasurements();
    }
    std::vector<RECT> GetPlacesOfTemplates() {
        std::vector<RECT> places;
        for (const auto& annotation : GetImage().GetAnnotationsOverlay()->GetAnnotationList())
            if (annotation->GetType() == AnnotationType::OrthoProsthesis)
                places.push_back(annotation->GetBoundingRect());
        return places;
    }
    DMOrthoTemplateAnnotation& GetTemplate() {
        const auto& annotations = GetImage().GetAnnotationsOverlay()->GetAnnotationList();
        const auto prosthesis = std::ranges::find(annotations, AnnotationType::OrthoProsthesis, &DMAnnotation::GetType);
        return *dynamic_cast<DMOrthoProsthesisAnnotation&>(**prosthesis).GetComponent(0);
    }
    void MoveTemplate(int dx) { GetTemplate().Move(dx, 0); }
    void DeleteAll() {
        auto& overlay = *GetImage().GetAnnotationsOverlay();
        while (!overlay.GetAnnotationList().empty())
            overlay.RemoveAnnotation(overlay.GetAnnotationList().front().get());
    }
    DMAnnotation& GetLine(int x) {
        const auto& annotations = GetImage().GetAnnotationsOverlay()->GetAnnotationList();
        const auto line = std::ranges::find_if(
            annotations, [=](const auto& annotation) { return annotation->GetAdjustmentPoint(0).x == x; });
        if (line == annotations.end())
            throw std::runtime_error("There is no line at " + std::to_string(x));
        return **line;
    }
    void Move(int x, int newX) {
        DMAnnotation& line = GetLine(x);
        line.SetSelected(true); // as always after the mouse
        line.Move(newX - x, 0);
    }
    void Delete(int x) { GetImage().GetAnnotationsOverlay()->RemoveAnnotation(&GetLine(x)); }
    void BeginToSave() { SaveAnnotations(GetImage(), workstation.GetDocument()); }
    bool IsSaved() { return workstation.GetDocument().GetOperations().GetAttributeWriter().IsIdle(); }
    void Save() {
        BeginToSave();
        ASSERT_TRUE(test::ProcessEventsUntil([&] { return IsSaved(); }));
    }
    std::vector<int> GetLines() {
        std::vector<int> lines;
        for (const auto& annotation : GetImage().GetAnnotationsOverlay()->GetAnnotationList())
            lines.push_back(annotation->GetAdjustmentPoint(0).x);
        return lines;
    }

private:
    Workstation workstation;
};

const DMOrthoTemplateDataId cup{"cup", "X200", OrthoComponentType::Cup, OrthoSide::Left, OrthoImageOrientation::AP};

class SaveAnnotationsTest : public testing::Test {
protected:
    // The folder of the templates is looked up only once, and each workstation begins with empty settings.
    static void SetUpTestSuite() {
        const TemplateFolder folder;
        folder.Write("Template.ini", "Version=1.0\r\n");
        folder.Write("cup", "*points\r\npolygons=1\r\nrot.x=1000\r\nrot.y=1000\r\n"
                            "0.x=0\r\n0.y=0\r\n1.x=2000\r\n1.y=0\r\n2.x=2000\r\n2.y=2000\r\n");
        DMOrthoTemplateData(cup).Load();
    }

    static std::filesystem::path ImageFolder() {
        static const auto folder =
            samples::Save({samples::CrThorax({.matrix = 16})}, test::SandboxFolder() / "image-of-two-readers");
        return folder;
    }

    test::PracticeArchive archive{{.objects = {ImageFolder()}}};
    Reader first{archive}, second{archive};
};

// A cup of 20 mm is planned, with its joint at (110, 210).
class TemplateOfTwoReadersTest : public SaveAnnotationsTest {
protected:
    TemplateOfTwoReadersTest() {
        DMOrthoTemplateManager::GetInstance().AddTemplate(std::make_unique<DMOrthoTemplateData>(cup));
        first.Calibrate(1);
        first.Parse("Y 100 200 0.000000 'X200,c,l,a,cup' 0 0 0.000000 '' 0");
        first.Save();
    }
};

} // namespace

TEST_F(TemplateOfTwoReadersTest, TheArchiveGetsARecordForEachAnnotationAndNothingElse) {
    const auto makeImageOfHighPixels = [] {
        auto image = samples::CrThorax({.matrix = 16}).front()();
        image->putAndInsertString(DCM_PixelSpacing, "0.8\\0.4");
        return image;
    };
    const test::PracticeArchive highPixels{
        {.objects = {samples::Save({{makeImageOfHighPixels}}, test::SandboxFolder() / "image-of-high-pixels")}}};
    Reader reader(highPixels);
    const auto getStoredText = [&] {
        return Reader(highPixels).GetImage().FindAttribute(tag::GraphAttribute)->GetValue();
    };
    reader.GetImage().GetAnnotationsOverlay()->AddAnnotation(
        std::make_unique<DMLengthMeasurementAnnotation>(POINT{0, 0}, POINT{10, 5}, true));
    reader.Parse("Y 100 200 0.000000 'X200,c,l,a,cup' 0 0 0.000000 '' 0\r\nV 10 0 0 0 0 0 0 10");
    reader.Parse("L 1 2 3 4\r\n# 5 L 1 2 3 4");
    reader.Save();
    EXPECT_EQ(getStoredText(), "N\r\n"
                               "J 0 0 10 2.5\r\n"
                               "Y 100 200 0.000000 'X200,c,l,a,cup' 0 0 0.000000 '' 0\r\n"
                               "V 10 0 0 0 0 0 0 10\r\n"
                               "L 1 2 3 4\r\n"
                               "# 5 L 1 2 3 4");
    reader.DeleteAll();
    reader.Save();
    EXPECT_EQ(getStoredText(), "");
}

TEST_F(SaveAnnotationsTest, TheMarksOfTwoReadersSurvive) {
    first.Draw(1);
    first.Save();
    second.Draw(12);
    second.Save();
    EXPECT_THAT(second.GetLines(), ElementsAre(12, 1)) << "seen at once";
    first.Delete(1);
    first.Draw(3);
    first.Save();
    EXPECT_THAT(first.GetLines(), ElementsAre(3, 12));
    EXPECT_THAT(Reader(archive).GetLines(), ElementsAre(3, 12));
    for (const int line : {12, 1})
        second.Delete(line);
    second.Save();
    EXPECT_THAT(second.GetLines(), ElementsAre(3));
}

TEST_F(SaveAnnotationsTest, WhatOneReaderCorrectsIsCorrectedForTheOther) {
    first.Draw(1);
    first.Draw(2);
    first.Save();
    second.Draw(12);
    second.Save();
    first.Delete(1);
    first.Draw(3);
    first.Save();
    second.Draw(13);
    second.Save();
    EXPECT_THAT(second.GetLines(), UnorderedElementsAre(2, 12, 3, 13)) << "the first line is gone for both";
    EXPECT_THAT(Reader(archive).GetLines(), UnorderedElementsAre(2, 12, 3, 13));
}

TEST_F(SaveAnnotationsTest, AnArchiveThatCannotBeAskedKeepsWhatItHas) {
    first.Draw(1);
    first.Save();
    archive.Order("fault find status 0xA700 times 2");
    second.Draw(12);
    second.Save();
    EXPECT_THAT(Reader(archive).GetLines(), UnorderedElementsAre(1, 12));
}

TEST_F(SaveAnnotationsTest, TwoReadersMaySaveAtTheSameMoment) {
    archive.Order("fault find delay 200"); // each asks before the other has stored
    first.Draw(1);
    second.Draw(12);
    first.BeginToSave();
    second.BeginToSave();
    ASSERT_TRUE(test::ProcessEventsUntil([&] { return first.IsSaved() && second.IsSaved(); }));
    archive.Order("clear");
    EXPECT_THAT(Reader(archive).GetLines(), UnorderedElementsAre(1, 12));
}

TEST_F(SaveAnnotationsTest, WhatIsDeletedBeforeTheArchiveHasItDoesNotComeBack) {
    archive.Order("fault annotate delay 300");
    first.Draw(1);
    first.BeginToSave();
    first.Delete(1);
    first.Save();
    EXPECT_THAT(Reader(archive).GetLines(), IsEmpty());
}

TEST_F(SaveAnnotationsTest, WhatBothHaveDeletedStaysDeleted) {
    first.Draw(1);
    first.Save();
    second.Draw(2);
    second.Save();
    second.Delete(1);
    second.Draw(14);
    second.Save();
    first.Delete(1); // the archive has that already
    first.Save();
    second.Delete(14);
    second.Save();
    first.Draw(5);
    first.Save();
    EXPECT_THAT(first.GetLines(), UnorderedElementsAre(2, 5));
    EXPECT_THAT(Reader(archive).GetLines(), UnorderedElementsAre(2, 5));
}

TEST_F(SaveAnnotationsTest, AnAnnotationThatTwoReadersHaveMovedIsThereTwiceUntilOneOfThemDeletesIt) {
    first.Draw(1);
    first.Save();
    Reader third(archive);
    first.Move(1, 5);
    first.Save();
    third.Move(1, 7);
    third.Save();
    EXPECT_THAT(third.GetLines(), UnorderedElementsAre(5, 7));
    third.Delete(5);
    third.Save();
    first.Draw(2);
    first.Save();
    EXPECT_THAT(first.GetLines(), UnorderedElementsAre(7, 2));
    EXPECT_THAT(Reader(archive).GetLines(), UnorderedElementsAre(7, 2));
}

TEST_F(SaveAnnotationsTest, AnAnnotationThatIsBeingMovedWhileAnotherReadersChangeComesStaysUnderTheMouse) {
    first.Draw(1);
    first.Save();
    Reader third(archive);
    first.Draw(5);
    first.Save();
    third.Draw(2);
    third.BeginToSave();
    third.Move(1, 7); // with the mouse button still down
    const DMAnnotation& moved = third.GetLine(7);
    ASSERT_TRUE(test::ProcessEventsUntil([&] { return third.IsSaved(); }));
    EXPECT_THAT(third.GetLines(), UnorderedElementsAre(2, 5, 7));
    EXPECT_EQ(&third.GetLine(7), &moved);
    third.Save();
    EXPECT_THAT(Reader(archive).GetLines(), UnorderedElementsAre(2, 5, 7));
}

TEST_F(SaveAnnotationsTest, OfTwoAnnotationsThatLieOnEachOtherOneCanBeMoved) {
    first.Draw(1);
    first.Draw(1);
    first.Save();
    Reader third(archive);
    third.Move(1, 5);
    third.Save();
    first.Draw(2);
    first.Save();
    EXPECT_THAT(first.GetLines(), UnorderedElementsAre(1, 5, 2));
    EXPECT_THAT(Reader(archive).GetLines(), UnorderedElementsAre(1, 5, 2));
}

TEST_F(SaveAnnotationsTest, BothReadersMeasureWithTheLastCalibration) {
    second.Measure();
    second.Save();
    first.Calibrate(2);
    first.Save();
    second.Measure();
    second.Save();
    EXPECT_THAT(second.GetLengths(), ElementsAre(20, 20));
    second.Calibrate(3); // while a measurement is on its way
    second.Measure();
    second.BeginToSave();
    second.Calibrate(4);
    second.Save();
    EXPECT_THAT(second.GetLengths(), ElementsAre(40, 40, 40));
    EXPECT_THAT(Reader(archive).GetLengths(), ElementsAre(40, 40, 40));
}

TEST_F(TemplateOfTwoReadersTest, ATemplateStaysAsItWasTurnedWhenTheArchiveHasGotIt) {
    Reader reader(archive);
    DMOrthoTemplateAnnotation& placed = reader.GetTemplate();
    placed.BeginRotation();
    placed.Rotate({200, 0}, {200, 100});
    placed.EndRotation();
    const auto places = reader.GetPlacesOfTemplates();
    reader.Save();
    EXPECT_EQ(reader.GetPlacesOfTemplates(), places);
}

TEST_F(TemplateOfTwoReadersTest, ATemplateLiesAtTheSamePlaceForAllWhenAnotherReaderHasCalibrated) {
    Reader third(archive);
    first.Calibrate(0.5);
    first.Save();

    third.Draw(1); // and leaves the template alone
    third.Save();
    EXPECT_THAT(third.GetPlacesOfTemplates(), ElementsAre(RECT{90, 190, 130, 230}));
    EXPECT_THAT(Reader(archive).GetPlacesOfTemplates(), ElementsAre(RECT{90, 190, 130, 230}));

    first.Calibrate(1);
    first.Save();
    third.Parse("Y 300 200 0.000000 'X200,c,l,a,cup' 0 0 0.000000 '' 0"); // its head is at (320, 220)
    third.Save();
    const auto lieAroundTheirHeads = UnorderedElementsAre(RECT{100, 200, 120, 220}, RECT{310, 210, 330, 230});
    EXPECT_THAT(third.GetPlacesOfTemplates(), lieAroundTheirHeads);
    EXPECT_THAT(Reader(archive).GetPlacesOfTemplates(), lieAroundTheirHeads);
}

TEST_F(TemplateOfTwoReadersTest, ATemplateThatIsMovedWhileAnotherReaderCalibratesIsThereTwiceUntilOneOfThemDeletesIt) {
    Reader third(archive);
    first.Calibrate(0.5);
    first.Save();
    third.MoveTemplate(50);
    third.Save();
    EXPECT_THAT(third.GetPlacesOfTemplates(), UnorderedElementsAre(RECT{90, 190, 130, 230}, RECT{140, 190, 180, 230}));
    third.DeleteAll();
    third.Save();
    EXPECT_THAT(Reader(archive).GetPlacesOfTemplates(), IsEmpty());
}

TEST_F(TemplateOfTwoReadersTest, ATemplateThatIsSelectedWhileAnotherReaderCalibratesIsThereOnlyOnce) {
    Reader third(archive);
    third.GetTemplate().SetSelected(true);
    for (const double size : {0.3, 0.7, 0.5}) { // he is not content at once
        first.Calibrate(size);
        first.Save();
    }
    third.Draw(1);
    third.Save();
    ASSERT_THAT(third.GetPlacesOfTemplates(), testing::SizeIs(1));
    third.MoveTemplate(50);
    third.Save();
    const auto liesAroundItsNewJoint = ElementsAre(RECT{140, 190, 180, 230});
    EXPECT_THAT(third.GetPlacesOfTemplates(), liesAroundItsNewJoint);
    EXPECT_THAT(Reader(archive).GetPlacesOfTemplates(), liesAroundItsNewJoint);
}

TEST_F(TemplateOfTwoReadersTest, ATemplateThatIsSelectedWhileAnotherReaderMovesItIsThereOnlyOnce) {
    Reader third(archive);
    third.GetTemplate().SetSelected(true);
    first.MoveTemplate(50);
    first.Save();
    third.Draw(1);
    third.Save();
    EXPECT_THAT(third.GetPlacesOfTemplates(), ElementsAre(RECT{150, 200, 170, 220}));
}

TEST_F(TemplateOfTwoReadersTest, WhoeverCalibratesMayPutATemplateBackWhereItWas) {
    Reader third(archive);
    third.MoveTemplate(50);
    third.Save();
    first.Draw(1);
    first.Save();
    first.MoveTemplate(-50);
    first.Calibrate(0.5);
    first.Save();
    third.Draw(2);
    third.Save();
    EXPECT_THAT(Reader(archive).GetPlacesOfTemplates(), ElementsAre(RECT{90, 190, 130, 230}));
}

TEST_F(TemplateOfTwoReadersTest, AnImageCanBeCalibratedWithoutItsArchive) {
    archive.Order("fault find status 0xA700 times 1");
    first.Calibrate(0.5);
    first.Save();
    EXPECT_THAT(Reader(archive).GetPlacesOfTemplates(), ElementsAre(RECT{90, 190, 130, 230}));
}

TEST_F(TemplateOfTwoReadersTest, ANewerCalibrationStaysAndIsTold) {
    second.Measure(); // with that which he has seen
    const test::ScriptedMessageBoxes user{platform::IDOK};
    second.Calibrate(3);
    second.Save();
    ASSERT_TRUE(test::ProcessEventsUntil([&] { return !user.Texts().empty(); }));
    EXPECT_THAT(user.Texts(), ElementsAre(AllOf(HasSubstr("calibration"), HasSubstr("somebody else"))));
    EXPECT_THAT(second.GetLengths(), ElementsAre(10));
    second.Calibrate(3);
    second.Save();
    EXPECT_THAT(Reader(archive).GetLengths(), ElementsAre(30));
}
