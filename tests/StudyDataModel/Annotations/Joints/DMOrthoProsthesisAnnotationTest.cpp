#include "StudyDataModel/Annotations/Joints/DMOrthoProsthesisAnnotation.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlayParser.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateManager.h"
#include "StudyDataModel/Annotations/TemplateFolder.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

const DMOrthoTemplateDataId cup{"cup", "X200", OrthoComponentType::Cup, OrthoSide::Left, OrthoImageOrientation::AP};
const DMOrthoTemplateDataId stem{"stem", "X200", OrthoComponentType::Stem, OrthoSide::Left, OrthoImageOrientation::AP};

// Two templates are installed: the cup is 20 mm wide and 10 mm high, the stem a line of 40 mm downwards.
class ProsthesisTest : public testing::Test {
protected:
    ProsthesisTest() {
        const std::string head = "*points\r\npolygons=1\r\nrot.x=0\r\nrot.y=0\r\n0.x=0\r\n0.y=0\r\n";
        folder.Write("cup", head + "1.x=2000\r\n1.y=0\r\n2.x=2000\r\n2.y=1000\r\n");
        folder.Write("stem", head + "1.x=0\r\n1.y=4000\r\n");
        for (const auto& id : {cup, stem})
            DMOrthoTemplateManager::GetInstance().AddTemplate(std::make_unique<DMOrthoTemplateData>(id));
    }

    // The cup alone, with its corner at (100, 200).
    DMOrthoTemplateAnnotation& AddCup(DMOrthoProsthesisAnnotation& prosthesis, const DMCalibrationInfo& calibration) {
        prosthesis.SetComponent(0, cup);
        prosthesis.SetComponentPlacement(0, {100, 200}, 0);
        prosthesis.SetCalibration(calibration);
        prosthesis.ApplyCalibration();
        return *prosthesis.GetComponent(0);
    }

    TemplateFolder folder;
    DMAnnotationsOverlay overlay;
    DMAnnotationsOverlayParser parser{overlay};
};

std::string Rewrite(DMAnnotationsOverlay& overlay) {
    std::string text;
    overlay.WriteAnnotations(text);
    return text;
}

} // namespace

TEST_F(ProsthesisTest, RecordsAreWrittenAsTheyWereRead) {
    for (const char* record : {"\r\nY 120 -80 359.989990 'X200,c,l,a,cup' -7 5 0.500000 'X200,s,l,a,stem' 1",
                               "\r\nY 0 0 0.000000 '' 120 80 45.000000 'X200,s,l,a,stem' 0"}) {
        overlay.DeleteAll();
        parser.Parse(record);
        EXPECT_TRUE(parser.IsProsthesisRead());
        EXPECT_EQ(Rewrite(overlay), record);
        EXPECT_EQ(overlay.GetAnnotationList().front()->GetType(), AnnotationType::OrthoProsthesis);
    }
}

TEST_F(ProsthesisTest, RecordsThatCannotBeShownAreKept) {
    struct Case {
        const char *record, *message;
    };
    const Case cases[] = {
        {"Y 1 2 0.000000 'X200,c,r,a,cup' 0 0 0.000000 '' 0",
         "Template has not been installed.\nThe template annotation will not be visible.\nMissing template:\n"
         "    Device name: X200\n    Component type: Cup\n    Side: Right\n    Image orientation: AP\n"
         "    File name: cup\n"},
        {"Y 1 2 0.000000 'X200' 0 0 0.000000 '' 0",
         "Invalid or unsupported template annotation.\r\nThe annotation will not be visible.\n"},
        {"Y 1 2", "Invalid or unsupported template annotation.\r\nThe annotation will not be visible.\n"},
    };
    for (const auto& [record, message] : cases) {
        overlay.DeleteAll();
        parser.Parse(record);
        EXPECT_THAT(parser.GetMessages(), ElementsAre(message));
        EXPECT_FALSE(parser.IsProsthesisRead());
        EXPECT_EQ(Rewrite(overlay), std::string("\r\n") + record);
    }
    // No fault of the templates.
    overlay.DeleteAll();
    parser.Parse("Y 1 2 360.000000 'X200,c,l,a,cup' 0 0 0.000000 '' 0");
    EXPECT_THAT(parser.GetMessages(), ElementsAre());
    EXPECT_EQ(Rewrite(overlay), "\r\nY 1 2 360.000000 'X200,c,l,a,cup' 0 0 0.000000 '' 0");
}

