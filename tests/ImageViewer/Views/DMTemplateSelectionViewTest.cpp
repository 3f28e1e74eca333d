#include "ImageViewer/Views/DMTemplateSelectionView.h"

#include "ImageViewer/InstalledTemplate.h"
#include "ImageViewer/ViewingStation.h"
#include "LumedraDataModel/Operations/SaveAnnotations.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraInfrastructure/Undo/CCommandHistory.h"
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

    void ChooseHip() { // from the front, with the device whose cups are listed
        Choose(6501, "Hip");
        view->Control<QRadioButton>(6575)->click();
        view->Control<QRadioButton>(6591)->click();
        Choose(6520, "Brand");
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
    std::vector<std::string> GetSizes(int list) {
        std::vector<std::string> sizes;
        const auto& widget = *view->Control<QTreeWidget>(list);
        for (int row = 0; row < widget.topLevelItemCount(); ++row) {
            const QTreeWidgetItem& item = *widget.topLevelItem(row);
            sizes.push_back((item.isSelected() ? "*" : "") + item.text(0).toStdString());
        }
        return sizes;
    }

    ViewingStation station;
    DMTemplateSelectionView* view;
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

TEST_F(DMTemplateSelectionViewTest, ATemplateGoesToTheActiveImageAndAnotherSizeToItsSelectedTemplate) {
    station.AddImages(samples::DxPelvis({.number = 2, .matrix = 64}));
    station.Hang(1, 2);
    station.ReceiveAll();
    const auto getCup = [](const DMFrameView& viewport) {
        return viewport.GetSelectedProsthesis()->GetComponent(0)->GetTemplateData().GetDisplayName();
    };
    DMFrameView &first = station.GetView(0), &beside = station.GetView(1);
    station.window->SetActiveView(&first);
    ChooseHip();
    ClickOn(6604, 0);
    EXPECT_EQ(getCup(first), "50");
    station.window->SetActiveView(&beside);
    EXPECT_FALSE(view->Control(6604)->isVisible()) << "nothing is selected there";
    ChooseHip();
    ClickOn(6604, 0);
    ClickOn(6604, 1);
    EXPECT_EQ(getCup(beside), "52");
    EXPECT_EQ(first.GetCurrentImage()->GetAnnotationsOverlay()->GetAnnotationCount(), 1);
    EXPECT_EQ(beside.GetCurrentImage()->GetAnnotationsOverlay()->GetAnnotationCount(), 1);
}

TEST_F(DMTemplateSelectionViewTest, ShowsNoSizesOfAProsthesisThatAnotherReaderHasReplaced) {
    ChooseHip();
    ClickOn(6604, 1);
    auto& image = *station.GetView().GetCurrentImage();
    std::string changed = image.GetAnnotationsOverlay()->GetText();
    image.GetAnnotationsOverlay()->SetKnownText(changed);
    changed.replace(changed.find("template52"), 10, "template50");
    image.SetAttributeValue(tag::GraphAttribute, changed);
    image.ReadNewAnnotations();
    ShowAnnotationsAnew(image, station.document);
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
