#include "LumedraGUI/Resources/CommandNames.h"
#include "LumedraGUI/Resources/KeyText.h"
#include "Platform/Texts/Resources.h"

#include <QAbstractTextDocumentLayout>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QGuiApplication>
#include <QPainter>
#include <QPdfWriter>
#include <QRegularExpression>
#include <QTextBlock>
#include <QTextDocument>
#include <QUrl>

#include <iostream>

// Makes the manual: write-help SOURCE.html MANUAL.pdf
//
// The source says {contents} where its headings are to be listed, and {keys} where the keys of all commands are.

namespace {

constexpr double pointsPerInch = 72, unitsPerInch = 96; // of the layout
constexpr double margin = 56, footer = 24;              // points

struct Heading {
    QString text;
    int level;
    int page;
    bool isAlone; // at the foot of its page
};

// As the menus show it
QString GetShownText(const platform::MenuItem& item) {
    return QString::fromStdString(item.text).section('\t', 0, 0).remove('&').remove("...");
}

bool IsInMenu(const std::vector<platform::MenuItem>& menu, const QStringList& path) {
    return std::ranges::any_of(menu, [&](const platform::MenuItem& item) {
        return GetShownText(item) == path.front() && (path.size() == 1 || IsInMenu(item.items, path.mid(1)));
    });
}

// What the source names but the reader will not find: menu items, as in <i>File &gt; Print</i>, and pictures.
QStringList FindMissing(const QString& html, const QDir& folder) {
    constexpr unsigned imageMenu = 6027, workListMenu = 7002;
    QStringList missing;
    for (const auto& found : QRegularExpression("<i>([^<]+ &gt; [^<]+)</i>").globalMatch(html)) {
        const QStringList path = found.captured(1).simplified().split(" &gt; ");
        if (!IsInMenu(platform::LoadMenu(imageMenu), path) && !IsInMenu(platform::LoadMenu(workListMenu), path))
            missing << path.join(" > ");
    }
    for (const auto& found : QRegularExpression("<img src=\"([^\"]+)\"").globalMatch(html))
        if (!folder.exists(found.captured(1)))
            missing << found.captured(1);
    return missing;
}

// In two columns. Commands that no menu has, such as those of the keypad, are explained by the source.
QString ListKeys() {
    std::map<QString, QStringList> keys;
    for (const auto& accelerator : platform::LoadAccelerators())
        if (!platform::LoadMenuText(accelerator.command).empty())
            keys[QString::fromStdString(GetFullCommandName(accelerator.command))]
                << QString::fromStdString(GetKeyText(accelerator));
    QStringList cells;
    for (const auto& [name, texts] : keys)
        cells << "<td width=\"28%\">" + name.toHtmlEscaped() + "</td><td width=\"22%\">" + texts.join(", ") + "</td>";
    const qsizetype rowCount = (cells.size() + 1) / 2;
    QString rows;
    for (qsizetype row = 0; row < rowCount; ++row)
        rows += "<tr>" + cells[row] + cells.value(row + rowCount) + "</tr>";
    return "<table width=\"100%\" cellpadding=\"1\">" + rows + "</table>";
}

QString ListContents(const std::vector<Heading>& headings) {
    QString rows;
    for (const auto& [text, level, page, isAlone] : headings)
        rows += "<tr><td width=\"90%\">" +
                QString(level == 1 ? "<b>%1</b>" : "&nbsp;&nbsp;&nbsp;%1").arg(text.toHtmlEscaped()) +
                "</td><td align=\"right\">" + QString::number(page) + "</td></tr>";
    return "<table width=\"100%\" cellpadding=\"1\">" + rows + "</table>";
}

std::vector<Heading> FindHeadings(const QTextDocument& document) {
    const auto getPage = [&](const QTextBlock& block) { // of its first line
        const double top = document.documentLayout()->blockBoundingRect(block).top();
        const double middle = top + block.layout()->lineAt(0).rect().center().y();
        return static_cast<int>(middle / document.pageSize().height()) + 1;
    };
    std::vector<Heading> headings;
    for (QTextBlock block = document.begin(); block.isValid(); block = block.next())
        if (const int level = block.blockFormat().headingLevel(); level == 1 || level == 2)
            headings.push_back({block.text(), level, getPage(block), getPage(block) < getPage(block.next())});
    return headings;
}

void BeginPagesWithLonelyHeadings(QString& html, const std::vector<Heading>& headings) {
    for (const Heading& heading : headings)
        if (heading.isAlone)
            html.replace("<h2>" + heading.text.toHtmlEscaped(),
                         "<h2 style=\"page-break-before: always\">" + heading.text.toHtmlEscaped());
}

bool Print(const QTextDocument& document, QPdfWriter& pdf) {
    QPainter painter;
    if (!painter.begin(&pdf))
        return false;
    const double scale = pdf.logicalDpiX() / unitsPerInch;
    painter.scale(scale, scale);
    QFont font = document.defaultFont();
    font.setPixelSize(12);
    painter.setFont(font);
    const QSizeF size = document.pageSize();
    for (int page = 0; page < document.pageCount(); ++page) {
        if (page > 0)
            pdf.newPage();
        painter.save();
        painter.translate(0, -page * size.height());
        QAbstractTextDocumentLayout::PaintContext context;
        context.clip = QRectF(QPointF(0, page * size.height()), size);
        painter.setClipRect(context.clip);
        document.documentLayout()->draw(&painter, context);
        painter.restore();
        const double height = footer * unitsPerInch / pointsPerInch;
        painter.drawText(QRectF(0, size.height(), size.width(), height), Qt::AlignRight | Qt::AlignBottom,
                         QString::number(page + 1));
    }
    return painter.end();
}

} // namespace

int main(int argc, char** argv) {
    const QGuiApplication application(argc, argv);
    QFile source(QString::fromLocal8Bit(argc == 3 ? argv[1] : ""));
    if (!source.open(QIODevice::ReadOnly)) {
        std::cerr << "write-help SOURCE.html MANUAL.pdf\n";
        return 1;
    }
    QString html = QString::fromUtf8(source.readAll()).replace("{keys}", ListKeys());
    const QDir folder = QFileInfo(source).absoluteDir();
    if (const QStringList missing = FindMissing(html, folder); !missing.isEmpty()) {
        std::cerr << "The help names what does not exist: " << missing.join(", ").toStdString() << '\n';
        return 1;
    }

    QPdfWriter pdf(QString::fromLocal8Bit(argv[2]));
    pdf.setTitle("Lumedra Help");
    pdf.setPageSize(QPageSize(QPageSize::A4));
    pdf.setPageMargins(QMarginsF(margin, margin, margin, margin), QPageLayout::Point);
    const QSizeF room = pdf.pageLayout().paintRect(QPageLayout::Point).size() * (unitsPerInch / pointsPerInch);

    QTextDocument document;
    document.setBaseUrl(QUrl::fromLocalFile(folder.path() + "/"));
    document.setDefaultFont(QFont("Noto Sans", 10));
    document.setDocumentMargin(0);
    document.setUseDesignMetrics(true);
    // The list of contents takes its room before the pages are known, and a heading that moves may push others.
    std::vector<Heading> headings;
    for (int pass = 0; pass < 6; ++pass) {
        BeginPagesWithLonelyHeadings(html, headings);
        document.setHtml(QString(html).replace("{contents}", ListContents(headings)));
        document.setPageSize(room - QSizeF(0, footer * unitsPerInch / pointsPerInch));
        headings = FindHeadings(document);
    }
    return Print(document, pdf) ? 0 : 1;
}
