#include "ReportListControl/ReportPainter.h"

#include "Platform/Drawing/Drawing.h"
#include "Platform/Drawing/Picture.h"

#include <QPainter>
#include <QScrollBar>
#include <QStyle>
#include <QStyleOptionFocusRect>

#include <algorithm>

namespace {

// As strong as a selection may be that the keyboard does not reach at the moment.
constexpr double unfocusedSelection = 0.6;

QColor Mix(const QColor& from, const QColor& to, double part) {
    const auto mix = [part](int first, int second) { return static_cast<int>(first + (second - first) * part + 0.5); };
    return {mix(from.red(), to.red()), mix(from.green(), to.green()), mix(from.blue(), to.blue())};
}

QPixmap Blend(QPixmap picture, QColor colour, double part) {
    QPainter painter(&picture);
    painter.setCompositionMode(QPainter::CompositionMode_SourceAtop);
    colour.setAlphaF(static_cast<float>(part));
    painter.fillRect(picture.rect(), colour);
    return picture;
}

// Each of several values has its part of a narrow cell: "Penicillin" is not to be hidden behind "No known allergies".
std::string ShortenValues(const std::string& text, int width, const QFontMetrics& metrics) {
    if (text.find('\\') == text.npos)
        return text;
    const QString all = QString::fromStdString(text);
    if (metrics.horizontalAdvance(all) <= width)
        return text;
    const QStringList values = all.split('\\');
    const int separators = static_cast<int>(values.size() - 1) * metrics.horizontalAdvance('\\');
    const int part = std::max((width - separators) / static_cast<int>(values.size()), 3 * metrics.averageCharWidth());
    QStringList shortened;
    for (const QString& value : values)
        shortened += metrics.elidedText(value, Qt::ElideRight, part);
    return shortened.join('\\').toStdString();
}

} // namespace

ReportPainter::ReportPainter(const CReportCtrl& list, QPainter& painter)
    : list(list),
      painter(painter),
      palette(list.palette()),
      base(palette.color(list.isEnabled() ? QPalette::Base : QPalette::Window)),
      hasFocus(list.HasFocus()) {}

void ReportPainter::DrawReport(const QRect& clip) {
    painter.fillRect(clip, base);
    if (list.HasStyle(ReportFixedRow))
        DrawBand();
    const QRect area = list.GetItemsArea();
    painter.setClipRect(area & clip);

    int row = list.verticalScrollBar()->value();
    int top = area.top();
    for (; row < list.GetRowCount() && top <= clip.bottom(); ++row) {
        const int height = list.GetRowHeight(row);
        const QRect rect(-list.horizontalScrollBar()->value(), top, list.columns.GetTotalWidth(), height);
        if (rect.bottom() >= clip.top())
            DrawRow(rect, clip, row);
        top += height;
    }
    DrawGrid(clip, top);
    if (list.focusRow >= 0)
        DrawRowFocus(list.focusRow);
    if (list.GetRowCount() == 0)
        DrawEmptyText();
}

void ReportPainter::DrawBand() {
    const QRect band = list.GetBand();
    const QRect row = list.GetRowRect(fixedItem);
    painter.setClipRect(band);
    DrawRow(row, band, fixedItem);
    const QRect strip(band.left(), row.bottom() + 1, band.width(), band.bottom() - row.bottom());
    painter.fillRect(strip, palette.button());
    painter.fillRect(strip.left(), strip.top(), strip.width(), 1, palette.midlight());
    painter.fillRect(strip.left(), strip.bottom(), strip.width(), 1, palette.mid());
    if (list.focusRow == fixedItem)
        DrawRowFocus(fixedItem);
}

QColor ReportPainter::GetBackground(int row) const {
    const auto& item = list.rows[list.GetItemAtRow(row)];
    if (item.state & ReportSelected && (hasFocus || list.HasStyle(ReportShowSelectionAlways)))
        return hasFocus ? palette.color(QPalette::Highlight)
                        : Mix(base, palette.color(QPalette::Highlight), unfocusedSelection);
    if (item.backgroundColour >= 0 && item.backgroundColour < static_cast<int>(list.colours.size()))
        return platform::ToQColor(list.colours[item.backgroundColour]);
    return row % 2 == 1 && list.HasStyle(ReportShadeOddRows) ? palette.color(QPalette::AlternateBase) : base;
}