TEST_F(ProsthesisTest, TemplatesHaveTheirTrueSize) {
    struct Case {
        DMCalibrationInfo calibration;
        RECT rect;
        bool isShown;
    };
    const Case cases[] = {
        {{0.5, 0.5}, {100, 200, 140, 220}, true},
        {{0.5, 0.25}, {100, 200, 140, 240}, true}, // pixels half as high as wide
        {{0, 0}, {100, 200, 120, 210}, false},
        {{0.5, 0.5, true}, {100, 200, 140, 220}, false},
    };
    for (const auto& [calibration, rect, isShown] : cases) {
        DMOrthoProsthesisAnnotation prosthesis(false);
        const auto& component = AddCup(prosthesis, calibration);
        EXPECT_EQ(component.GetBoundingRect(), rect);
        EXPECT_EQ(prosthesis.GetBoundingRect(), rect);
        EXPECT_EQ(component.IsCalibratedInLength(), isShown);
        EXPECT_EQ(prosthesis.HitTestAnnotation({110, 200}, 3, {}), isShown ? &component : nullptr);
    }
}

// The cup is dragged round its centre from the right to below.
TEST_F(ProsthesisTest, TemplatesTurnAboutTheirCentre) {
    struct Case {
        bool isMirrored;
        DMCalibrationInfo calibration;
        float angle;
        RECT rect;
    };
    const Case cases[] = {
        {false, {0.5, 0.5}, 90, {110, 190, 130, 230}},
        {true, {0.5, 0.5}, 270, {70, 190, 90, 230}},
        {false, {0.5, 0.25}, 90, {110, 180, 130, 260}},
    };
    for (const auto& [isMirrored, calibration, angle, rect] : cases) {
        DMOrthoProsthesisAnnotation prosthesis(isMirrored);
        auto& component = AddCup(prosthesis, calibration);
        const RECT before = component.GetBoundingRect();
        const POINT centre{(before.left + before.right) / 2, (before.top + before.bottom) / 2};
        component.BeginRotation();
        component.Rotate({centre.x + 50, centre.y}, {centre.x + 30, centre.y + 30});
        component.Rotate({centre.x + 50, centre.y}, {centre.x, centre.y + 90});
        component.EndRotation();
        EXPECT_NEAR(component.GetAngle(), angle, 0.001);
        EXPECT_EQ(component.GetBoundingRect(), rect);

        component.BeginRotation();
        component.Rotate({centre.x, centre.y + 90}, {centre.x + 90, centre.y});
        component.Rotate(centre, {centre.x + 90, centre.y}); // no direction: as it was
        EXPECT_EQ(component.GetBoundingRect(), rect);
    }
    DMOrthoProsthesisAnnotation prosthesis(false);
    AddCup(prosthesis, {});
    EXPECT_THROW(prosthesis.SetComponentPlacement(0, {}, 360), DMException);
}

TEST_F(ProsthesisTest, AnotherTemplateTakesThePlaceOfTheFirst) {
    DMOrthoProsthesisAnnotation prosthesis(false);
    const auto& component = AddCup(prosthesis, {0.5, 0.5});
    prosthesis.SetComponent(0, stem);
    EXPECT_EQ(prosthesis.GetComponent(0), &component);
    EXPECT_EQ(component.GetBoundingRect(), (RECT{120, 170, 120, 250})) << "the centre stays";
    prosthesis.GetComponent(0)->CentreAt({300, 300});
    EXPECT_EQ(component.GetPosition(), (POINT{300, 260}));

    std::filesystem::remove(test::SandboxFolder() / "templates/cup");
    EXPECT_THAT([&] { prosthesis.SetComponent(0, cup); },
                ThrowsMessage<DMException>(HasSubstr("Could not find template file")));
    EXPECT_EQ(component.GetTemplateData().GetId(), stem);
    EXPECT_THROW(prosthesis.SetComponent(2, cup), DMException);
}

