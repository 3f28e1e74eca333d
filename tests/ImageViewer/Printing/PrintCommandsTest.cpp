#include "ImageViewer/Dialogs/DMPrintDlg.h"
#include "ImageViewer/Printing/DMPrintController.h"
#include "ImageViewer/ViewingStation.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMPrinterList.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/System/NativePath.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Annotations/Measurements/DMLengthMeasurementAnnotation.h"
#include "StudyDataModel/Images/DMFrameSelection.h"
#include "Support/FullDisk.h"
#include "Support/ScriptedDialogs.h"
#include "Support/ScriptedFileDialogs.h"
#include "Support/ScriptedMessageBoxes.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QCoreApplication>
#include <QDir>
#include <QEvent>
#include <QPrinter>
#include <QTemporaryDir>

#include <gmock/gmock.h>

using namespace testing;

namespace {

constexpr ShownOverlays withoutTexts{true, true, true, false, false, false};
constexpr ShownOverlays withTexts{true, true, true, false, true, true};

class PrintTest : public Test {
protected:
    PrintTest() { station.TakeImagesFromDisc(); }

    DMPrinterConfiguration MakePrinter(const std::string& type, int width, int height) const {
        DMPrinterConfiguration printer("Printer");
        printer.type = type;
        printer.colour = true;
        printer.width = width;
        printer.height = height;
        printer.path = folder.path().toStdString();
        return printer;
    }

    QStringList GetFiles() const { return QDir(folder.path()).entryList(QDir::Files, QDir::Name); }

    QImage Print(const ShownOverlays& overlays, int width = 500, int height = 500) {
        DMPrintController controller(MakePrinter("Png", width, height), 1, 1, overlays, station.GetView());
        controller.AddCurrentFrame();
        return ExportOnePage(controller);
    }

    QImage PrintSelected(const ShownOverlays& overlays, DMFrameView& view) {
        DMPrintController controller(MakePrinter("Png", 800, 400), 2, 1, overlays, view);
        controller.AddSelectedFrames();
        return ExportOnePage(controller);
    }

    QImage ExportOnePage(DMPrintController& controller) {
        controller.ExportPages();
        const QString file = folder.filePath(GetFiles().at(0));
        const QImage picture(file);
        EXPECT_TRUE(picture.textKeys().isEmpty());
        QFile::remove(file);
        return picture;
    }

    const QTemporaryDir folder;
    ViewingStation station;
};

int CountBright(const QImage& picture, const QRect& area) {
    int count = 0;
    for (int y = area.top(); y <= area.bottom(); ++y)
        for (int x = area.left(); x <= area.right(); ++x)
            count += qGray(picture.pixel(x, y)) > 40;
    return count;
}

} // namespace

TEST_F(PrintTest, SelectedImagesAreSharedOutOverPages) {
    station.Show(CtSlices(7));
    DMFrameView& view = station.GetView();
    view.OnCmdMsg(command::SelectAll, 0, {});
    const auto printer = MakePrinter("Png", 600, 900);
    DMPrintController controller(printer, 2, 3, withoutTexts, view);
    controller.AddSelectedFrames();
    controller.GetExporter().SetBaseFileName("Page");
    ASSERT_EQ(controller.GetPageCount(), 2);
    controller.ExportPages();
    EXPECT_EQ(controller.CountMissingFrames(), 0);
    ASSERT_EQ(GetFiles(), (QStringList{"Page-0002.PNG", "Page.PNG"}));
    const QImage second(folder.filePath("Page-0002.PNG"));
    ASSERT_EQ(second.size(), QSize(600, 900));
    EXPECT_GT(CountBright(second, {0, 40, 300, 280}), 1000) << "the seventh";
    EXPECT_EQ(CountBright(second, {300, 40, 300, 860}) + CountBright(second, {0, 330, 300, 560}), 0);
}

