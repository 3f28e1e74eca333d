#include "ImageViewer/Views/DMTemplateSelectionView.h"

#include "ImageViewer/InstalledTemplate.h"
#include "ImageViewer/ViewingStation.h"
#include "LumedraDataModel/Operations/OtherCalibrations.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraInfrastructure/Undo/CCommandHistory.h"
#include "Platform/Commands/CommandActions.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoProsthesisAnnotation.h"
#include "Support/ScriptedMessageBoxes.h"

#include <QComboBox>
#include <QLabel>
#include <QRadioButton>
#include <QTest>
#include <QTreeWidget>

#include <gmock/gmock.h>

using namespace testing;

namespace {

class DMTemplateSelectionViewTest : public Test {
protected:
    DMTemplateSelectionViewTest() {
        for (const int size : {52, 50})
            InstallTemplate(OrthoComponentType::Cup, size, "Brand");
        InstallTemplate(OrthoComponentType::Stem, 12, "Brand");
        InstallTemplate(OrthoComponentType::Tibia, 3, "Other");
        station.Show(samples::DxPelvis({.matrix = 64}));
        station.window->resize(1000, 1200); // with room for the sizes
        station.window->show();
        station.window->OnCmdMsg(command::ToggleOrthoTemplates, 0, {});
        view = station.window->findChild<DMTemplateSelectionView*>();
    }

    void Choose(int comboBox, const QString& text) {
        auto& box = *view->Control<QComboBox>(comboBox);
        box.setCurrentText(text);
        emit box.activated(box.currentIndex());
    }
    void ShowAnotherPelvisBeside() {
        station.AddImages(samples::DxPelvis({.number = 2, .matrix = 64}));
        station.Hang(1, 2);
        station.ReceiveAll();
    }

    DMFrameView& ShowAnotherPelvisOnTheOtherMonitor() {
        station.AddImages(samples::DxPelvis({.number = 2, .matrix = 64}));
        const DMHangingProtocolMonitor single(true, 1, 1, true);
        station.Hang({{single, single}, "Two monitors"});
        secondWindow.emplace();
        secondWindow->SetMonitorIndex(1);
        secondWindow->SetVirtualMonitor(1);
        secondWindow->LoadFrame(station.document);
        secondWindow->InitialUpdate(true);
        station.ReceiveAll();
        return *secondWindow->findChild<DMFrameView*>();
    }

    void ChooseHip() { // from the front, with the device whose cups are listed
        Choose(6501, "Hip");
        view->Control<QRadioButton>(6575)->click();
        view->Control<QRadioButton>(6591)->click();
        Choose(6520, "Brand");
    }
    void ChooseKnee() { // as the hip before
        Choose(6501, "Knee");
        Choose(6520, "Other");
    }
    void ClickOn(int list, int row) {
        auto& sizes = *view->Control<QTreeWidget>(list);
        const QRect place = sizes.visualItemRect(sizes.topLevelItem(row));
        QTest::mouseClick(sizes.viewport(), Qt::LeftButton, {}, place.center());
    }
    static void ClickOnCup(DMFrameView& viewport, const DMOrthoProsthesisAnnotation& prosthesis) {
        const RECT cup = prosthesis.GetComponent(0)->GetBoundingRect();
        const POINT place =
            viewport.GetState().GetTransformationWithoutAspectRatio().ImageToDisplayPoint({cup.left, cup.top});
        QTest::mouseClick(&viewport, Qt::LeftButton, {}, {place.x + 2, place.y + 2});
    }
    std::vector<std::string> GetSizes(int list) { return GetSizes(list, *view); }
    static std::vector<std::string> GetSizes(int list, const DMTemplateSelectionView& bar) {
        std::vector<std::string> sizes;
        const auto& widget = *bar.Control<QTreeWidget>(list);
        for (int row = 0; row < widget.topLevelItemCount(); ++row) {
            const QTreeWidgetItem& item = *widget.topLevelItem(row);
            sizes.push_back((item.isSelected() ? "*" : "") + item.text(0).toStdString());
        }
        return sizes;
    }

