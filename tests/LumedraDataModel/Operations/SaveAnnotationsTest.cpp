#include "LumedraDataModel/Operations/SaveAnnotations.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/AttributeWriter.h"
#include "LumedraDataModel/Operations/DMLumedraDocObserver.h"
#include "LumedraDataModel/Operations/OtherCalibrations.h"
#include "LumedraDataModel/Operations/SaveCalibration.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraDataModel/Workstation.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlayParser.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoProsthesisAnnotation.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateManager.h"
#include "StudyDataModel/Annotations/Measurements/DMLengthMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMExtendedLineAnnotation.h"
#include "StudyDataModel/Annotations/TemplateFolder.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/Images/DMImageTransformation.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "StudyDataModel/Workflows/DMPACSWorkflowProxy.h"
#include "Support/PracticeArchive.h"
#include "Support/ScriptedMessageBoxes.h"
#include "Support/Waiting.h"
#include "samples/SampleStudies.h"

#include <dcmtk/dcmdata/dcdatset.h>

#include <gmock/gmock.h>
#include <thread>

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace {

// A workstation that shows the only image of the archive.
class Reader {
public:
    explicit Reader(const test::PracticeArchive& archive) {
        workstation.UseArchive(
            {"Practice", "127.0.0.1", archive.AeTitle(), archive.Port(), ArchiveLocationType::Archive, "", true, 0});
        List();
        Open();
    }

    void List() {
        if (!workstation.QueryProfile("Local All Archive") || !workstation.ExpandPatient("SAMPLE-00"))
            throw std::runtime_error("The image is not found: " + testing::PrintToString(workstation.errors));
    }
    void Open() {
        if (!workstation.ViewImages("1 X 1"))
            throw std::runtime_error("The image does not come: " + testing::PrintToString(workstation.errors));
    }
    DMImageTransformation GetOrientation() { return DMImageTransformation(GetImage().GetPresentationState()); }
    void StoreOrientation(const DMImageTransformation& orientation) {
        auto& document = workstation.GetDocument();
        document.GetOperations().GetAttributeWriter().Store(GetImage(), tag::Transforms,
                                                            std::to_string(orientation.GetOrientationCode()),
                                                            *document.GetPACSProfileManager().GetSelectedProfile());
        ASSERT_TRUE(test::ProcessEventsUntil([&] { return IsSaved(); }));
    }
    DMDicomTreeElement& GetStudy() { return *GetImage().GetAncestor(level::Study); }
    void MarkDiagnosed() { workstation.GetDocument().MarkDiagnosed(GetStudy(), true); }

    DMImage& GetImage() {
        return dynamic_cast<DMImage&>(*workstation.GetDocument().GetWorkList().GetSelectedImageElements().at(0));
    }
    void Draw(int x) {
        GetImage().GetAnnotationsOverlay()->AddAnnotation(
            std::make_unique<DMExtendedLineAnnotation>(POINT{x, 0}, POINT{x, 9}, true));
    }
    void Measure(int frame = 0) {
        DMCalibrationInfo calibration;
        GetImage().GetCalibration(calibration);
        auto length = std::make_unique<DMLengthMeasurementAnnotation>(POINT{0, 0}, POINT{10, 0}, true);
        length->SetCalibration(calibration);
        length->SetFrameNumber(frame);
        GetImage().GetAnnotationsOverlay()->AddAnnotation(std::move(length));
    }
    std::vector<double> GetLengths() {
        std::vector<double> lengths;
        for (const auto& annotation : GetImage().GetAnnotationsOverlay()->GetAnnotationList())
            lengths.push_back(dynamic_cast<DMLengthMeasurementAnnotation&>(*annotation).GetLength());
        return lengths;
    }
    bool Calibrate(double size) { return ::Calibrate(GetImage(), size, workstation.GetDocument()); }
    void Leave() { workstation.GetDocument().GetWorkList().RemoveAllChildren(); }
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
    DMOrthoTemplateAnnotation& GetTemplate(int component = 0) {
        const auto& annotations = GetImage().GetAnnotationsOverlay()->GetAnnotationList();
        const auto prosthesis = std::ranges::find(annotations, AnnotationType::OrthoProsthesis, &DMAnnotation::GetType);
        return *dynamic_cast<DMOrthoProsthesisAnnotation&>(**prosthesis).GetComponent(component);
    }
    void MoveTemplate(int dx, int component = 0) { GetTemplate(component).Move(dx, 0); }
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
    bool MayPrint() { return HaveLatestMeasurements({&GetImage()}, workstation.GetDocument(), "Not printed."); }
    void BeginToSave() { SaveAnnotations(GetImage(), workstation.GetDocument()); }
    bool IsSaved() { return workstation.GetDocument().GetOperations().GetAttributeWriter().IsIdle(); }
    void Save() {
        BeginToSave();
        ASSERT_TRUE(test::ProcessEventsUntil([&] { return IsSaved(); }));
    }
    // As one whose request was long on its way: he has seen nothing of the others.
    void Overwrite(const std::string& text) {
        const auto observer = std::make_shared<DMLumedraDocObserver>();
        observer->StartOperation(OperationType::SetAttributes);
        const auto& profile = *workstation.GetDocument().GetPACSProfileManager().GetSelectedProfile();
        DMPACSWorkflowProxy::Set(GetImage(), tag::GraphAttribute, text, observer,
                                 {profile.GetArchiveLocation(), nullptr, DMSelectionFilter()});
        observer->WaitWhileRunning();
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
        DMOrthoTemplateDataId stem = cup;
        stem.componentType = OrthoComponentType::Stem;
        for (const auto& id : {cup, stem})
            DMOrthoTemplateManager::GetInstance().AddTemplate(std::make_unique<DMOrthoTemplateData>(id));
        first.Calibrate(1);
        first.Parse("Y 100 200 0.000000 'X200,c,l,a,cup' 0 0 0.000000 '' 0");
        first.Save();
    }
};

} // namespace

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

