#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/EmptySettings.h"
#include "LumedraGUI/Dialogs/Reports/DMLumedraAddCommentaryDialog.h"
#include "LumedraGUI/Dialogs/Reports/DMOrthoReportTemplate.h"
#include "LumedraGUI/Dialogs/Reports/DMWearOfTheCupReportTemplate.h"
#include "Platform/Dialogs/ControlText.h"
#include "StudyDataModel/Annotations/Joints/DMCupWearMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Joints/DMTotalHipMeasurementAnnotation.h"
#include "StudyDataModel/Images/DMImage.h"
#include "Support/ScriptedMessageBoxes.h"

#include <QTest>

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

std::vector<std::string> GetTexts(const platform::Dialog& dialog, const std::vector<int>& edits) {
    std::vector<std::string> texts;
    for (const int edit : edits)
        texts.push_back(platform::GetControlText(*dialog.Control(edit)));
    return texts;
}

class HipReportsTest : public testing::Test {
protected:
    HipReportsTest() { study.AddChild(std::make_unique<DMImage>()); }

    const DMImage& GetImage() const { return static_cast<DMImage&>(*study.GetChildren().front()); }

    const EmptySettings settings;
    DMLumedraDoc document;

private:
    DMDicomTreeElement study{level::Study};
};

} // namespace

TEST_F(HipReportsTest, TheLongerLegIsNamed) {
    const TotalHipLandmarks landmarks{.horizontalStart = {0, 100},
                                      .horizontalEnd = {400, 100},
                                      .rightCentre = {100, 150},
                                      .leftCentre = {300, 160},
                                      .rightFemur = {100, 300},
                                      .leftFemur = {300, 300}};
    const auto getTexts = [&](const DMCalibrationInfo& calibration) {
        const DMTotalHipMeasurementAnnotation hips(landmarks, calibration);
        return GetTexts(DMOrthoReportTemplate(document, GetImage(), hips, nullptr), {5723, 5724, 5725});
    };
    EXPECT_THAT(getTexts({0.5, 0.5}), ElementsAre("30 mm", "25 mm", "L +5 mm"));
    EXPECT_THAT(getTexts({0.5, 0.5, true}), ElementsAre("30.0", "25.0", "L +5.0"));
    EXPECT_THAT(getTexts({}), ElementsAre("60 pix", "50 pix", "L +10 pix"));
    EXPECT_THAT(getTexts({0.04, 0.04}), ElementsAre("2 mm", "2 mm", "0 mm"));
}

TEST_F(HipReportsTest, WhatIsNotKnownIsSaid) {
    constexpr int leftOffset = 5738, rightOffset = 5739, comments = 5623;
    DMCalibrationInfo calibration(0.5, 0.5);
    calibration.atDetector = true;
    DMTotalHipMeasurementAnnotation hips({{0, 100}, {400, 100}, {100, 150}, {300, 160}, {100, 300}, {300, 300}},
                                         calibration);
    constexpr int endOfAxis = 14;
    hips.PlaceAdjustmentPoint(endOfAxis, {60, 250});
    EXPECT_THAT(
        GetTexts(DMOrthoReportTemplate(document, GetImage(), hips, nullptr), {leftOffset, rightOffset, comments}),
        ElementsAre("not measured", "20 mm", "Lengths are those at the detector. In the patient they are smaller."));
}

TEST_F(HipReportsTest, TheWearOfACupIsToldFromItsCentre) {
    DMCupWearMeasurementAnnotation cup(std::array<POINT, 3>{{{110, 80}, {130, 100}, {110, 120}}},
                                       std::array<POINT, 3>{{{100, 60}, {140, 100}, {100, 140}}},
                                       DMCalibrationInfo(0.5, 0.5));
    cup.SetCupOpeningLine({60, 100}, {140, 100});
    EXPECT_THAT(GetTexts(DMWearOfTheCupReportTemplate(document, GetImage(), cup, nullptr), {5990, 5986, 5982, 5988}),
                ElementsAre("(0.0 mm, 0.0 mm)", "(5.0 mm, 0.0 mm)", "5.0 mm", "0.0 deg"));
}

TEST_F(HipReportsTest, NoValueIsCutOff) {
    DMCupWearMeasurementAnnotation cup(std::array<POINT, 3>{{{10, 80}, {30, 100}, {10, 120}}},
                                       std::array<POINT, 3>{{{1000, 600}, {1400, 1000}, {1000, 1400}}},
                                       DMCalibrationInfo(0.5, 0.5));
    cup.SetCupOpeningLine({600, 1000}, {1400, 1000});
    DMWearOfTheCupReportTemplate dialog(document, GetImage(), cup, nullptr);
    dialog.show();
    const QWidget& head = *dialog.Control(5986);
    const QString text = QString::fromStdString(platform::GetControlText(head));
    EXPECT_GT(head.contentsRect().width(), head.fontMetrics().horizontalAdvance(text)) << text.toStdString();
}

TEST_F(HipReportsTest, EscapeDiscardsWhatWasWrittenOnlyWhenTheUserConfirmsIt) {
    constexpr int comments = 5623, comment = 6200;
    const DMTotalHipMeasurementAnnotation hips(TotalHipLandmarks{}, {});
    DMOrthoReportTemplate report(document, GetImage(), hips, nullptr);
    DMLumedraAddCommentaryDialog commentary(document, GetImage(), 0, nullptr);
    for (auto [dialog, edit] : {std::pair<platform::Dialog*, int>(&report, comments), {&commentary, comment}}) {
        SCOPED_TRACE(dialog->windowTitle().toStdString());
        const auto isOpenAfterEscape = [&, dialog = dialog](std::initializer_list<int> answers) {
            const test::ScriptedMessageBoxes user(answers);
            dialog->show();
            QTest::keyClick(dialog, Qt::Key_Escape);
            return dialog->isVisible();
        };
        EXPECT_FALSE(isOpenAfterEscape({}));
        dialog->show();
        QTest::keyClicks(dialog->Control(edit), "Loose");
        EXPECT_TRUE(isOpenAfterEscape({platform::IDNO}));
        EXPECT_FALSE(isOpenAfterEscape({platform::IDYES}));
    }
}
