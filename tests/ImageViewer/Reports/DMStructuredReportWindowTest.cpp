#include "ImageViewer/Reports/DMStructuredReportWindow.h"

#include "ImageViewer/ArchiveOfImages.h"
#include "ImageViewer/Reports/DMStructuredReportView.h"
#include "ImageViewer/ViewingStation.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Commands/CommandActions.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "Reporting/FindingsReports.h"
#include "Support/Sandbox.h"
#include "Support/ScriptedMessageBoxes.h"

#include <QAction>
#include <QApplication>
#include <QFile>
#include <QLabel>
#include <QLineEdit>
#include <QPaintEngine>
#include <QPrintDialog>
#include <QPrinter>
#include <QTest>
#include <QTextBrowser>
#include <QTimer>

#include <gmock/gmock.h>

namespace {

samples::Images MakeReport(const std::string& text, const std::string& date, const std::string& time,
                           const std::string& description = "Report") {
    return {[=] {
        const auto image = CreateTreeElement(std::make_unique<DMDataset>(samples::CrThorax({.matrix = 16}).front()()));
        DMSRDataset report(*image);
        report.SetDocumentContent({text});
        report.Create(description);
        report.SetValue(tag::ContentDate, date);
        report.SetValue(tag::ContentTime, time);
        const std::string uid = "1.2." + std::to_string(240000 - std::stoi(time)); // in no such order
        report.SetValue(tag::SeriesInstanceUID, uid);
        report.SetValue(tag::SOPInstanceUID, uid + ".1");
        return std::make_unique<DcmDataset>(*report.GetDcmDataset());
    }};
}

// Has chosen a printer, and what it would print is a file.
class UserWhoPrints : QTimer {
public:
    UserWhoPrints() {
        callOnTimeout([this] {
            if (auto* const dialog = qobject_cast<QPrintDialog*>(QApplication::activeModalWidget())) {
                dialog->findChild<QLineEdit*>("filename")->setText(file.c_str());
                dialog->accept();
            }
        });
        start(10);
    }
    bool HasPrinted() const { return std::filesystem::exists(file); }

private:
    const std::filesystem::path file = test::SandboxFolder() / "printed.pdf";
};

} // namespace

TEST(DMStructuredReportWindow, ShowsTheNewestReportFirstInWhateverOrderTheyCome) {
    ViewingStation station;
    const auto images = station.AddImages(
        Join(Join(MakeReport("Middle", "20240102", "091500"), MakeReport("Old", "20230101", "170000")),
             Join(MakeReport("New", "20240102", "093000"),
                  MakeReport("Technician", "20250101", "080000", "Mammo technician's report"))));
    for (auto* const image : images) // as archives answer that do not keep these values
        for (const auto tag : {tag::ContentDate, tag::ContentTime})
            image->SetAttributeValue(tag, "");
    station.Hang();
    station.Receive(*images[0]);
    DMStructuredReportWindow window(station.document);
    window.InitialUpdate(true);
    const auto& page = *window.findChild<QTextBrowser*>();
    const auto shows = [&](const char* text) { return page.toPlainText().contains(text); };
    const auto canGoTo = [&](unsigned command) {
        window.GetActions().Update();
        return window.GetActions().Get(command)->isEnabled();
    };
    const auto& place = *page.parentWidget()->findChild<QLabel*>({}, Qt::FindDirectChildrenOnly);
    EXPECT_TRUE(shows("Middle"));
    EXPECT_TRUE(place.isHidden());
    EXPECT_FALSE(canGoTo(command::FirstReport) || canGoTo(command::NextReport));
    station.ReceiveAll();
    EXPECT_TRUE(shows("New"));
    EXPECT_FALSE(place.isHidden());
    EXPECT_EQ(place.text(), "Report 1 of 3");
    EXPECT_FALSE(canGoTo(command::PreviousReport));

    window.GetActions().Execute(command::LastReport);
    EXPECT_TRUE(shows("Old"));
    EXPECT_FALSE(canGoTo(command::NextReport));
    window.GetActions().Execute(command::PreviousReport);
    EXPECT_TRUE(shows("Middle"));

    images[0]->GetParent()->RemoveAllChildren();
    EXPECT_TRUE(shows("New"));
    station.document.GetWorkList().RemoveAllChildren();
    EXPECT_EQ(page.toPlainText(), "");
    EXPECT_FALSE(canGoTo(command::PrintReport));
}