// The ball is 3 mm to the right of the outline's left edge and 4 mm below its top; a larger stem reaches 2 mm higher
// and 10 mm lower.
TEST_F(ProsthesisTest, ThePointOfRotationStaysOnTheJoint) {
    const auto install = [&](const char* name, int top, int bottom) {
        const auto number = [](int value) { return std::to_string(value) + "\r\n"; };
        folder.Write(name, "*points\r\npolygons=1\r\nrot.x=20300\r\nrot.y=20400\r\n0.x=20000\r\n0.y=" + number(top) +
                               "1.x=22000\r\n1.y=" + number(bottom));
        DMOrthoTemplateData data({name, "X200", OrthoComponentType::Stem, OrthoSide::Left, OrthoImageOrientation::AP});
        return data;
    };
    DMOrthoProsthesisAnnotation prosthesis(false);
    prosthesis.SetCalibration({0.5, 0.5});
    prosthesis.SetComponentData(1, install("small", 20000, 26000));
    prosthesis.SetComponentPlacement(1, {100, 200}, 0);
    const auto& component = *prosthesis.GetComponent(1);
    EXPECT_EQ(component.GetBoundingRect(), (RECT{100, 200, 140, 320})) << "with the ball at 106, 208";
    prosthesis.SetComponentData(1, install("large", 19800, 27000));
    EXPECT_EQ(component.GetBoundingRect(), (RECT{100, 196, 140, 340}));
    prosthesis.SetCalibration({0.25, 0.25});
    EXPECT_EQ(component.GetBoundingRect(), (RECT{94, 184, 174, 472}));
}

TEST_F(ProsthesisTest, ACorrectedCalibrationLeavesTheCentreInPlace) {
    DMOrthoProsthesisAnnotation prosthesis(false);
    const auto& component = AddCup(prosthesis, {0.5, 0.5});
    ASSERT_EQ(component.GetBoundingRect(), (RECT{100, 200, 140, 220}));
    prosthesis.SetCalibration({0.25, 0.25});
    prosthesis.ApplyCalibration();
    EXPECT_EQ(component.GetBoundingRect(), (RECT{80, 190, 160, 230}));
}

TEST_F(ProsthesisTest, ProsthesisGoesWithItsLastComponent) {
    parser.Parse("Y 1 2 0.000000 'X200,c,l,a,cup' 3 4 0.000000 'X200,s,l,a,stem' 0");
    const auto& prosthesis = dynamic_cast<DMOrthoProsthesisAnnotation&>(*overlay.GetAnnotationList().front());
    const std::string both = Rewrite(overlay);
    auto cup = overlay.RemoveAnnotation(prosthesis.GetComponent(0));
    EXPECT_EQ(Rewrite(overlay), "\r\nY 0 0 0.000000 '' 3 4 0.000000 'X200,s,l,a,stem' 0");
    auto rest = overlay.RemoveAnnotation(prosthesis.GetComponent(1));
    EXPECT_EQ(overlay.GetAnnotationCount(), 0U);

    EXPECT_TRUE(overlay.AddAnnotation(std::move(rest)));
    EXPECT_TRUE(overlay.AddAnnotation(std::move(cup)));
    EXPECT_EQ(Rewrite(overlay), both);

    cup = overlay.RemoveAnnotation(prosthesis.GetComponent(0));
    overlay.DeleteAll();
    EXPECT_FALSE(overlay.AddAnnotation(std::move(cup))) << "its prosthesis has gone";
}