TEST_F(SaveAnnotationsTest, WhatSomebodyHasOverwrittenUnseenIsStoredAgain) {
    first.Draw(1);
    first.Save();
    second.Overwrite("N\r\nX 12 0 12 9\r\n~ second.1");
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return first.GetLines().size() == 2; }, 20s));
    EXPECT_THAT(Reader(archive).GetLines(), UnorderedElementsAre(1, 12));
}

TEST_F(SaveAnnotationsTest, AnAnnotationThatTwoReadersMoveIsThereOnceWhereTheLastOneHasPutIt) {
    first.Draw(1);
    first.Save();
    Reader third(archive);
    first.Move(1, 5);
    first.Save();
    third.Move(1, 7);
    third.Save();
    EXPECT_THAT(third.GetLines(), ElementsAre(7));
    EXPECT_THAT(Reader(archive).GetLines(), ElementsAre(7));

    const test::ScriptedMessageBoxes user{platform::IDOK};
    first.Draw(2);
    first.Save();
    EXPECT_THAT(first.GetLines(), UnorderedElementsAre(7, 2));
    ASSERT_TRUE(test::ProcessEventsUntil([&] { return !user.Texts().empty(); }));
    EXPECT_THAT(user.Texts(), ElementsAre(testing::HasSubstr("Another reader has changed the same annotation")));

    first.Move(7, 8); // which he has seen by now
    first.Save();
    third.Draw(3);
    third.Save();
    EXPECT_THAT(third.GetLines(), UnorderedElementsAre(8, 2, 3)) << "and nobody is told";
}

TEST_F(SaveAnnotationsTest, AnAnnotationThatIsBeingMovedWhileAnotherReadersChangeComesStaysUnderTheMouse) {
    first.Draw(1);
    first.Save();
    Reader third(archive);
    first.Move(1, 5);
    first.Save();
    third.Draw(2);
    third.BeginToSave();
    third.Move(1, 7); // with the mouse button still down
    ASSERT_TRUE(test::ProcessEventsUntil([&] { return third.IsSaved(); }));
    EXPECT_THAT(third.GetLines(), UnorderedElementsAre(2, 7));
    third.Save();
    EXPECT_THAT(Reader(archive).GetLines(), UnorderedElementsAre(2, 7));
    const test::ScriptedMessageBoxes user{platform::IDOK};
    first.Draw(3);
    first.Save();
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return !user.Texts().empty(); }));
    EXPECT_THAT(first.GetLines(), UnorderedElementsAre(2, 7, 3));
}

