#include "ReportListControl/DMMultiLetterAdvanceReportCtrl.h"

#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Commands/KeyCodes.h"

#include <QKeyEvent>

#include <chrono>
#include <utility>

namespace {

constexpr std::chrono::milliseconds typingPause{750}; // after which the text is complete

} // namespace

DMMultiLetterAdvanceReportCtrl::DMMultiLetterAdvanceReportCtrl(QWidget* parent, DWORD reportStyle)
    : DMAutoColumnResizeReportCtrl(parent, reportStyle) {
    timer.setSingleShot(true);
    timer.setInterval(typingPause);
    connect(&timer, &QTimer::timeout, this, platform::Guarded([this] { Search(); }));
}

// Names may have blanks and commas, but do not begin with them.
bool DMMultiLetterAdvanceReportCtrl::IsTyped(const QKeyEvent& event) const {
    const bool isCommand = event.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
    const QChar character = event.text().isEmpty() ? QChar() : event.text().front();
    return !isCommand && (character.isLetterOrNumber() || (!typedText.isEmpty() && character.isPrint()));
}

void DMMultiLetterAdvanceReportCtrl::OnKeyDown(QKeyEvent& event) {
    if (!IsTyped(event)) {
        if (platform::IsListKey(event)) // it goes on from the row that was typed
            Search();
        DMAutoColumnResizeReportCtrl::OnKeyDown(event);
        return;
    }
    typedText += event.text();
    timer.start();
    event.accept();
}

// What was typed before is not wanted any more.
void DMMultiLetterAdvanceReportCtrl::mousePressEvent(QMouseEvent* event) {
    typedText.clear();
    DMAutoColumnResizeReportCtrl::mousePressEvent(event);
}

void DMMultiLetterAdvanceReportCtrl::focusOutEvent(QFocusEvent* event) {
    const bool isForMenu = event->reason() == Qt::MenuBarFocusReason || event->reason() == Qt::PopupFocusReason;
    if (isForMenu) // whose commands are about the row that was typed
        Search();
    typedText.clear();
    DMAutoColumnResizeReportCtrl::focusOutEvent(event);
}

int DMMultiLetterAdvanceReportCtrl::FindRow(const QString& beginning, int firstRow) const {
    const int definition = GetColumnAtPosition(0);
    for (int row = firstRow; definition >= 0 && row < GetRowCount(); ++row) {
        const auto text = GetDisplayText(GetItemAtRow(row), definition);
        if (QString::fromUtf8(text.data(), static_cast<qsizetype>(text.size()))
                .startsWith(beginning, Qt::CaseInsensitive))
            return row;
    }
    return noItem;
}

void DMMultiLetterAdvanceReportCtrl::Search() {
    timer.stop();
    const QString typed = std::exchange(typedText, {});
    if (typed.isEmpty())
        return;
    int row = noItem;
    if (typed.compare(lastLetter, Qt::CaseInsensitive) == 0)
        row = FindRow(typed, std::max(GetRowOfItem(GetFirstSelected()), fixedItem) + 1);
    for (QString beginning = typed; row == noItem && !beginning.isEmpty(); beginning.chop(1))
        row = FindRow(beginning, 0);
    lastLetter.clear();
    if (row == noItem)
        return;
    lastLetter = typed.front();
    SelectRows(row, row, {});
    EnsureItemVisible(GetItemAtRow(row), true);
    NotifySelectionDone();
}