    ViewingStation station;
    DMTemplateSelectionView* view;
    std::optional<DMImageViewerFrameWnd> secondWindow;
};

} // namespace

TEST_F(DMTemplateSelectionViewTest, PlacesWhatIsChosenAndShowsWhatIsSelected) {
    EXPECT_FALSE(view->Control(6520)->isVisible());
    Choose(6501, "Hip");
    view->Control<QRadioButton>(6575)->click();
    view->Control<QRadioButton>(6591)->click();
    EXPECT_THAT(GetSizes(6604), IsEmpty()) << "the device is still to be chosen";
    Choose(6520, "Brand");
    EXPECT_THAT(GetSizes(6604), ElementsAre("50", "52"));
    EXPECT_THAT(GetSizes(6606), ElementsAre("12"));

    ClickOn(6604, 1);
    DMFrameView& viewport = station.GetView();
    const auto* const prosthesis = viewport.GetSelectedProsthesis();
    ASSERT_TRUE(prosthesis);
    EXPECT_EQ(prosthesis->GetComponent(0)->GetTemplateData().GetDisplayName(), "52");
    QTest::keyClick(view->Control(6604), Qt::Key_Up);
    EXPECT_EQ(prosthesis->GetComponent(0)->GetTemplateData().GetDisplayName(), "50");
    QTest::keyClick(view->Control(6604), Qt::Key_Down);
    ClickOn(6606, 0);
    EXPECT_TRUE(prosthesis->GetComponent(1));
    EXPECT_THAT(GetSizes(6604), ElementsAre("50", "*52"));

    QTest::mouseClick(&viewport, Qt::LeftButton, {}, {10, 10}); // on nothing
    EXPECT_FALSE(view->Control(6520)->isVisible());
    ClickOnCup(viewport, *prosthesis);
    EXPECT_EQ(view->Control<QComboBox>(6501)->currentText(), "Hip");
    EXPECT_EQ(view->Control<QComboBox>(6520)->currentText(), "Brand");
    EXPECT_TRUE(view->Control<QRadioButton>(6575)->isChecked());
    EXPECT_TRUE(view->Control<QRadioButton>(6591)->isChecked());
    EXPECT_THAT(GetSizes(6604), ElementsAre("50", "*52"));
    EXPECT_THAT(GetSizes(6606), ElementsAre("*12"));

    Choose(6501, "Knee");
    EXPECT_EQ(view->Control<QComboBox>(6520)->currentText(), "[Select device name]");
    EXPECT_THAT(GetSizes(6604), IsEmpty());

    station.Hang(); // the next patient's images, say
    EXPECT_EQ(view->Control<QComboBox>(6501)->currentText(), "");
    EXPECT_FALSE(view->Control<QRadioButton>(6591)->isChecked());
}

TEST_F(DMTemplateSelectionViewTest, ACupIsShownWithItsOwnDeviceBesideAStemOfAnotherOne) {
    InstallTemplate(OrthoComponentType::Stem, 14, "Other");
    ChooseHip();
    ClickOn(6604, 1);
    Choose(6520, "Other");
    ClickOn(6606, 0);
    EXPECT_EQ(view->Control<QComboBox>(6520)->currentText(), "Other");
    EXPECT_THAT(GetSizes(6604), ElementsAre("*Brand 52"));

    DMFrameView& viewport = station.GetView();
    ClickOnCup(viewport, *viewport.GetSelectedProsthesis());
    EXPECT_EQ(view->Control<QComboBox>(6520)->currentText(), "Brand");
    EXPECT_THAT(GetSizes(6604), ElementsAre("50", "*52"));
}