TEST_F(SaveAnnotationsTest, WhatAnotherReaderHasMovedBeforeItWasDeletedIsNotThereTwiceAfterUndo) {
    first.Draw(1);
    first.Save();
    Reader third(archive);
    first.Move(1, 5);
    first.Save();
    auto& overlay = *third.GetImage().GetAnnotationsOverlay();
    auto deleted = overlay.RemoveAnnotation(&third.GetLine(1));
    third.Save();
    EXPECT_THAT(third.GetLines(), ElementsAre(5));
    EXPECT_FALSE(overlay.AddAnnotation(std::move(deleted)));
    EXPECT_THAT(third.GetLines(), ElementsAre(5));

    deleted = overlay.RemoveAnnotation(&third.GetLine(5));
    third.Save();
    EXPECT_TRUE(overlay.AddAnnotation(std::move(deleted)));
    third.Save();
    EXPECT_THAT(Reader(archive).GetLines(), ElementsAre(5));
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
    const test::ScriptedMessageBoxes user{platform::IDOK};
    second.Measure();
    second.Save();
    ASSERT_TRUE(test::ProcessEventsUntil([&] { return !user.Texts().empty(); }));
    EXPECT_THAT(user.Texts(), ElementsAre(testing::HasSubstr("Another reader has calibrated the image")));
    EXPECT_THAT(second.GetLengths(), ElementsAre(20, 20));
    second.Calibrate(3); // while a measurement is on its way
    second.Measure();
    second.BeginToSave();
    second.Calibrate(4);
    second.Save();
    EXPECT_THAT(second.GetLengths(), ElementsAre(40, 40, 40));
    EXPECT_THAT(Reader(archive).GetLengths(), ElementsAre(40, 40, 40));
}

TEST_F(TemplateOfTwoReadersTest, ATemplateLiesAtTheSamePlaceForAllWhenAnotherReaderHasCalibrated) {
    Reader third(archive);
    const test::ScriptedMessageBoxes user{platform::IDOK, platform::IDOK};
    first.Calibrate(0.5);
    first.Save();

    third.Draw(1); // and leaves the template alone
    third.Save();
    ASSERT_TRUE(test::ProcessEventsUntil([&] { return user.Texts().size() == 1; }));
    EXPECT_THAT(third.GetPlacesOfTemplates(), ElementsAre(RECT{90, 190, 130, 230}));
    EXPECT_THAT(Reader(archive).GetPlacesOfTemplates(), ElementsAre(RECT{90, 190, 130, 230}));

    first.Calibrate(1);
    first.Save();
    third.Parse("Y 300 200 0.000000 'X200,c,l,a,cup' 0 0 0.000000 '' 0"); // its head is at (320, 220)
    third.Save();
    ASSERT_TRUE(test::ProcessEventsUntil([&] { return user.Texts().size() == 2; }));
    const auto lieAroundTheirHeads = UnorderedElementsAre(RECT{100, 200, 120, 220}, RECT{310, 210, 330, 230});
    EXPECT_THAT(third.GetPlacesOfTemplates(), lieAroundTheirHeads);
    EXPECT_THAT(Reader(archive).GetPlacesOfTemplates(), lieAroundTheirHeads);
}

TEST_F(TemplateOfTwoReadersTest, WhoeverCalibratesTakesOverWhatOthersHaveDoneBeforeTheyLeft) {
    Reader third(archive);
    first.MoveTemplate(50);
    first.Save();
    first.Leave();
    EXPECT_TRUE(third.Calibrate(0.5));
    third.Save();
    const auto liesAroundItsNewJoint = ElementsAre(RECT{140, 190, 180, 230});
    EXPECT_THAT(third.GetPlacesOfTemplates(), liesAroundItsNewJoint);
    Reader fourth(archive);
    EXPECT_THAT(fourth.GetPlacesOfTemplates(), liesAroundItsNewJoint);

    fourth.DeleteAll();
    fourth.Save();
    fourth.Leave();
    EXPECT_TRUE(third.Calibrate(1));
    third.Save();
    EXPECT_THAT(third.GetPlacesOfTemplates(), IsEmpty());
    EXPECT_THAT(Reader(archive).GetPlacesOfTemplates(), IsEmpty());
}