QColor ReportPainter::GetTextColour(const ReportCell& cell, bool selected) const {
    const bool hasOwn = cell.textColour >= 0 && cell.textColour < static_cast<int>(list.colours.size());
    const bool isShown = selected && (hasFocus || list.HasStyle(ReportShowSelectionAlways));
    if (isShown && !(hasOwn && list.HasStyle(ReportKeepTextColour)))
        return palette.color(QPalette::HighlightedText);
    return hasOwn ? platform::ToQColor(list.colours[cell.textColour]) : palette.color(QPalette::Text);
}

void ReportPainter::DrawRow(const QRect& rect, const QRect& clip, int row) {
    const int item = list.GetItemAtRow(row);
    const auto& record = list.rows[item];
    const QColor background = GetBackground(row);
    painter.fillRect(rect, background);
    painter.setFont(list.GetFont(record.state));
    for (int position = 0; position < list.columns.GetShownCount(); ++position) {
        const QRect cell = list.GetCellRect(rect, position, record.indent);
        if (cell.left() > clip.right())
            break;
        if (cell.right() >= clip.left())
            DrawCell(cell, row, position, background);
    }
    if (rect.height() > list.rowHeight && record.previewHeight > 0)
        DrawPreview(rect.adjusted(0, list.rowHeight, 0, 0), row);
}

void ReportPainter::DrawPreview(const QRect& rect, int row) {
    const int item = list.GetItemAtRow(row);
    painter.save();
    list.Notify(ReportNotifyDrawPreview, &ReportListener::OnDrawPreview, {painter, rect, *list.GetItemInfo(item, -1)});
    painter.restore();
}

void ReportPainter::DrawCell(const QRect& rect, int row, int position, QColor background) {
    const int item = list.GetItemAtRow(row);
    const int definition = list.columns.GetDefinition(position);
    const auto& record = list.rows[item];
    const ReportCell cell = list.rows.GetCell(item, definition);
    const bool isFocused =
        row == list.focusRow && definition == list.focusColumn && (row == fixedItem || list.HasStyle(ReportCellFocus));
    if (isFocused) {
        background = base;
        painter.fillRect(rect, background);
    }
    painter.setPen(GetTextColour(cell, record.state & ReportSelected && !isFocused));

    if (!(record.state & ReportCustomDraw) || !DrawByOwner(rect, item, definition)) {
        const auto parts = list.GetCellParts(cell, definition, rect);
        DrawCellImage(parts.image, cell.image, record.state, background);
        DrawCellImage(parts.image, cell.overlayImage, record.state, background);
        DrawCellCheck(parts.check, cell.check);
        if (cell.text && !parts.text.isEmpty())
            platform::DrawText(
                painter, ShortenValues(std::string(*cell.text), parts.text.width(), painter.fontMetrics()),
                platform::ToRect(parts.text), {list.columns[definition].alignment | Qt::AlignVCenter, true});
    }
    if (isFocused)
        DrawFocusFrame(rect);
}

bool ReportPainter::DrawByOwner(const QRect& rect, int item, int definition) {
    painter.save();
    const bool isDrawn = list.Notify(ReportNotifyCustomDrawSubItem, &ReportListener::OnCustomDrawSubItem,
                                     {painter, rect, *list.GetItemInfo(item, definition)});
    painter.restore();
    return isDrawn;
}

void ReportPainter::DrawCellImage(const QRect& rect, int image, unsigned state, const QColor& background) {
    if (image < 0 || rect.isEmpty())
        return;
    using Mode = ReportOptions::ImageMode;
    const Mode mode = list.options.imageMode;
    QPixmap picture =
        platform::Picture(list.imageList, image).GetPixmap(rect.size(), painter.device()->devicePixelRatioF());
    if (mode == Mode::ByState) {
        if (state & (ReportBlendQuarter | ReportBlendHalf))
            picture =
                Blend(picture, platform::ToQColor(list.options.blendColour), state & ReportBlendQuarter ? 0.25 : 0.5);
    } else if (mode != Mode::Focused && state & ReportSelected) {
        picture = Blend(picture, background, 0.5);
    } else if (mode != Mode::Selected && state & ReportFocused) {
        picture = Blend(picture, base, 0.25);
    }
    painter.drawPixmap(rect.topLeft(), picture);
}