TEST_F(PrintTest, SlicesHaveTheWindowInWhichTheUserWouldSeeThem) {
    const auto withCentre = [](const samples::ImageMaker& make, const char* centre) {
        return [=] {
            auto slice = make();
            slice->putAndInsertString(DCM_WindowCenter, centre);
            return slice;
        };
    };
    const auto slices = CtSlices(2);
    station.Show({withCentre(slices[0], "40"), withCentre(slices[1], "9000")});
    DMFrameView& view = station.GetView();
    view.OnCmdMsg(command::SelectAll, 0, {});
    const auto countBright = [&] {
        DMPrintController controller(MakePrinter("Png", 400, 400), 1, 1, withoutTexts, view);
        controller.AddSelectedFrames();
        controller.GetExporter().SetBaseFileName("Slice");
        controller.ExportPages();
        std::vector<int> counts;
        for (const char* const name : {"Slice.PNG", "Slice-0002.PNG"}) {
            counts.push_back(CountBright(QImage(folder.filePath(name)), {0, 60, 400, 340}));
            QFile::remove(folder.filePath(name));
        }
        return counts;
    };
    EXPECT_THAT(countBright(), ElementsAre(Gt(1000), 0));
    view.ChangeWindowLevel(40, 401);
    EXPECT_THAT(countBright(), Each(Gt(1000)));
}

TEST_F(PrintTest, MammogramsAreInProportionAsOnTheScreen) {
    samples::Images mammograms = samples::Mammography({.matrix = 64});
    mammograms.resize(2);
    constexpr double spacing = 0.07 * 4096 / 64;
    mammograms.at(1) = [make = mammograms.at(1)] {
        auto dataset = make();
        const std::string half = std::to_string(spacing / 2);
        dataset->putAndInsertString(DCM_ImagerPixelSpacing, (half + "\\" + half).c_str());
        return dataset;
    };
    station.Show(mammograms, 1, 2);
    DMPrintController controller(MakePrinter("Png", 800, 500), 1, 1, withoutTexts, station.GetView());
    controller.AddMonitorFrames();
    controller.ExportPages();
    const QImage picture(folder.filePath(GetFiles().at(0)));
    const double right = CountBright(picture, {0, 40, 400, 460}), left = CountBright(picture, {400, 40, 400, 460});
    ASSERT_GT(left, 100);
    EXPECT_NEAR(right / left, 4, 0.7) << "twice as wide and high";
}

TEST_F(PrintTest, SelectedMammogramsOfViewportsOfUnequalSizeHaveOneScale) {
    samples::Images mammograms = samples::Mammography({.matrix = 64});
    mammograms.resize(2);
    station.Show(mammograms, 1, 2);
    DMFrameView& view = station.GetView();
    view.resize(view.size() / 2);
    ASSERT_LT(station.GetView(1).GetState().GetLimitOfFit(station.GetView(1).GetState().GetViewPortSize()), 0.6);
    for (const int index : {0, 1})
        station.document.GetFrameSelection().SelectFrames(SelectAction::Select, station.GetView(index).GetFrameList());
    DMPrintController controller(MakePrinter("Png", 800, 500), 2, 1, withoutTexts, view);
    controller.AddSelectedFrames();
    controller.ExportPages();
    const QImage picture(folder.filePath(GetFiles().at(0)));
    const double one = CountBright(picture, {0, 40, 400, 460}), other = CountBright(picture, {400, 40, 400, 460});
    ASSERT_GT(one, 100);
    EXPECT_NEAR(one / other, 1, 0.1);
}

// Whose image it is must not be told where the user has switched the texts off.
TEST_F(PrintTest, TheNameOfThePatientIsWhereTheTextsShowIt) {
    DMImage& image = *station.Show(CtSlices(1)).front();
    const auto rename = [&](const char* name) {
        image.GetAncestor(level::Patient)->SetAttributeValue(tag::PatientName, name);
    };
    const QImage without = Print(withoutTexts), with = Print(withTexts);
    rename("Quite^Another");
    EXPECT_EQ(Print(withoutTexts), without);
    EXPECT_NE(Print(withTexts), with);
}

TEST_F(PrintTest, AWidePictureLiesOnItsSideTogetherWithItsTexts) {
    station.Show({samples::DxPelvis({.matrix = 256}).front()});
    const QImage upright = Print(withTexts, 900, 600).transformed(QTransform().rotate(90)),
                 turned = Print(withTexts, 600, 900);
    ASSERT_EQ(turned.size(), upright.size());
    int different = 0;
    for (int y = 0; y < turned.height(); ++y)
        for (int x = 0; x < turned.width(); ++x)
            different += std::abs(qGray(turned.pixel(x, y)) - qGray(upright.pixel(x, y))) > 100;
    EXPECT_LT(different, 100);
}