TEST_F(TemplateOfTwoReadersTest, ATemplateThatIsMovedOrDeletedWhileAnotherReaderCalibratesIsThereOnlyOnce) {
    Reader third(archive);
    first.Calibrate(0.5);
    first.Save();
    const test::ScriptedMessageBoxes user{platform::IDOK};
    third.MoveTemplate(50);
    third.Save();
    ASSERT_TRUE(test::ProcessEventsUntil([&] { return user.Texts().size() == 1 && third.IsSaved(); }));
    const auto liesAroundItsNewJoint = ElementsAre(RECT{140, 190, 180, 230});
    EXPECT_THAT(third.GetPlacesOfTemplates(), liesAroundItsNewJoint);
    EXPECT_THAT(Reader(archive).GetPlacesOfTemplates(), liesAroundItsNewJoint);

    first.Draw(1);
    first.Save();
    third.Calibrate(1);
    third.Save();
    first.DeleteAll();
    first.Save();
    EXPECT_THAT(first.GetPlacesOfTemplates(), IsEmpty());
    ASSERT_TRUE(test::ProcessEventsUntil([&] { return first.IsSaved(); }));
    EXPECT_THAT(Reader(archive).GetPlacesOfTemplates(), IsEmpty());
}

TEST_F(TemplateOfTwoReadersTest, ATemplateThatIsSelectedWhileAnotherReaderCalibratesIsThereOnlyOnce) {
    Reader third(archive);
    third.GetTemplate().SetSelected(true);
    for (const double size : {0.3, 0.7, 0.5}) { // he is not content at once
        first.Calibrate(size);
        first.Save();
    }
    const test::ScriptedMessageBoxes user{platform::IDOK};
    third.Draw(1);
    third.Save();
    ASSERT_TRUE(test::ProcessEventsUntil([&] { return user.Texts().size() == 1 && third.IsSaved(); }));
    ASSERT_THAT(third.GetPlacesOfTemplates(), testing::SizeIs(1));
    EXPECT_TRUE(third.GetTemplate().IsSelected());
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

TEST_F(TemplateOfTwoReadersTest, TheCupOfOneReaderAndTheStemOfAnotherAreBothAsTheyHaveLeftThem) {
    first.DeleteAll();
    first.Parse("Y 100 200 0.000000 'X200,c,l,a,cup' 100 300 0.000000 'X200,s,l,a,cup' 0");
    first.Save();
    Reader third(archive);
    first.MoveTemplate(50);
    first.Save();
    const test::ScriptedMessageBoxes user{platform::IDOK};
    third.MoveTemplate(-50, 1);
    third.Save();
    ASSERT_TRUE(test::ProcessEventsUntil([&] { return !user.Texts().empty(); }));
    EXPECT_THAT(user.Texts(), ElementsAre(testing::HasSubstr("has the changes of both")));
    first.Draw(1);
    first.Save(); // he has seen nothing of it so far, and has lost nothing
    Reader fourth(archive);
    for (Reader* const reader : {&first, &third, &fourth}) {
        EXPECT_EQ(reader->GetTemplate(0).GetPosition(), (POINT{150, 200}));
        EXPECT_EQ(reader->GetTemplate(1).GetPosition(), (POINT{50, 300}));
    }
}

TEST_F(TemplateOfTwoReadersTest, ACupMovedAfterACalibrationStaysWhenAnotherReaderMovesTheStem) {
    first.DeleteAll();
    first.Parse("Y 100 200 0.000000 'X200,c,l,a,cup' 100 300 0.000000 'X200,s,l,a,cup' 0");
    first.Save();
    Reader third(archive);
    first.Calibrate(2);
    first.MoveTemplate(50);
    first.Save();
    const POINT cupPlace = first.GetTemplate(0).GetPosition();
    first.Leave();
    const test::ScriptedMessageBoxes user{platform::IDOK, platform::IDOK};
    third.MoveTemplate(-50, 1);
    third.Save();
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return user.Texts().size() == 2 && third.IsSaved(); }));
    Reader fourth(archive);
    for (Reader* const reader : {&third, &fourth}) {
        EXPECT_THAT(reader->GetPlacesOfTemplates(), testing::SizeIs(1));
        EXPECT_EQ(reader->GetTemplate(0).GetPosition(), cupPlace);
        EXPECT_EQ(reader->GetTemplate(1).GetPosition(), (POINT{55, 305})) << "its joint is where it was put";
    }
}