TEST_F(DMTemplateSelectionViewTest, ADoubleClickPlacesTheSizeThatIsClicked) {
    for (const int size : {54, 56})
        InstallTemplate(OrthoComponentType::Cup, size, "Brand");
    ChooseHip();
    auto& sizes = *view->Control<QTreeWidget>(6604);
    const QRect second = sizes.visualItemRect(sizes.topLevelItem(1));
    sizes.setFixedHeight(sizes.height() - sizes.viewport()->height() + second.center().y() + 2); // half of it
    QTest::mouseClick(sizes.viewport(), Qt::LeftButton, {}, second.center());
    QTest::mouseDClick(sizes.viewport(), Qt::LeftButton, {}, second.center());
    QTest::mouseRelease(sizes.viewport(), Qt::LeftButton, {}, second.center());
    EXPECT_THAT(GetSizes(6604), ElementsAre("50", "*52", "54", "56"));
    EXPECT_EQ(station.GetView().GetSelectedProsthesis()->GetComponent(0)->GetTemplateData().GetDisplayName(), "52");
}

TEST_F(DMTemplateSelectionViewTest, AnotherSizeCanBeUndone) {
    ChooseHip();
    ClickOn(6604, 0);
    auto& cup = *station.GetView().GetSelectedProsthesis()->GetComponent(0);
    ClickOn(6604, 1);
    EXPECT_EQ(cup.GetTemplateData().GetDisplayName(), "52");
    CCommandHistory::Instance().Undo();
    station.document.UpdateAllViews(nullptr, hint::UndoneOrRedone); // as the program does
    EXPECT_EQ(cup.GetTemplateData().GetDisplayName(), "50");
    EXPECT_THAT(GetSizes(6604), ElementsAre("*50", "52"));
    CCommandHistory::Instance().Redo();
    EXPECT_EQ(cup.GetTemplateData().GetDisplayName(), "52");
}

TEST_F(DMTemplateSelectionViewTest, ATemplateGoesToTheImageOfItsOrientationAlsoOnAnotherMonitor) {
    DMFrameView &frontal = ShowAnotherPelvisOnTheOtherMonitor(), &lateral = station.GetView();
    lateral.GetCurrentImage()->SetAttributeValue(tag::PatientOrientation, "A\\F");
    ChooseHip();
    ClickOn(6604, 0);
    EXPECT_FALSE(lateral.GetSelectedProsthesis());
    EXPECT_TRUE(frontal.GetSelectedProsthesis());

    ClickOn(6604, 1);
    CCommandHistory::Instance().Undo();
    station.document.UpdateAllViews(nullptr, hint::UndoneOrRedone);
    EXPECT_THAT(GetSizes(6604), ElementsAre("*50", "52")) << "as it is on that monitor";
    QTest::mouseClick(&frontal, Qt::LeftButton, {}, {10, 10}); // on nothing
    EXPECT_FALSE(view->Control(6604)->isVisible());
}

TEST_F(DMTemplateSelectionViewTest, AnotherSizeGoesToTheSelectedTemplateAlsoOnAnotherMonitor) {
    DMFrameView &other = ShowAnotherPelvisOnTheOtherMonitor(), &beside = station.GetView();
    auto& barOfOther = *secondWindow->findChild<DMTemplateSelectionView*>();
    ChooseHip();
    ClickOn(6604, 0);
    const auto& plan = *beside.GetSelectedProsthesis();
    other.PlaceProsthesisTemplate(plan.GetComponent(0)->GetTemplateData(), 0);
    const auto& planOfOther = *other.GetSelectedProsthesis();
    EXPECT_FALSE(beside.GetSelectedProsthesis());

    ClickOn(6604, 1);
    EXPECT_EQ(planOfOther.GetComponent(0)->GetTemplateData().GetDisplayName(), "52");
    EXPECT_EQ(plan.GetComponent(0)->GetTemplateData().GetDisplayName(), "50");
    EXPECT_THAT(GetSizes(6604, barOfOther), ElementsAre("50", "*52"));

    ClickOnCup(beside, plan);
    EXPECT_FALSE(other.GetSelectedProsthesis());
    for (const auto* const bar : {view, &barOfOther})
        EXPECT_THAT(GetSizes(6604, *bar), ElementsAre("*50", "52"));

    ClickOnCup(other, planOfOther);
    QTest::mouseClick(&beside, Qt::LeftButton, {}, {10, 10}); // on nothing
    EXPECT_FALSE(view->Control(6604)->isVisible()) << "what is chosen next is not for the other one";
    EXPECT_THAT(GetSizes(6604, barOfOther), ElementsAre("50", "*52"));
}

