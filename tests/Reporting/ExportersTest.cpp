#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/System/SystemNames.h"
#include "Reporting/Exporters/DMExportErrorCode.h"
#include "Reporting/Exporters/DMExporter.h"
#include "Reporting/Exporters/ExportFiles.h"
#include "Support/FullDisk.h"
#include "Support/ScriptedMessageBoxes.h"

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QImage>
#include <QTemporaryDir>

#include <gmock/gmock.h>

using namespace testing;

namespace {

class ExportersTest : public Test {
protected:
    DMPrinterConfiguration MakePrinter(const std::string& type, bool colour = true) const {
        DMPrinterConfiguration printer("Printer");
        printer.type = type;
        printer.colour = colour;
        printer.path = folder.path().toStdString();
        return printer;
    }

    static void Export(DMExporter& exporter, const QImage& page) {
        exporter.StartJob();
        exporter.ExportBitmap(page);
        exporter.EndJob();
    }

    std::vector<std::string> GetFiles() const {
        std::vector<std::string> names;
        for (const QString& name : QDir(folder.path()).entryList(QDir::Files, QDir::Name))
            names.push_back(name.toStdString());
        return names;
    }

    QByteArray Read(const std::string& name) const {
        QFile file(folder.filePath(QString::fromStdString(name)));
        EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << name;
        return file.readAll();
    }

    // The shades of a slice with one coloured mark
    static QImage MakePage() {
        QImage page(257, 3, QImage::Format_RGB32);
        for (int x = 0; x < page.width(); ++x)
            for (int y = 0; y < page.height(); ++y)
                page.setPixelColor(x, y, x == 256 ? QColor(10, 20, 30) : QColor(x, x, x));
        return page;
    }

    const QTemporaryDir folder;
};

DMErrorCode GetFailure(const std::function<void()>& action) {
    try {
        action();
    } catch (const DMException& exception) {
        return exception.GetErrorCode();
    }
    return DMBasicErrorCode::SUCCESS;
}

} // namespace

TEST_F(ExportersTest, PicturesAreWrittenAsTheyAre) {
    const struct {
        const char* type;
        const char* file;
        int tolerance; // of a shade
    } cases[] = {
        {"Bitmap", "Scan.bmp", 0}, {"Png", "Scan.PNG", 0},   {"Tiff", "Scan.TIF", 0},
        {"Gif", "Scan.GIF", 1},    {"Jpeg", "Scan.JPG", 30},
    };
    const QImage page = MakePage();
    for (const auto& [type, file, tolerance] : cases) {
        const DMPrinterConfiguration printer = MakePrinter(type);
        const auto exporter = CreateExporter(printer, 1, 1);
        exporter->SetBaseFileName("Scan");
        Export(*exporter, page);
        const QImage read(folder.filePath(file));
        ASSERT_EQ(read.size(), page.size()) << type;
        for (const int x : {0, 100, 255})
            EXPECT_NEAR(qRed(read.pixel(x, 1)), x, tolerance) << type;
    }
}

TEST_F(ExportersTest, GrayBitmapsHaveTheLayoutThatOthersRead) {
    const DMPrinterConfiguration printer = MakePrinter("Bitmap", false);
    const auto exporter = CreateExporter(printer, 1, 1);
    exporter->SetBaseFileName("Scan");
    QImage page(3, 2, QImage::Format_BGR888);
    page.fill(Qt::black);
    page.setPixelColor(0, 0, QColor(200, 100, 50));
    Export(*exporter, page);
    const QByteArray file = Read("Scan.bmp");
    ASSERT_EQ(file.size(), 1078 + 2 * 4);
    EXPECT_EQ(file.mid(2, 4), QByteArray::fromHex("3e040000")); // its size
    EXPECT_EQ(static_cast<uchar>(file[1078 + 4]), (100 * 59 + 200 * 30 + 50 * 11) / 100) << "the top row comes last";
}

TEST_F(ExportersTest, NoFileTakesThePlaceOfAnother) {
    const DMPrinterConfiguration printer = MakePrinter("Png");
    const auto exporter = CreateExporter(printer, 1, 1);
    exporter->SetBaseFileName("Scan");
    for (int i = 0; i < 3; ++i)
        Export(*exporter, MakePage());
    EXPECT_THAT(GetFiles(), ElementsAre("Scan-0002.PNG", "Scan-0003.PNG", "Scan.PNG"));

    exporter->SetBaseFileName("");
    for (int i = 0; i < 3; ++i)
        Export(*exporter, MakePage());
    EXPECT_THAT(GetFiles(), SizeIs(6));
}