TEST_F(PrintTest, LengthsAtTheDetectorDoNotPassForTrueOnes) {
    const auto print = [&](const char* calibrationType) {
        station.document.GetWorkList().RemoveAllChildren();
        DMImage& image = *station
                              .Show({[=] {
                                  auto dataset = samples::DxPelvis({.matrix = 64}).front()();
                                  dataset->putAndInsertString(DCM_PixelSpacingCalibrationType, calibrationType);
                                  dataset->putAndInsertString(DCM_PixelSpacing, "0.5\\0.5");
                                  dataset->putAndInsertString(DCM_ImagerPixelSpacing, "0.5\\0.5");
                                  return dataset;
                              }})
                              .front();
        auto length = std::make_unique<DMLengthMeasurementAnnotation>(POINT{10, 10}, POINT{40, 10}, true);
        length->SetCalibration({0.5, 0.5});
        image.GetAnnotationsOverlay()->AddAnnotation(std::move(length));
        return Print(withoutTexts);
    };
    EXPECT_EQ(print("GEOMETRY"), print("FIDUCIAL"));
    EXPECT_NE(print("GEOMETRY"), print("")) << "a note stands there";
}

TEST_F(PrintTest, EachSelectedSliceLooksAsInItsOwnViewport) {
    station.Show(CtSlices(3), 1, 2);
    DMFrameView& lung = station.GetView(1);
    lung.ShowDisplaySet(station.GetView(0).GetDisplaySet());
    lung.OnCmdMsg(command::NextImage, 0, {});
    lung.ChangeWindowLevel(9000, 400); // all black
    for (const int viewport : {0, 1}) {
        DMFrameSelection& selection = station.document.GetFrameSelection();
        selection.Clear();
        for (const int other : {0, 1})
            selection.ToggleFrame(station.GetView(other).GetState().GetFrame());
        const QImage page = PrintSelected(withoutTexts, station.GetView(viewport));
        EXPECT_GT(CountBright(page, {0, 60, 400, 280}), 1000) << viewport;
        EXPECT_EQ(CountBright(page, {400, 60, 400, 280}), 0) << viewport;
    }
}

TEST_F(PrintTest, OneOfTwoStudiesOfADayDoesNotPassForTheOther) {
    const auto images = station.Show(CtSlices(1));
    auto& study = *images.front()->GetAncestor(level::Study);
    const QImage alone = Print(withTexts);
    study.GetParent()->AddChild(std::make_unique<DMDicomTreeElement>(level::Study));
    auto& other = *study.GetParent()->GetChildren().back();
    other.SetAttributeValue(tag::StudyDate, "20200101");
    EXPECT_EQ(Print(withTexts), alone);
    other.SetAttributeValue(tag::StudyDate, study.GetAttributeValue(tag::StudyDate, Relatives::All).value_or(""));
    EXPECT_NE(Print(withTexts), alone) << "its time stands there";
}

TEST_F(PrintTest, WhereBothHandsAreOpenEachTellsWhichItIs) {
    const auto images = station.Show(samples::CrThorax({.matrix = 64}));
    const auto print = [&](const char* side, const char* sideOfOther) {
        images[0]->SetAttributeValue(tag::ImageLaterality, side);
        images[1]->SetAttributeValue(tag::ImageLaterality, sideOfOther);
        return Print(withTexts);
    };
    const QImage right = print("R", "L"), left = print("L", "R"), alone = print("L", "L");
    EXPECT_NE(right, left);
    EXPECT_NE(left, alone);
    EXPECT_EQ(alone, print("", "")) << "its series may have been corrected";
}

TEST_F(PrintTest, APaperShowsTheImageAsItsViewDoesInTrueProportions) {
    station.Show(CtSlices(3));
    DMFrameView& view = station.GetView();
    QPrinter printer;
    const QString path = folder.filePath("page.pdf");
    printer.setOutputFileName(path);
    const auto print = [&] {
        DMPrintController controller(MakePrinter("Windows", 0, 0), 1, 1, withoutTexts, view);
        controller.AddCurrentFrame();
        controller.PrintPages(printer);
    };
    print();
    EXPECT_TRUE(QFile::exists(path));
    QFile::remove(path);

    const test::FullDisk disk;
    EXPECT_THROW(print(), DMException);
    EXPECT_FALSE(QFile::exists(path)) << "half a page";
}