TEST_F(DMTemplateSelectionViewTest, ATemplateGoesToAnImageOfThisDayThatDoesNotTellItsOrientationAndToNoEarlierOne) {
    ShowAnotherPelvisBeside();
    DMFrameView &lateral = station.GetView(0), &beside = station.GetView(1);
    lateral.GetCurrentImage()->SetAttributeValue(tag::PatientOrientation, "A\\F");
    station.window->SetActiveView(&lateral);
    ChooseHip();
    beside.GetCurrentImage()->GetAncestor(level::Study)->SetAttributeValue(tag::StudyDate, "20100101");
    ClickOn(6604, 0);
    EXPECT_FALSE(beside.GetSelectedProsthesis());
    beside.GetCurrentImage()
        ->GetAncestor(level::Study)
        ->SetAttributeValue(tag::StudyDate,
                            lateral.GetCurrentImage()
                                ->GetAttributeValue(tag::StudyDate, Relatives::Ancestors, ValueForm::Stored)
                                .value());
    beside.GetCurrentImage()->SetAttributeValue(tag::PatientOrientation, "F");
    QTest::mouseClick(&lateral, Qt::LeftButton, {}, {10, 10}); // on nothing
    ChooseHip();
    ClickOn(6604, 1);
    EXPECT_TRUE(beside.GetSelectedProsthesis());
}

TEST_F(DMTemplateSelectionViewTest, ACupGoesToTheHipAndNotToTheKneeBesideIt) {
    ShowAnotherPelvisBeside();
    DMFrameView &knee = station.GetView(0), &hip = station.GetView(1);
    knee.GetCurrentImage()->SetAttributeValue(tag::BodyPartExamined, "KNEE");
    station.window->SetActiveView(&knee);
    ChooseHip();
    ClickOn(6604, 0);
    EXPECT_FALSE(knee.GetSelectedProsthesis());
    EXPECT_TRUE(hip.GetSelectedProsthesis());

    hip.GetCurrentImage()->SetAttributeValue(tag::PatientOrientation, "A\\F");
    for (DMFrameView* const active : {&hip, &knee}) {
        station.window->SetActiveView(active);
        ClickOn(6604, 1);
        EXPECT_FALSE(knee.GetSelectedProsthesis()) << "although it alone is of that orientation";
    }
}

TEST_F(DMTemplateSelectionViewTest, DeleteIsNeverForAnotherTemplateThanTheOneThatWasPlacedLast) {
    ShowAnotherPelvisBeside();
    DMFrameView &first = station.GetView(0), &beside = station.GetView(1);
    beside.GetCurrentImage()->SetAttributeValue(tag::BodyPartExamined, "KNEE");
    station.window->SetActiveView(&first);
    ChooseHip();
    ClickOn(6604, 0);
    ASSERT_TRUE(first.GetSelectedProsthesis());
    ChooseKnee();
    ClickOn(6606, 0);
    ASSERT_TRUE(beside.GetSelectedProsthesis());
    station.window->GetActions().Execute(command::DeleteAnnotation);
    EXPECT_EQ(first.GetCurrentImage()->GetAnnotationsOverlay()->GetAnnotationCount(), 1);
}

