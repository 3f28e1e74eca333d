#include "LumedraGUI/Dialogs/Reports/DMMammoTechReportDialog.h"

#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "LumedraGUI/Dialogs/Reports/MarkerDrawing.h"
#include "LumedraGUI/Frames/ReadingKeys.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "Reporting/DMSRDataset.h"
#include "Reporting/Exporters/PaperPrinting.h"
#include "Reporting/Exporters/TextPrinting.h"
#include "StudyDataModel/Images/DMImage.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QLabel>
#include <QPainter>
#include <QPlainTextEdit>
#include <QPrinter>
#include <QPrinterInfo>

namespace {

enum Controls { commentsEdit = 5643, printButton = 5752, markerDrawing = 5895 };

// Numbers of texts
constexpr unsigned commentsHeading = 5132, left = 5196, right = 5197, nipple = 5224;

constexpr const char* title = "Mammography Technician's Report";

// The boxes of a finding
int GetRightBox(int finding) {
    return 5582 - 2 * finding;
}

int GetLeftBox(int finding) {
    return GetRightBox(finding) - 1;
}

QString Load(unsigned id) {
    return QString::fromStdString(platform::LoadString(id));
}

// As wide as a sheet of paper
QStringList BreakLines(const QString& text) {
    constexpr int width = 80;
    QStringList lines;
    for (QString rest : text.split('\n')) {
        while (rest.size() > width) {
            const auto blank = rest.lastIndexOf(' ', width);
            const auto end = blank > 0 ? blank : width;
            lines += rest.left(end);
            rest = rest.mid(end).trimmed();
        }
        lines += rest;
    }
    return lines;
}

std::string GetValue(const DMImage& image, std::uint32_t tag, const std::string& otherwise = {}) {
    const std::string value = image.GetAttributeValue(tag, Relatives::Ancestors).value_or("");
    return value.empty() ? otherwise : value;
}

std::string Join(const std::vector<std::string>& parts) {
    std::string text;
    for (const std::string& part : parts)
        if (!part.empty())
            text += (text.empty() ? "" : ", ") + part;
    return text;
}

// "written 14:30:15", with the date when the study is of another one: a later report may correct an earlier one.
std::string DescribeWriting(const DMImage& report) {
    const std::string date = GetValue(report, tag::ContentDate);
    const std::string time = GetValue(report, tag::ContentTime);
    if (time.empty())
        return "";
    return "written " + (date == GetValue(report, tag::StudyDate) ? "" : FormatDicomDate(date) + " ") + time;
}

// "Prior study: 15-01-2020, written 14:30:15, Doe, Jane"
std::string MakeCaption(const DMImage& report, const DMDisplaySetManager& opened) {
    const std::string date = DescribeStudyDate(report, opened);
    return Join({IsOfPriorStudy(report, opened) ? platform::FormatString(text::PriorStudy, {date}) : date,
                 DescribeWriting(report), GetValue(report, tag::PatientName, title)});
}

} // namespace

DMMammoTechReportDialog::DMMammoTechReportDialog(DMLumedraDoc& document, const DMImage& image, QWidget* parent)
    : ReportDialog({.caption = title,
                    .seriesDescription = 3027,
                    .refusal = 6046,
                    .settingsKey = "MammoTechPosition",
                    .placeName = "MammoTechPosition"},
                   document, image, std::make_unique<DMSRDataset>(image), parent),
      heading(title),
      subject(DescribeSubject(image)) {
    SetContent(Column({NewSubject(), NewContent()}),
               {{platform::IDOK, "OK"}, {platform::IDCANCEL, "Cancel"}, {printButton, "Print"}});
    OnClick(printButton, [this] { OnPrint(); });
}

DMMammoTechReportDialog::DMMammoTechReportDialog(MammoTechReport report, DMLumedraDoc& document, const DMImage& image)
    : ReportDialog({.caption = MakeCaption(image, document.GetDisplaySets()),
                    .settingsKey = "MammoTechPosition",
                    .placeName = "MammoTechPosition"},
                   document, image, nullptr, nullptr),
      report(std::move(report)),
      heading(Join({title, DescribeWriting(image)})),
      subject(DescribeSubject(image)) {
    SetContent(NewContent(), {{platform::IDCANCEL, "Close"}, {printButton, "Print"}});
    OnClick(printButton, [this] { OnPrint(); });
    MakeReadOnly();
}

