#include "WorklistViewer/Lists/DMListViewEx.h"

#include "LumedraDataModel/DMLumedraDoc.h"
#include "Platform/Commands/CommandActions.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Drawing/Picture.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Windows/FrameWindow.h"
#include "ReportListControl/CReportHeaderCtrl.h"
#include "ReportListControl/DMMultiLetterAdvanceReportCtrl.h"
#include "WorklistViewer/Lists/DMFieldChooserDlg.h"

#include <QBoxLayout>
#include <QContextMenuEvent>
#include <QLabel>
#include <QMenu>

namespace {

constexpr DWORD reportStyle = ReportDragOutColumns | ReportVerticalGrid | ReportKeepTextColour | ReportShadeOddRows |
                              ReportShowSelectionAlways | ReportCellTips;

} // namespace

DMListViewEx::DMListViewEx(const platform::CreateContext& context, QWidget* parent)
    : CReportView(context, parent, std::make_unique<DMMultiLetterAdvanceReportCtrl>(nullptr, reportStyle)),
      caption(new QWidget(this)),
      icon(new QLabel(caption)),
      titleText(new QLabel(caption)),
      notice(new QLabel(caption)) {
    constexpr int margin = 3, mostLines = 10;
    auto* const row = new QHBoxLayout(caption);
    row->setContentsMargins(2 * margin, margin, 2 * margin, margin);
    row->addWidget(icon);
    row->addWidget(titleText);
    row->addWidget(notice, 1);
    notice->setWordWrap(true);
    notice->setAlignment(Qt::AlignTop);
    notice->setMinimumWidth(1);                                                // lists may be narrow
    notice->setMaximumHeight(mostLines * notice->fontMetrics().lineSpacing()); // its tool tip has the rest
    caption->setAutoFillBackground(true);
    ShowCaptionActive(false);
    static_cast<QBoxLayout*>(layout())->insertWidget(0, caption);
    GetReportCtrl().viewport()->installEventFilter(this);
}

DMLumedraDoc& DMListViewEx::GetLumedraDocument() const {
    return dynamic_cast<DMLumedraDoc&>(*GetDocument());
}

const platform::CommandMap& DMListViewEx::GetCommandMap() const {
    using View = DMListViewEx;
    static const platform::CommandMap map(
        CReportView::GetCommandMap(),
        {
            {command::ShowFieldChooser, &View::OnShowFieldChooser, &View::OnUpdateShowFieldChooser},
        });
    return map;
}

// "10101" is the second row and second column of the first layout. A digit more names a place in a nested grid.
void DMListViewEx::SetAreaCode(int layoutMode, int row, int column, int nestedIndex) {
    areaCode = row + 100 * column + 10000 * layoutMode;
    if (nestedIndex > 0)
        areaCode = areaCode * (nestedIndex < 10 ? 10 : 100) + nestedIndex;
}

void DMListViewEx::SetPaneFrame(const std::string& title, unsigned iconNumber) {
    constexpr QSize iconSize(16, 16);
    titleText->setText(QString::fromStdString(title));
    icon->setPixmap(platform::Picture(iconNumber).GetPixmap(iconSize, devicePixelRatioF()));
}

void DMListViewEx::SetNotice(const std::string& text) {
    notice->setText(QString::fromStdString(text));
    notice->setToolTip(notice->text());
}

std::string DMListViewEx::GetTitle() const {
    return titleText->text().toStdString();
}

void DMListViewEx::OnActivateView(bool activate, View* activated, View* deactivated) {
    ShowCaptionActive(activate);
    CReportView::OnActivateView(activate, activated, deactivated);
}

void DMListViewEx::ShowCaptionActive(bool isActive) {
    caption->setBackgroundRole(isActive ? QPalette::Midlight : QPalette::Window);
}

// The columns together are as wide as the list.
bool DMListViewEx::eventFilter(QObject* object, QEvent* event) {
    if (event->type() == QEvent::Resize && object == GetReportCtrl().viewport())
        static_cast<DMMultiLetterAdvanceReportCtrl&>(GetReportCtrl())
            .SetTargetWidth(GetReportCtrl().viewport()->width());
    return CReportView::eventFilter(object, event);
}

void DMListViewEx::contextMenuEvent(QContextMenuEvent* event) {
    constexpr unsigned listMenu = 5103;
    constexpr QPoint besideCorner(5, 5); // for the menu key
    platform::FrameWindow* const frame = GetParentFrame();
    if (!frame)
        return;
    frame->SetActiveView(this);
    auto* const menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    frame->GetActions().FillMenu(*menu, platform::LoadMenu(listMenu).front().items);
    frame->GetActions().Update();
    const bool isByKey = event->reason() == QContextMenuEvent::Keyboard;
    menu->popup(isByKey ? GetReportCtrl().viewport()->mapToGlobal(besideCorner) : event->globalPos());
}

// Below the headings, to which the user drags the columns.
void DMListViewEx::ShowFieldChooser(bool show) {
    constexpr unsigned fieldChooserText = 7016;
    if (!show) {
        if (fieldChooser)
            fieldChooser->hide();
        return;
    }
    if (!fieldChooser)
        fieldChooser = new DMFieldChooserDlg(GetReportCtrl(), this);
    fieldChooser->SetCaption(GetTitle() + platform::LoadString(fieldChooserText));
    fieldChooser->move(GetReportCtrl().viewport()->mapToGlobal(QPoint()));
    fieldChooser->show();
    fieldChooser->activateWindow(); // else the desktop leaves the keyboard to the list
}

void DMListViewEx::OnShowFieldChooser() {
    ShowFieldChooser(!fieldChooser || fieldChooser->isHidden());
}

void DMListViewEx::OnUpdateShowFieldChooser(platform::CommandState& state) {
    state.checked = fieldChooser && !fieldChooser->isHidden();
}