TEST_F(PrintTest, ExportAsksWhereToAndNeverReplaces) {
    station.Show(CtSlices(2));
    const auto accept = [](platform::Dialog& dialog) { dialog.Control<QAbstractButton>(platform::IDOK)->click(); };
    const std::string chosen = folder.filePath("Scan.bmp").toStdString();
    const std::string proposed = platform::DrivePath(folder.filePath("Image.bmp").toStdString());
    const std::string nextProposed = platform::DrivePath(folder.filePath("Image-0002.bmp").toStdString());
    const test::ScriptedDialogs dialogs({accept, accept, accept, accept});
    test::ScriptedFileDialogs files({chosen, chosen, proposed, std::nullopt});
    const test::ScriptedMessageBoxes boxes({platform::IDOK});
    for (int i = 0; i < 4; ++i)
        EXPECT_TRUE(station.GetView().OnCmdMsg(command::Export, 0, {}));
    EXPECT_EQ(GetFiles(), (QStringList{"Image.bmp", "Scan-0002.bmp", "Scan.bmp"}));
    EXPECT_THAT(boxes.Texts(), ElementsAre("Saved as\nScan-0002.bmp")) << "the others have the chosen name";
    EXPECT_EQ(files.Requests().at(2).start, proposed);
    EXPECT_EQ(files.Requests().at(3).start, nextProposed);
}

TEST_F(PrintTest, NothingIsPrintedWhenTheViewportIsGoneMeanwhile) {
    station.Show(CtSlices(2));
    const test::ScriptedDialogs user({[&](platform::Dialog& dialog) {
        station.Hang(1, 2);
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        dialog.EndDialog(platform::IDOK);
    }});
    EXPECT_TRUE(station.GetView().OnCmdMsg(command::Export, 0, {}));
    EXPECT_THAT(GetFiles(), IsEmpty());
}

TEST_F(PrintTest, AFilmGoesNowhereElseWhenTheFolderOfItsPrinterIsAway) {
    station.Show(CtSlices(1));
    DMPrinterConfiguration film = MakePrinter("DICOM", 100, 100);
    film.path += "/away";
    film.isDefault = true;
    station.document.GetPrinters().UpdatePrinter(film, film);
    const test::ScriptedDialogs user({[](platform::Dialog& dialog) { dialog.EndDialog(platform::IDOK); }});
    const test::ScriptedMessageBoxes boxes{platform::IDOK};
    EXPECT_TRUE(station.GetView().OnCmdMsg(command::Print, 0, {}));
    EXPECT_THAT(boxes.Texts(), ElementsAre(AllOf(HasSubstr("Nothing was printed"), HasSubstr("away"))));
}

TEST_F(PrintTest, LayoutsWithoutPlacesAreRefused) {
    station.Show(CtSlices(2));
    const DMPrinterList& printers = station.document.GetPrinters();
    DMFrameSelection selection;
    selection.SelectFrames(SelectAction::Select, station.GetView().GetFrameList());
    DMPrintDlg dialog(printers, "Png", withoutTexts, selection, nullptr);
    QComboBox& layout = *dialog.findChildren<QComboBox*>().at(1);
    const test::ScriptedDialogs dialogs({[&](platform::Dialog& shown) {
        const auto press = [&] { shown.Control<QAbstractButton>(platform::IDOK)->click(); };
        for (const char* const text : {"0X2", "2", "2X-1", "2X3X4", "X"}) {
            layout.setCurrentText(text);
            press();
            EXPECT_EQ(test::GetFieldNote(shown), std::string("Illegal Layout ") + text);
        }
        layout.setCurrentText("2x3");
        press();
    }});
    ASSERT_EQ(dialog.DoModal(), platform::IDOK);
    EXPECT_EQ(std::pair(dialog.GetColumns(), dialog.GetRows()), std::pair(2, 3));
    EXPECT_TRUE(dialog.GetPrinter().IsType("Png"));
}
