#include "Platform/Drawing/Fonts.h"

#include "Platform/Texts/CutText.h"

#include <QFontInfo>
#include <QFontMetricsF>
#include <QStringList>
#include <QTextLayout>

#include <algorithm>
#include <cmath>
#include <cstring>

namespace platform {

namespace {

struct Substitutes {
    const char* face;
    QStringList families;
};

// Of similar widths, the best first.
QStringList FindFamilies(const QString& face) {
    static const QStringList narrow{"Liberation Sans", "Arimo", "DejaVu Sans Condensed", "DejaVu Sans"};
    static const Substitutes table[] = {
        {"Verdana", {"DejaVu Sans"}},
        {"Tahoma", {"DejaVu Sans Condensed", "DejaVu Sans"}},
        {"Arial", narrow},
        {"MS Sans Serif", narrow},
        {"MS Shell Dlg", narrow},
        {"Microsoft Sans Serif", narrow},
        {"System", narrow},
        {"Courier New", {"Liberation Mono", "DejaVu Sans Mono"}},
        {"Times New Roman", {"Liberation Serif", "DejaVu Serif"}},
    };
    const auto* found = std::ranges::find_if(
        table, [&](const Substitutes& row) { return face.compare(QLatin1String(row.face), Qt::CaseInsensitive) == 0; });
    return QStringList{face} + (found == std::end(table) ? QStringList{} : found->families);
}

// The character height of the font whose cells, from the highest to the lowest point, are this high.
int FindCharacterHeight(QFont font, int cellHeight) {
    constexpr int sample = 100;
    font.setPixelSize(sample);
    const QFontMetricsF metrics(font);
    return static_cast<int>(std::lround(cellHeight * sample / (metrics.ascent() + metrics.descent())));
}

} // namespace

QFont ToQFont(const LOGFONT& description) {
    QFont font;
    const std::string face = GetFaceName(description);
    if (!face.empty())
        font.setFamilies(FindFamilies(QString::fromStdString(face)));
    if (description.lfWeight > 0)
        font.setWeight(static_cast<QFont::Weight>(std::clamp<int>(description.lfWeight, 1, 1000)));
    font.setItalic(description.lfItalic);
    font.setUnderline(description.lfUnderline);
    font.setStrikeOut(description.lfStrikeOut);
    if (description.lfHeight < 0)
        font.setPixelSize(-description.lfHeight);
    else if (description.lfHeight > 0)
        font.setPixelSize(std::max(FindCharacterHeight(font, description.lfHeight), 1));
    return font;
}

LOGFONT ToLogFont(const QFont& font) {
    LOGFONT description;
    description.lfHeight = -QFontInfo(font).pixelSize();
    description.lfWeight = font.weight();
    description.lfItalic = font.italic();
    description.lfUnderline = font.underline();
    description.lfStrikeOut = font.strikeOut();
    SetFaceName(description, font.family().toStdString());
    return description;
}

std::string GetFaceName(const LOGFONT& description) {
    return {description.lfFaceName, strnlen(description.lfFaceName, sizeof(description.lfFaceName))};
}

void SetFaceName(LOGFONT& description, const std::string& name) {
    const auto text = CutText(name, sizeof(description.lfFaceName) - 1);
    std::memset(description.lfFaceName, 0, sizeof(description.lfFaceName));
    std::memcpy(description.lfFaceName, text.data(), text.size());
}

SIZE MeasureText(const QFont& font, const std::string& text) {
    const QFontMetrics metrics(font);
    return {metrics.horizontalAdvance(QString::fromStdString(text)), metrics.ascent() + metrics.descent()};
}

SIZE MeasureText(const QFont& font, const std::string& text, int width) {
    constexpr int anyHeight = 1 << 20;
    const QRect bounds = QFontMetrics(font).boundingRect(0, 0, width, anyHeight, Qt::TextWordWrap | Qt::TextExpandTabs,
                                                         QString::fromStdString(text));
    return {bounds.width(), bounds.height()};
}

std::vector<std::string> BreakIntoLines(const QFont& font, const std::string& text, int width) {
    if (MeasureText(font, text).cx <= width)
        return {text};
    const QString whole = QString::fromStdString(text);
    QTextOption option;
    option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    QTextLayout layout(whole, font);
    layout.setTextOption(option);
    std::vector<std::string> lines;
    layout.beginLayout();
    for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
        line.setLineWidth(width);
        lines.push_back(whole.mid(line.textStart(), line.textLength()).trimmed().toStdString());
    }
    layout.endLayout();
    return lines;
}

} // namespace platform