QLayout* DMMammoTechReportDialog::NewContent() {
    QWidget* const comments = NewComments(commentsEdit);
    Bind(commentsEdit, report.comments);

    constexpr int gap = 20;
    auto* const findings = new QGridLayout;
    findings->setHorizontalSpacing(gap);
    for (int column = 0; const unsigned heading : {nipple, right, left})
        findings->addWidget(new QLabel(Load(heading)), 0, column++);
    for (int i = 0; i < static_cast<int>(report.findings.size()); ++i) {
        findings->addWidget(new QLabel(Load(MammoTechReport::findingNames[i])), i + 1, 0);
        findings->addWidget(New<QCheckBox>(GetRightBox(i)), i + 1, 1);
        findings->addWidget(New<QCheckBox>(GetLeftBox(i)), i + 1, 2);
        Bind(GetRightBox(i), report.findings[i].isRight);
        Bind(GetLeftBox(i), report.findings[i].isLeft);
    }
    findings->setRowStretch(findings->rowCount(), 1);

    auto* const column = static_cast<QVBoxLayout*>(Column({Row({Column({"Comments", comments}), findings})}));
    auto* const drawing = New<MarkerDrawing>(markerDrawing);
    drawing->SetMarkers(report.markers);
    column->addWidget(drawing, 1);
    return column;
}

// Controls that are disabled would be hard to read.
void DMMammoTechReportDialog::MakeReadOnly() {
    Control<QPlainTextEdit>(commentsEdit)->setReadOnly(true);
    Control(markerDrawing)->setEnabled(false);
    for (QCheckBox* const box : findChildren<QCheckBox*>()) {
        box->setAttribute(Qt::WA_TransparentForMouseEvents);
        box->setFocusPolicy(Qt::NoFocus);
    }
}

// One that is only read lies beside the images.
bool DMMammoTechReportDialog::PreTranslateKey(QKeyEvent& event) {
    return !isModal() && HandOverReadingKey(event);
}

bool DMMammoTechReportDialog::IsComplete() {
    return !report.IsEmpty() || Refuse(commentsEdit, platform::LoadString(5193));
}

// Printing

void DMMammoTechReportDialog::OnPrint() {
    if (!CheckPrintServer())
        return;
    if (QPrinterInfo::defaultPrinter().isNull())
        return (void)platform::ShowMessageBox(platform::LoadString(5230));
    QPrinter printer(QPrinterInfo::defaultPrinter());
    printer.setDocName(title);
    printer.setResolution(600); // in which the distances are told
    QPainter painter;
    if (!painter.begin(&printer))
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "The report cannot be printed.");
    ReadControls();
    Draw(printer, painter);
    PrintInBackground(printer, [&] { painter.end(); });
}

void DMMammoTechReportDialog::Draw(QPrinter& printer, QPainter& painter) {
    constexpr int line = 100, rightColumn = 1000, leftColumn = 1500;
    const QRect page = painter.viewport();
    int y = line;
    const auto write = [&](int x, const QString& text) { painter.drawText(x, y, text); };
    write(0, QString::fromStdString(heading));
    y += line;
    write(0, QString::fromStdString(subject));
    const QRect place(0, y + line, page.width(), page.width() * 277 / 598);
    MarkerDrawing::Paint(painter, place, report.markers);

    y = place.bottom() + 2 * line;
    write(0, Load(nipple));
    for (std::size_t i = 0; i < report.findings.size(); ++i) {
        y += line;
        write(0, Load(MammoTechReport::findingNames[i]));
        if (report.findings[i].isRight)
            write(rightColumn, Load(right));
        if (report.findings[i].isLeft)
            write(leftColumn, Load(left));
    }
    if (report.comments.empty())
        return;
    y += 2 * line;
    write(0, Load(commentsHeading));
    const QStringList comments = BreakLines(QString::fromStdString(report.comments));
    constexpr int headingLines = 3;
    const int firstRows = std::max(page.height() - y, 0) / line, rows = page.height() / line - headingLines;
    const int count = 1 + (std::max<int>(comments.size() - firstRows, 0) + rows - 1) / rows;
    int number = 1;
    for (const QString& text : comments) {
        y += line;
        if (y > page.height()) {
            printer.newPage();
            y = line;
            write(0, QString::fromStdString(subject));
            y += line;
            write(0, QString::fromStdString(platform::FormatString(text::PageUnderWay,
                                                                   {std::to_string(++number), std::to_string(count)})));
            y += 2 * line;
        }
        write(0, text);
    }
}