TEST(DMStructuredReportWindow, BeginsWithAnEarlierReportRatherThanWithWhatTheScannerWrites) {
    ViewingStation station;
    auto protocol = MakeReport("Protocol", "20240102", "091500");
    protocol.front() = [make = protocol.front()] {
        auto report = make();
        report->putAndInsertString(DCM_ImageType, "ORIGINAL\\PRIMARY\\OTHER\\CSA REPORT");
        return report;
    };
    station.AddImages(Join(MakeReport("Findings", "20230101", "170000"), protocol));
    station.Hang();
    station.ReceiveAll();
    DMStructuredReportWindow window(station.document);
    window.InitialUpdate(true);
    EXPECT_TRUE(window.findChild<QTextBrowser*>()->toPlainText().contains("Findings"));
}

TEST(DMStructuredReportWindow, BeginsWithWhatAColleagueHasWrittenRatherThanWithTheUsersOwnReportOfThatDay) {
    const test::PracticeArchive archive;
    const DMArchiveLocation location("Archive", "127.0.0.1", archive.AeTitle(), archive.Port(),
                                     ArchiveLocationType::Archive, "", false, 0);
    const auto own = MakeReport("Negative", "20240102", "093000");
    ViewingStation station;
    DMDataset report(own.front()());
    station.document.StoreDatasetToArchive(report, &location);
    station.AddImages(
        Join(Join(own, MakeReport("Malignant", "20240102", "091500")), MakeReport("Last year", "20230102", "091500")));
    station.Hang();
    station.ReceiveAll();
    DMStructuredReportWindow window(station.document);
    window.InitialUpdate(true);
    EXPECT_TRUE(window.findChild<QTextBrowser*>()->toPlainText().contains("Malignant"));
    window.GetActions().Execute(command::NextReport);
    EXPECT_TRUE(window.findChild<QTextBrowser*>()->toPlainText().contains("Negative"));
}

TEST(DMStructuredReportWindow, AReportThatCannotBePrintedIsTold) {
    ViewingStation station;
    station.AddImages(MakeReport("Text", "20240102", "091500"));
    station.Hang();
    station.ReceiveAll();
    DMStructuredReportWindow window(station.document);
    window.InitialUpdate(true);
    QPrinter printer;
    printer.setOutputFileName("/no such folder/report.pdf");
    EXPECT_THROW(window.findChild<DMStructuredReportView*>()->Print(printer), DMException);
}

TEST(DMStructuredReportWindow, APrinterThatAnswersLateHoldsUpNoWindow) {
    class LatePrinter : public QPrinter {
    public:
        mutable bool holdsUpWindows = false;

    private:
        QPaintEngine* paintEngine() const override {
            holdsUpWindows |= platform::IsUserInterfaceThread();
            return QPrinter::paintEngine();
        }
    };
    ViewingStation station;
    station.AddImages(MakeReport("Text", "20240102", "091500"));
    station.Hang();
    station.ReceiveAll();
    DMStructuredReportWindow window(station.document);
    window.InitialUpdate(true);
    LatePrinter printer;
    printer.setOutputFileName((test::SandboxFolder() / "late.pdf").c_str());
    window.findChild<DMStructuredReportView*>()->Print(printer);
    EXPECT_FALSE(printer.holdsUpWindows);
}

