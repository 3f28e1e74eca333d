#include "ReportListControl/DMMultiLetterAdvanceReportCtrl.h"

#include "Platform/HandlerGuard.h"

#include <QKeyEvent>

#include <chrono>

namespace {

constexpr std::chrono::milliseconds typingPause{750}; // after which the text is complete

bool IsTyped(const QKeyEvent& event) {
    const bool isCommand = event.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
    return !isCommand && !event.text().isEmpty() && event.text().front().isLetterOrNumber();
}

} // namespace

DMMultiLetterAdvanceReportCtrl::DMMultiLetterAdvanceReportCtrl(QWidget* parent, DWORD reportStyle)
    : DMAutoColumnResizeReportCtrl(parent, reportStyle) {
    timer.setSingleShot(true);
    timer.setInterval(typingPause);
    connect(&timer, &QTimer::timeout, this, platform::Guarded([this] {
        Search();
        typedText.clear();
    }));
}

void DMMultiLetterAdvanceReportCtrl::OnKeyDown(QKeyEvent& event) {
    if (!IsTyped(event)) {
        DMAutoColumnResizeReportCtrl::OnKeyDown(event);
        return;
    }
    typedText += event.text();
    timer.start();
    event.accept();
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
    int row = noItem;
    if (typedText.compare(lastLetter, Qt::CaseInsensitive) == 0)
        row = FindRow(typedText, std::max(GetRowOfItem(GetFirstSelected()), fixedItem) + 1);
    for (QString beginning = typedText; row == noItem && !beginning.isEmpty(); beginning.chop(1))
        row = FindRow(beginning, 0);
    lastLetter.clear();
    if (row == noItem)
        return;
    lastLetter = typedText.front();
    SelectRows(row, row, {});
    EnsureItemVisible(GetItemAtRow(row), true);
    NotifySelectionDone();
}