TEST_F(DMTemplateSelectionViewTest, ATemplateGoesToTheImageBesideThatIsOfItsOrientationAndStudy) {
    station.AddImages(InOneStudy(
        Join(samples::DxPelvis({.number = 2, .matrix = 64}), samples::DxPelvis({.number = 3, .matrix = 64}))));
    station.Hang(1, 3);
    station.ReceiveAll();
    DMFrameView *lateral = nullptr, *frontal = nullptr, *ofOtherStudy = nullptr;
    for (int viewport = 0; viewport < 3; ++viewport) {
        DMFrameView& shown = station.GetView(viewport);
        const bool isOther =
            shown.GetCurrentImage()->GetAttributeValue(tag::StudyInstanceUID, Relatives::Ancestors) != "1.2.3";
        (isOther ? ofOtherStudy : lateral ? frontal : lateral) = &shown;
        shown.GetCurrentImage()->SetAttributeValue(tag::PatientOrientation, &shown == lateral ? "A\\F" : "L\\F");
    }
    station.window->SetActiveView(lateral);
    ChooseHip();
    ClickOn(6604, 0);
    EXPECT_TRUE(frontal->GetSelectedProsthesis());
    EXPECT_FALSE(lateral->GetSelectedProsthesis() || ofOtherStudy->GetSelectedProsthesis());
}

TEST_F(DMTemplateSelectionViewTest, TheImageThatIsToBeCalibratedFirstBecomesTheActiveOne) {
    ShowAnotherPelvisBeside();
    DMFrameView &lateral = station.GetView(0), &frontal = station.GetView(1);
    lateral.GetCurrentImage()->SetAttributeValue(tag::PatientOrientation, "A\\F");
    frontal.GetCurrentImage()->SetAttributeValue(tag::PixPm, "0\\0");
    station.window->SetActiveView(&lateral);
    ChooseHip();
    const test::ScriptedMessageBoxes refusal{platform::IDOK};
    ClickOn(6604, 0);
    EXPECT_THAT(refusal.Texts(), ElementsAre(HasSubstr("has not been calibrated")));
    EXPECT_EQ(station.window->GetActiveView(), &frontal);
}

TEST_F(DMTemplateSelectionViewTest, AnotherImageBecomesActiveOnlyWhenItIsMeant) {
    station.AddImages(
        Join(samples::DxPelvis({.number = 2, .matrix = 64}), samples::DxPelvis({.number = 3, .matrix = 64})));
    station.Hang(1, 3);
    station.ReceiveAll();
    DMFrameView &uncalibrated = station.GetView(1), &planned = station.GetView(2);
    uncalibrated.GetCurrentImage()->SetAttributeValue(tag::PixPm, "0\\0");
    uncalibrated.GetCurrentImage()->SetAttributeValue(tag::BodyPartExamined, "KNEE");
    ASSERT_TRUE(QTest::qWaitForWindowActive(station.window));
    station.window->SetActiveView(&planned);
    ChooseHip();
    ClickOn(6604, 0);
    ASSERT_TRUE(planned.GetSelectedProsthesis());

    ChooseKnee();
    const test::ScriptedMessageBoxes refusal{platform::IDOK};
    ClickOn(6606, 0);
    EXPECT_THAT(refusal.Texts(), ElementsAre(HasSubstr("has not been calibrated")));
    EXPECT_EQ(station.window->GetActiveView(), &uncalibrated);
    QTest::mouseClick(&uncalibrated, Qt::LeftButton, {}, {10, 10}); // on nothing
    EXPECT_THAT(GetSizes(6606), ElementsAre("*3")) << "it is still to be placed";

    station.window->SetActiveView(&planned);
    ChooseHip();
    ClickOn(6604, 1);
    ASSERT_TRUE(view->Control(6604)->hasFocus());
    planned.OnCmdMsg(command::DeleteAnnotation, 0, {});
    EXPECT_FALSE(view->Control(6604)->isVisible());
    EXPECT_EQ(station.window->GetActiveView(), &planned);
}