TEST_F(TemplateOfTwoReadersTest, APlanThatAnotherReaderHasChangedIsSeenBeforeItIsPrinted) {
    Reader third(archive);
    EXPECT_TRUE(third.MayPrint());
    third.Draw(1); // and it is not stored yet
    first.Draw(2);
    first.Save();
    EXPECT_TRUE(third.MayPrint());
    first.MoveTemplate(50);
    first.Save();
    const test::ScriptedMessageBoxes user{platform::IDOK};
    EXPECT_FALSE(third.MayPrint());
    EXPECT_THAT(user.Texts(), ElementsAre(testing::HasSubstr("changed or deleted annotations")));
    EXPECT_THAT(third.GetPlacesOfTemplates(), ElementsAre(RECT{150, 200, 170, 220}));
    EXPECT_TRUE(third.MayPrint());
}

TEST_F(SaveAnnotationsTest, TheFirstLengthInAnImageIsSeenByItsOtherReaderBeforeHePrintsIt) {
    first.Measure(5);
    first.Save();
    const test::ScriptedMessageBoxes user{platform::IDOK};
    EXPECT_FALSE(second.MayPrint());
    EXPECT_THAT(user.Texts(), ElementsAre(testing::AllOf(testing::HasSubstr("Another reader has measured in the image"),
                                                         testing::HasSubstr("frame 5 of image "))))
        << "it may not be on the screen";
    EXPECT_THAT(second.GetLengths(), testing::SizeIs(1));
    EXPECT_TRUE(second.MayPrint());
}

TEST_F(SaveAnnotationsTest, WhoLacksATemplateIsNotSentToLookAtIt) {
    first.GetImage().GetAnnotationsOverlay(); // it is on the screen
    for (const char* const place : {"100", "120"}) {
        second.Overwrite("N\r\nY " + std::string(place) + " 200 0.000000 'X200,c,l,a,other' 0 0 0.000000 '' 0");
        EXPECT_TRUE(first.MayPrint()) << place;
    }
}

TEST_F(SaveAnnotationsTest, ALengthThatHasJustAppearedByItselfIsToldBeforeItsImageIsPrinted) {
    first.Measure();
    first.Save();
    second.Draw(1);
    second.Save();
    ASSERT_THAT(second.GetImage().GetAnnotationsOverlay()->GetAnnotationList(), testing::SizeIs(2));
    const test::ScriptedMessageBoxes user{platform::IDOK};
    EXPECT_FALSE(second.MayPrint());
    EXPECT_THAT(user.Texts(), ElementsAre(testing::HasSubstr("Another reader has measured in the image")));
    EXPECT_TRUE(second.MayPrint());
    EXPECT_TRUE(first.MayPrint());
    EXPECT_TRUE(Reader(archive).MayPrint());
}

TEST_F(SaveAnnotationsTest, WhatAnotherReaderHasDeletedIsNotPrintedThoughItIsSelected) {
    first.Measure();
    first.Save();
    Reader third(archive);
    third.GetImage().GetAnnotationsOverlay()->GetAnnotationList().front()->SetSelected(true);
    first.DeleteAll();
    first.Save();
    const test::ScriptedMessageBoxes user{platform::IDOK};
    EXPECT_FALSE(third.MayPrint());
    EXPECT_THAT(third.GetLengths(), IsEmpty());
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
    const test::ScriptedMessageBoxes user{platform::IDOK};
    third.GetTemplate().SetSelected(true);
    third.Draw(2);
    third.Save();
    ASSERT_TRUE(test::ProcessEventsUntil([&] { return user.Texts().size() == 1 && third.IsSaved(); }));
    EXPECT_THAT(Reader(archive).GetPlacesOfTemplates(), ElementsAre(RECT{90, 190, 130, 230}));
}

TEST_F(TemplateOfTwoReadersTest, AnImageCanBeCalibratedWithoutItsArchive) {
    archive.Order("fault find status 0xA700 times 1");
    EXPECT_TRUE(first.Calibrate(0.5));
    first.Save();
    EXPECT_THAT(Reader(archive).GetPlacesOfTemplates(), ElementsAre(RECT{90, 190, 130, 230}));
}

TEST_F(TemplateOfTwoReadersTest, ANewerCalibrationStaysAndIsTold) {
    second.Measure(); // with that which he has seen
    const test::ScriptedMessageBoxes user{platform::IDOK};
    EXPECT_FALSE(second.Calibrate(3));
    EXPECT_THAT(user.Texts(), ElementsAre(testing::HasSubstr("Yours was not taken")));
    EXPECT_TRUE(second.Calibrate(3));
}