TEST_F(ExportersTest, WhatCannotBeWrittenLeavesNothingBehind) {
    for (const char* const type : {"Bitmap", "Png", "Tiff", "Gif", "Jpeg", "DICOM"}) {
        const DMPrinterConfiguration printer = MakePrinter(type);
        const auto exporter = CreateExporter(printer, 1, 1);
        const auto tryToExport = [&] {
            try {
                Export(*exporter, MakePage());
            } catch (const DMException& exception) {
                EXPECT_THAT(exception.GetDescription(), AllOf(HasSubstr(" could not be "), Not(HasSubstr("Unknown"))))
                    << "as the user sees it";
                exporter->AbortJob();
                throw;
            }
        };
        {
            const test::FullDisk disk;
            EXPECT_EQ(GetFailure(tryToExport).GetModule(), 2) << type;
        }
        exporter->SetFolder(folder.filePath("missing").toStdString());
        EXPECT_EQ(GetFailure(tryToExport).GetModule(), 2) << type;
        EXPECT_THAT(GetFiles(), IsEmpty()) << type;
    }
}

TEST_F(ExportersTest, TypesAreKnownByTheirExactNames) {
    const DMPrinterConfiguration printer = MakePrinter("JPEG"), windows = MakePrinter("Windows");
    EXPECT_EQ(GetFailure([&] { CreateExporter(printer, 1, 1); }), DMExportErrorCode::UnknownExporter);
    EXPECT_EQ(GetFailure([&] { CreateExporter(windows, 1, 1)->ExportBitmap(MakePage()); }),
              DMExportErrorCode::NotSupported);
}

TEST_F(ExportersTest, PagesOfUnknownFormatAreRefused) {
    const test::ScriptedMessageBoxes boxes({1});
    const DMPrinterConfiguration printer = MakePrinter("Bitmap");
    CreateExporter(printer, 1, 1)->ExportBitmap(QImage(3, 3, QImage::Format_RGB16));
    EXPECT_THAT(boxes.Texts(), SizeIs(1));
    EXPECT_THAT(GetFiles(), IsEmpty());
}

TEST_F(ExportersTest, DicomPrintJobsAreWhatTheSpoolerExpects) {
    DMPrinterConfiguration printer = MakePrinter("DICOM");
    printer.ipAddress = "10.0.0.7";
    printer.aeTitle = "FILM";
    printer.filmSize = "14INX17IN";
    printer.border = "BLACK";
    printer.configData = "a\nb";
    printer.maxDensity = 0;
    const auto exporter = CreateExporter(printer, 1, 1);
    Export(*exporter, MakePage());
    const auto files = GetFiles();
    ASSERT_THAT(files, ElementsAre(EndsWith(".IMG"), EndsWith(".JOB")));

    const QByteArray picture = Read(files[0]);
    EXPECT_EQ(picture.size(), 18 + 256 * 3 * 3) << "of an even width";
    EXPECT_EQ(picture.mid(8, 4), QByteArray::fromHex("00010300"));
    std::string job = Read(files[1]).toStdString();
    const auto date = QDateTime::currentDateTime().toString("yyyyMMdd").toStdString();
    const auto time = job.find("TIME=") + 5;
    job.replace(time, 6, "143000");
    std::string expected =
        "[JOB]\nLABEL=Lumedra\nOWNER=" + platform::GetUserName() + "\nADDRESS=" + platform::GetComputerName() +
        "\nSTATUS=BUILDING\nERROR=NONE\nIDENT=\nTYPE=PRINT\nNAME=Lumedra\nPID=Lumedra\nDATE=" + date +
        "\nTIME=143000\nDESTINATION=\nIP=10.0.0.7\nAE=FILM\nFILMSIZE=14INX17IN\nPORT=104\n"
        "CONFIGDATA=a b\nBORDER=BLACK\nTRIM=NO\nCOLOR=YES\nMAXDENSITY=0\n\n\n[FILM1]\n\nPRINTED=NO\n"
        "WIDTH=1\nHEIGHT=1\nLABEL=Lumedra\nIMAGE1=" +
        files[0] + "\n";
    for (std::size_t end = 0; (end = expected.find('\n', end)) != std::string::npos; end += 2)
        expected.insert(end, 1, '\r');
    EXPECT_EQ(job, expected);
}