TEST_F(DMTemplateSelectionViewTest, ATemplateGoesToTheImageOfItsSideIfThatIsSeen) {
    station.AddImages(
        Join(samples::DxPelvis({.number = 2, .matrix = 64}), samples::DxPelvis({.number = 3, .matrix = 64})));
    station.Hang(1, 3);
    station.ReceiveAll();
    DMFrameView &right = station.GetView(0), &left = station.GetView(1), &leftFromSide = station.GetView(2);
    for (DMFrameView* const shown : {&right, &left, &leftFromSide}) {
        shown->GetCurrentImage()->SetAttributeValue(tag::ImageLaterality, shown == &right ? "R" : "L");
        shown->GetCurrentImage()->SetAttributeValue(tag::PatientOrientation, shown == &leftFromSide ? "A\\F" : "L\\F");
    }
    ChooseHip();
    station.window->SetActiveView(&leftFromSide);
    ClickOn(6604, 0);
    ASSERT_TRUE(left.GetSelectedProsthesis());
    station.window->SetActiveView(&right);
    ClickOn(6604, 1);
    EXPECT_EQ(left.GetSelectedProsthesis()->GetComponent(0)->GetTemplateData().GetDisplayName(), "52");

    station.window->OnCmdMsg(command::EnlargeViewport, 0, {});
    const test::ScriptedMessageBoxes user{platform::IDNO};
    ClickOn(6604, 0);
    EXPECT_THAT(user.Texts(), ElementsAre(StartsWith("Side of the image: Right")));
    EXPECT_EQ(left.GetSelectedProsthesis()->GetComponent(0)->GetTemplateData().GetDisplayName(), "52");
}

TEST_F(DMTemplateSelectionViewTest, ShowsNoSizesOfAProsthesisThatAnotherReaderHasReplaced) {
    ChooseHip();
    ClickOn(6604, 1);
    auto& image = *station.GetView().GetCurrentImage();
    StoredAnnotations stored(image.GetAnnotationsOverlay()->WriteChange(""));
    StoredAnnotation& prosthesis = stored.annotations.front();
    std::string changed = prosthesis.record;
    changed.replace(changed.find("template52"), 10, "template50");
    prosthesis = prosthesis.Change(prosthesis.record, changed, {0, "she.1", {}, {}});
    stored.names.Add("she.1");
    FollowArchive(image, {{tag::GraphAttribute, stored.Write()}}, station.document);
    EXPECT_FALSE(station.GetView().GetSelectedProsthesis());
    EXPECT_THAT(GetSizes(6604), IsEmpty());
}

TEST_F(DMTemplateSelectionViewTest, HasRoomForTheSizesAlsoWhenItWasClosedAtTheLastEnd) {
    const auto toggle = [this] { station.window->OnCmdMsg(command::ToggleOrthoTemplates, 0, {}); };
    toggle();
    station.window->restoreState(station.window->saveState());
    toggle();
    ChooseHip();
    QCoreApplication::processEvents();
    const auto& sizes = *view->Control<QTreeWidget>(6604);
    ASSERT_EQ(sizes.topLevelItemCount(), 2);
    EXPECT_TRUE(sizes.viewport()->rect().contains(sizes.visualItemRect(sizes.topLevelItem(1))));
}

TEST(DMTemplateSelectionView, TellsHowTemplatesAreInstalledWhereThereAreNone) {
    ViewingStation station;
    station.Show(samples::DxPelvis({.matrix = 64}));
    station.window->OnCmdMsg(command::ToggleOrthoTemplates, 0, {});
    const auto& view = *station.window->findChild<DMTemplateSelectionView*>();
    EXPECT_FALSE(view.Control(6501)->isEnabled());
    EXPECT_TRUE(std::ranges::any_of(view.findChildren<QLabel*>(), [](const QLabel* label) {
        return !label->isHidden() && label->text().contains("Ortho/Template Directory");
    }));
}