TEST(DMStructuredReportWindow, BlankLinesAtTheEndOfAReportTakeNoPage) {
    const auto countPages = [](const std::string& text) {
        ViewingStation station;
        station.AddImages(MakeReport(text, "20240102", "091500"));
        station.Hang();
        station.ReceiveAll();
        DMStructuredReportWindow window(station.document);
        window.InitialUpdate(true);
        QPrinter printer;
        printer.setOutputFileName((test::SandboxFolder() / "report.pdf").c_str());
        window.findChild<DMStructuredReportView*>()->Print(printer);
        QFile pdf(printer.outputFileName());
        EXPECT_TRUE(pdf.open(QIODevice::ReadOnly));
        return pdf.readAll().count("/Type /Page\n");
    };
    std::string text = "Findings";
    while (countPages(text + "\nNormal") == 1)
        text += "\nNormal";
    EXPECT_EQ(countPages(text + "\n\n\n"), 1);
}

TEST(DMStructuredReportWindow, EachPageOnPaperTellsWhoseItIs) {
    class Reader : public QPaintEngine {
    public:
        Reader() : QPaintEngine(AllFeatures) {}
        QStringList pages{""};

    private:
        bool begin(QPaintDevice*) override { return true; }
        bool end() override { return true; }
        void updateState(const QPaintEngineState&) override {}
        using QPaintEngine::drawPolygon;
        void drawPolygon(const QPointF*, int, PolygonDrawMode) override {}
        void drawPath(const QPainterPath&) override {}
        void drawPixmap(const QRectF&, const QPixmap&, const QRectF&) override {}
        void drawTextItem(const QPointF&, const QTextItem& item) override { pages.back() += item.text(); }
        Type type() const override { return User; }
    };
    class Paper : public QPrinter {
    public:
        mutable Reader reader;

    private:
        QPaintEngine* paintEngine() const override { return &reader; }
        bool newPage() override {
            reader.pages += "";
            return true;
        }
    };
    ViewingStation station;
    std::string text = "First line\n";
    for (int line = 0; line < 100; ++line)
        text += "Normal\n";
    station.AddImages(MakeReport(text + "Last line", "20240102", "091500"));
    station.Hang();
    station.ReceiveAll();
    DMStructuredReportWindow window(station.document);
    window.InitialUpdate(true);
    Paper paper;
    window.findChild<DMStructuredReportView*>()->Print(paper);
    const QStringList& pages = paper.reader.pages;
    ASSERT_GT(pages.size(), 1);
    const QString count = QString::number(pages.size());
    EXPECT_TRUE(pages.front().contains("First line") && pages.front().contains("Page 1 of " + count));
    const std::string last = pages.back().toStdString();
    const samples::Examination sample;
    EXPECT_THAT(last, testing::AllOf(testing::HasSubstr("Last line"), testing::Not(testing::HasSubstr("First line")),
                                     testing::HasSubstr("(" + sample.patient.id + "), born "),
                                     testing::HasSubstr("Page " + count.toStdString() + " of " + count.toStdString())));
}

TEST(DMStructuredReportWindow, WhatPrintingHasToTellIsSeenInFrontOfTheReport) {
    ViewingStation station;
    const auto report = MakeReport("Text", "20240102", "091500");
    const ArchiveOfImages archive(station.document, report);
    station.AddImages(report);
    station.Hang();
    station.ReceiveAll();
    DMStructuredReportWindow window(station.document);
    window.InitialUpdate(true);
    window.show();
    const UserWhoPrints user;
    window.GetActions().Execute(command::PrintReport);
    EXPECT_TRUE(user.HasPrinted());
    EXPECT_EQ(platform::GetWindowInUse(), &window);
}

TEST(DMStructuredReportWindow, OpensNoFileThatAReportNames) {
    ViewingStation station;
    DMStructuredReportWindow window(station.document);
    const auto picture = test::SandboxFolder() / "picture.png";
    QImage(500, 500, QImage::Format_RGB32).save(picture.c_str());
    const auto url = QUrl::fromLocalFile(picture.c_str());
    const auto* const page = window.findChild<QTextBrowser*>()->document();
    EXPECT_TRUE(page->resource(QTextDocument::ImageResource, url).value<QImage>().isNull());
}