void ReportPainter::DrawCellCheck(const QRect& rect, int check) {
    if (check < 0 || rect.isEmpty())
        return;
    if (list.checkImageList != 0) {
        platform::Picture(list.checkImageList, check).Paint(painter, rect);
        return;
    }
    const unsigned parts = check <= SelectedRadioCrossed ? check : EmptyBox; // the values are sums of their parts
    const QColor mark = painter.pen().color();
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    const QRectF frame = QRectF(rect).adjusted(1.5, 1.5, -1.5, -1.5);
    DrawCheckFrame(frame, parts & EmptyRadio, mark);
    if (parts & EmptyBoxCrossed) {
        painter.setPen(QPen(Qt::red, 2));
        painter.drawLine(frame.topLeft(), frame.bottomRight());
        painter.drawLine(frame.bottomLeft(), frame.topRight());
    }
    if (parts & TickedBox) // above the cross, which must not hide it
        DrawCheckMark(frame.adjusted(3, 3, -3, -3), parts & EmptyRadio, mark);
    painter.restore();
}

void ReportPainter::DrawCheckFrame(const QRectF& frame, bool isRadio, const QColor& mark) {
    using Look = ReportOptions::CheckLook;
    const Look look = list.options.checkLook;
    painter.setPen(look == Look::Monochrome ? mark : palette.color(QPalette::Mid));
    painter.setBrush(look == Look::ThreeDimensional ? palette.button() : QBrush(Qt::NoBrush));
    if (isRadio)
        painter.drawEllipse(frame);
    else
        painter.drawRoundedRect(frame, 2, 2);
}

void ReportPainter::DrawCheckMark(const QRectF& inner, bool isRadio, const QColor& mark) {
    if (isRadio) {
        painter.setPen(Qt::NoPen);
        painter.setBrush(mark);
        painter.drawEllipse(inner);
        return;
    }
    const QPointF tick[] = {{inner.left(), inner.center().y()},
                            {inner.left() + inner.width() * 0.4, inner.bottom()},
                            {inner.right(), inner.top()}};
    painter.setPen(QPen(mark, 2));
    painter.drawPolyline(tick, 3);
}

void ReportPainter::DrawGrid(const QRect& clip, int rowsBottom) {
    if (!HasGrid())
        return;
    const QRect area = list.GetItemsArea();
    const int bottom = std::min(list.HasStyle(ReportGridToBottom) ? area.bottom() + 1 : rowsBottom, clip.bottom() + 1);
    const int left = -list.horizontalScrollBar()->value();
    painter.setPen(QPen(palette.color(QPalette::Button), 1, list.options.gridPen));
    if (list.HasStyle(ReportHorizontalGrid)) {
        int row = list.verticalScrollBar()->value();
        int y = area.top();
        while (y < bottom) {
            y += row < list.GetRowCount() ? list.GetRowHeight(row++) : list.rowHeight;
            painter.drawLine(left, y - 1, left + list.columns.GetTotalWidth() - 1, y - 1);
        }
    }
    painter.drawLine(left, area.top(), left, bottom - 1);
    for (int position = 1; position <= list.columns.GetShownCount(); ++position) {
        const int x = left + list.columns.GetLeft(position) - 1;
        if (list.HasStyle(ReportVerticalGrid) || position == list.columns.GetShownCount())
            painter.drawLine(x, area.top(), x, bottom - 1);
    }
}

void ReportPainter::DrawRowFocus(int row) {
    const QRect rect = list.GetRowRect(row);
    if (!rect.isEmpty() && (list.focusColumn < 0 || !list.HasStyle(ReportCellFocus)))
        DrawFocusFrame(rect);
}

void ReportPainter::DrawFocusFrame(QRect rect) {
    if (!hasFocus || list.IsEditing())
        return;
    if (HasGrid())
        rect.adjust(1, 0, -1, -1);
    QStyleOptionFocusRect option;
    option.initFrom(&list);
    option.rect = rect;
    option.state |= QStyle::State_KeyboardFocusChange; // always to be seen: the keys work from here
    list.style()->drawPrimitive(QStyle::PE_FrameFocusRect, &option, &painter);
}

void ReportPainter::DrawEmptyText() {
    const QRect area = list.GetItemsArea();
    const int width = std::min(list.columns.GetTotalWidth(), area.width());
    painter.setFont(list.font());
    painter.setPen(palette.color(QPalette::PlaceholderText));
    platform::DrawText(painter, list.options.emptyText,
                       platform::ToRect({area.left(), area.top() + 2, width, list.rowHeight}), {Qt::AlignCenter, true});
}
