#include "Reporting/Exporters/TextPrinting.h"

#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/Images/DMImage.h"

#include <QAbstractTextDocumentLayout>
#include <QPainter>
#include <QPrinter>
#include <QTextDocument>
#include <QTextFrame>

#include <algorithm>

std::string DescribeSubject(const DMImage& image) {
    const auto get = [&](std::uint32_t tag, const char* otherwise) {
        const std::string value = image.GetAttributeValue(tag, Relatives::Ancestors).value_or("");
        return value.empty() ? otherwise : value;
    };
    return FormatPatient(get(tag::PatientName, ""), get(tag::PatientID, "")) + ", born " +
           get(tag::PatientBirthDate, "(not known)") + ", study of " + get(tag::StudyDate, "(not known)");
}

void PrintText(QTextDocument& text, const std::string& subject, QPrinter& printer) {
    QPainter painter;
    if (!painter.begin(&printer))
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "The text cannot be printed.");
    const QSizeF size = painter.viewport().size();
    const double margin = printer.logicalDpiY() / 1.27; // 2 cm
    text.documentLayout()->setPaintDevice(&printer);
    QTextFrameFormat frame = text.rootFrame()->frameFormat();
    frame.setMargin(margin);
    text.rootFrame()->setFrameFormat(frame);
    text.setPageSize(size);

    const int count = text.pageCount();
    const int last = printer.toPage() > 0 ? std::min(printer.toPage(), count) : count;
    const int first = std::clamp(printer.fromPage(), 1, last);
    for (int number = first; number <= last; ++number) {
        if (number > first)
            printer.newPage();
        QAbstractTextDocumentLayout::PaintContext context;
        context.palette.setColor(QPalette::Text, Qt::black);
        context.clip = {{0, (number - 1) * size.height()}, size};
        painter.save();
        painter.translate(-context.clip.topLeft());
        painter.setClipRect(context.clip);
        text.documentLayout()->draw(&painter, context);
        painter.restore();

        const std::string place =
            platform::FormatString(text::PageUnderWay, {std::to_string(number), std::to_string(count)});
        painter.setFont(text.defaultFont());
        painter.drawText(QRectF(margin, 0, size.width() - 2 * margin, 0.8 * margin),
                         Qt::AlignRight | Qt::AlignBottom | Qt::TextWordWrap,
                         QString::fromStdString(number > 1 ? subject + "\n" + place : place));
    }
}
