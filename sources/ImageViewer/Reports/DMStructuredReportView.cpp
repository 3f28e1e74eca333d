#include "ImageViewer/Reports/DMStructuredReportView.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Windows/FrameWindow.h"
#include "Reporting/DMDicomStructuredReport.h"
#include "Reporting/Exporters/PaperPrinting.h"
#include "Reporting/Exporters/TextPrinting.h"
#include "Reporting/ImageDocument.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/Images/ExaminationRecord.h"
#include "StudyDataModel/Sorting/DMSortMethod.h"

#include <QLabel>
#include <QPrinter>
#include <QTextBrowser>
#include <QTextCursor>
#include <QTextFrame>
#include <QVBoxLayout>

namespace {

// What cannot be read is told in its place: the user has to know that there is a report.
QString Render(const DMImage& image) {
    try {
        return QString::fromStdString(DMDicomStructuredReport(*image.GetDataset()).RenderHtml());
    } catch (const DMException& exception) {
        LogException(LogLevel::Error, exception);
        return "<p>This report cannot be shown.</p><p>" +
               QString::fromStdString(exception.GetDescription()).toHtmlEscaped() + "</p>";
    }
}

// A report has no pictures, and must not name files of this computer.
class TextAlone : public QTextDocument {
public:
    using QTextDocument::QTextDocument;

private:
    QVariant loadResource(int, const QUrl&) override { return {}; }
};

// A report is often corrected on the same day. What others have written that day comes before what the user has written
// himself, and nobody has opened the window for a radiation dose.
class NewestFirst : public DMSortMethod {
public:
    explicit NewestFirst(const DMLumedraDoc& document)
        : DMSortMethod({tag::ContentDate, 0, DMValueRepresentation::DA, 0, 0, 0, 0}, false), document(document) {}

private:
    Value ReadValue(const DMFrame& frame) const override {
        const char* const kind = IsExaminationRecord(*frame.GetImage()) ? "0" : "1";
        const char* const writer = document.HasStored(ReadText(frame, tag::SOPInstanceUID)) ? "0" : "1";
        return kind + ReadText(frame) + writer + ReadText(frame, tag::ContentTime);
    }

    const DMLumedraDoc& document;
};

} // namespace

DMStructuredReportView::DMStructuredReportView(const platform::CreateContext& context, QWidget* parent)
    : View(context, parent), place(new QLabel(this)), page(new QTextBrowser(this)) {
    page->setDocument(new TextAlone(page));
    reports.SetSortMethod(std::make_shared<NewestFirst>(*static_cast<DMLumedraDoc*>(GetDocument())));
    page->setOpenLinks(false); // those to other objects lead nowhere
    connect(page, &QTextBrowser::anchorClicked, page, [this](const QUrl& link) {
        if (link.host().isEmpty())
            page->scrollToAnchor(link.fragment());
    });
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(place);
    layout->addWidget(page);
    place->setAlignment(Qt::AlignCenter);
    place->hide();
}

DMStructuredReportView::~DMStructuredReportView() = default;

const platform::CommandMap& DMStructuredReportView::GetCommandMap() const {
    using Reports = DMStructuredReportView;
    static const platform::CommandMap map(
        View::GetCommandMap(), {
                                   {command::FirstReport, &Reports::OnFirst, &Reports::OnUpdateBackwards},
                                   {command::LastReport, &Reports::OnLast, &Reports::OnUpdateForwards},
                                   {command::NextReport, &Reports::OnNext, &Reports::OnUpdateForwards},
                                   {command::PreviousReport, &Reports::OnPrevious, &Reports::OnUpdateBackwards},
                                   {command::PrintReport, &Reports::OnPrint, &Reports::OnUpdatePrint},
                               });
    return map;
}

void DMStructuredReportView::OnUpdate(View*, int hint, platform::Payload* payload) {
    switch (hint) {
    case 0:
    case hint::DisplaySetsChanged:
        return TakeReports();
    case hint::ElementsRemoved:
        reports.ReleaseElementsBelow(GetPayload<DMRemovalHint>(payload).ancestor);
        return ShowReport();
    }
}

void DMStructuredReportView::TakeReports() {
    const std::size_t former = reports.GetFrameCount();
    for (const DMDisplaySet* const displaySet :
         static_cast<DMLumedraDoc*>(GetDocument())->GetDisplaySets().GetReportDisplaySets())
        for (const auto& frame : displaySet->GetFrameList())
            if (frame->GetImage()->IsStructuredReport() && !frame->GetImage()->IsMammoTechnicianReport())
                reports.AddFrame(std::make_unique<DMFrame>(*frame));
    if (reports.GetFrameCount() != former && !hasNavigated)
        reports.GoToFirst();
    ShowReport();
}

void DMStructuredReportView::ShowReport() {
    const DMImage* const report = reports.HasFrames() ? reports.GetCurrentFrame()->GetImage() : nullptr;
    if (report != std::exchange(shownReport, report)) // else the user goes on reading where he is
        page->setHtml(report ? Render(*report) : QString());
    if (report)
        place->setText(QString("Report %1 of %2").arg(reports.GetCurrentIndex() + 1).arg(reports.GetFrameCount()));
    place->setVisible(reports.GetFrameCount() > 1);
}

void DMStructuredReportView::GoTo(bool (DMNavigatableFrameList::*step)()) {
    hasNavigated = true;
    if ((reports.*step)())
        ShowReport();
}

void DMStructuredReportView::OnUpdateBackwards(platform::CommandState& state) {
    state.enabled = reports.HasFrames() && !reports.IsAtFirst();
}

void DMStructuredReportView::OnUpdateForwards(platform::CommandState& state) {
    state.enabled = reports.HasFrames() && !reports.IsAtLast();
}

// Printing

void DMStructuredReportView::OnPrint() {
    if (!CheckPrintServer())
        return;
    QPrinter printer;
    if (!AskForPrinter(printer, window()) || !shownReport)
        return;
    platform::BringToFront(*window()); // a message belongs to it, and would else lie behind it
    Print(printer);
}

void DMStructuredReportView::OnUpdatePrint(platform::CommandState& state) {
    state.enabled = reports.HasFrames();
}

void DMStructuredReportView::Print(QPrinter& printer) const {
    PrintInBackground(printer, [&, text = page->toHtml(), subject = DescribeSubject(*shownReport)] {
        TextAlone paper;
        paper.setHtml(text);
        QTextCharFormat ink;
        ink.setForeground(Qt::black);
        ink.setBackground(Qt::white);
        QTextCursor all(&paper);
        all.select(QTextCursor::Document);
        all.mergeCharFormat(ink);
        all.movePosition(QTextCursor::End);
        while (!all.atStart() && paper.characterAt(all.position() - 1).isSpace()) // else they may take a page
            all.deletePreviousChar();
        QTextFrameFormat frame = paper.rootFrame()->frameFormat();
        frame.clearBackground();
        paper.rootFrame()->setFrameFormat(frame);
        PrintText(paper, subject, printer);
    });
}
