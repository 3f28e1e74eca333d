#include "LumedraGUI/Dialogs/HangingProtocols/DMHangingProtocolEditDialog.h"

#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Monitors/DMMonitorManager.h"
#include "LumedraGUI/Dialogs/HangingProtocols/DMHPDisplayCriteriaEditDialog.h"
#include "LumedraGUI/Dialogs/HangingProtocols/DMHPMatchingCriteriaEditDialog.h"
#include "LumedraGUI/Dialogs/HangingProtocols/DMHPViewPortCfgDlg.h"
#include "LumedraGUI/Dialogs/HangingProtocols/DMSetMatrixDialog.h"
#include "LumedraGUI/Dialogs/HangingProtocols/ViewPortMatrix.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Dialogs/ControlText.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>

namespace {

constexpr int nameEdit = 5657, matchingButton = 5536, monitorList = 5838;
constexpr int monitorGroup = 5939, toolBarsBox = 5553, viewPortMatrix = 5940;
constexpr int matrixButton = 5543, criteriaButton = 5531, viewPortButton = 5525;
constexpr int reportsBox = 5571, reportMonitorList = 5620;

// Viewports that are in both matrices stay as they are.
void ChangeMatrix(DMHangingProtocolMonitor& monitor, const DMTileMatrix& matrix) {
    const DMHangingProtocolMonitor old = monitor;
    monitor.SetMatrix(matrix.GetRows(), matrix.GetColumns());
    for (int row = 0; row < std::min(old.mRows, monitor.mRows); ++row)
        for (int column = 0; column < std::min(old.mColumns, monitor.mColumns); ++column)
            monitor.SetViewPort(row, column, old.GetViewPort(row, column));
}

// Also when it is not there at the moment.
int GetMonitorNumber(const DMVirtualMonitor& monitor) {
    return monitor.absentMonitorNumber.value_or(monitor.physicalMonitorNumber);
}

QLabel* NewText() {
    auto* const text = new QLabel;
    text->setWordWrap(true);
    text->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    return text;
}

} // namespace

DMHangingProtocolEditDialog::DMHangingProtocolEditDialog(DMLumedraDoc& document, const DMHangingProtocol& edited,
                                                         std::vector<std::string> otherNames, QWidget* parent)
    : Dialog("Edit Hanging Protocol", parent),
      document(document),
      protocol(edited),
      otherNames(std::move(otherNames)),
      name(edited.GetName()),
      showsReports(edited.mbShowReportViewer) {
    SetContent(Column({NewStudyGroup(), Row({NewMonitorList(), NewMonitorGroup()}), NewReportRow()}));
    monitors->setCurrentRow(0);
}

QLayout* DMHangingProtocolEditDialog::NewStudyGroup() {
    matching = NewText();
    QLayout* const grid = Grid({
        {"Hanging Protocol &Name:", New<QLineEdit>(nameEdit)},
        {"Matching Criteria:", Row({matching, New<QPushButton>(matchingButton, "Define &Matching Criteria...")})},
    });
    Bind(nameEdit, name);
    OnClick(matchingButton, [this] { DefineMatchingCriteria(); });
    ShowMatchingCriteria();
    return grid;
}

QWidget* DMHangingProtocolEditDialog::NewMonitorList() {
    QWidget* const group = Group("Monitors:", monitors = New<QListWidget>(monitorList));
    const auto& virtualMonitors = document.GetMonitorManager().GetVirtualMonitors();
    while (protocol.GetNumberOfMonitors() < virtualMonitors.size())
        protocol.AddMonitor(DMHangingProtocolMonitor(false, 1, 1, true));
    for (DMHangingProtocolMonitor& monitor : protocol.GetMonitors())
        if (monitor.GetNumberOfViewPorts() == 0) // settings can hold such
            monitor.SetMatrix(1, 1);
    for (std::size_t index = 0; index < virtualMonitors.size(); ++index) {
        auto* const entry = new QListWidgetItem(QString::fromStdString(virtualMonitors[index].name), monitors);
        entry->setCheckState(protocol.GetMonitor(index).mbEnabled ? Qt::Checked : Qt::Unchecked);
    }
    constexpr int widthInLetters = 26;
    monitors->setFixedWidth(widthInLetters * fontMetrics().averageCharWidth());
    monitors->setWordWrap(true);
    monitors->setToolTip("The protocol shows images on the monitors with a check mark.");
    connect(monitors, &QListWidget::currentRowChanged, this, platform::Guarded([this] { ShowSelectedMonitor(); }));
    connect(monitors, &QListWidget::itemChanged, this,
            platform::Guarded([this](const QListWidgetItem* entry) { OnMonitorChecked(monitors->row(entry)); }));
    return group;
}

QWidget* DMHangingProtocolEditDialog::NewMonitorGroup() {
    matrix = New<ViewPortMatrix>(viewPortMatrix);
    matrix->onSelected = [this] { ShowDisplayCriteria(); };
    matrix->onOpen = [this] { ConfigureViewPort(); };
    displayed = NewText();
    displayed->setMinimumHeight(2 * fontMetrics().lineSpacing());
    QLayout* const buttons = Row({New<QPushButton>(matrixButton, "Define Ma&trix..."),
                                  New<QPushButton>(criteriaButton, "Define &Display Criteria..."),
                                  New<QPushButton>(viewPortButton, "&Configure View Port...")});
    OnClick(matrixButton, [this] { DefineMatrix(); });
    OnClick(criteriaButton, [this] { DefineDisplayCriteria(); });
    OnClick(viewPortButton, [this] { ConfigureViewPort(); });
    QWidget* const group =
        Group(monitorGroup, "", Column({matrix, displayed, buttons, New<QCheckBox>(toolBarsBox, "Display Tool&bars")}));
    OnClick(toolBarsBox,
            [this] { GetSelectedMonitor().mbDisplayToolbars = Control<QCheckBox>(toolBarsBox)->isChecked(); });
    return group;
}

QLayout* DMHangingProtocolEditDialog::NewReportRow() {
    QLayout* const row = Row({New<QCheckBox>(reportsBox, "Show Structured &Report Viewer in monitor :"),
                              New<QComboBox>(reportMonitorList), platform::Stretch()});
    Bind(reportsBox, showsReports);
    std::vector<std::pair<std::string, int>> entries;
    for (const DMVirtualMonitor& monitor : document.GetMonitorManager().GetVirtualMonitors())
        entries.emplace_back(monitor.name, static_cast<int>(entries.size()));
    FillCombo(reportMonitorList, entries, protocol.mReportViewerMonitorNumber);
    return row;
}

void DMHangingProtocolEditDialog::OnOK() {
    if (!ReadControls())
        return;
    if (name.empty())
        return (void)Refuse(nameEdit, "Please enter a name.");
    if (std::ranges::find(otherNames, name) != otherNames.end())
        return (void)Refuse(nameEdit, platform::LoadString(text::NameInUse));
    if (protocol.GetNumberOfEnabledMonitors() == 0)
        return (void)Refuse(monitorList, "Please give a check mark to a monitor that shows the images.");
    if (protocol.HasViewPortWithoutDisplayCriteria() &&
        platform::ShowMessageBox({.text = platform::LoadString(text::ViewPortsWithoutCriteria),
                                  .buttons = platform::MessageBoxButtons::YesNo}) == platform::IDYES)
        return;
    protocol.SetName(name);
    protocol.mbShowReportViewer = showsReports;
    protocol.mReportViewerMonitorNumber = GetChosen(reportMonitorList).value_or(-1);
    EndDialog(platform::IDOK);
}

// Monitors

DMHangingProtocolMonitor& DMHangingProtocolEditDialog::GetSelectedMonitor() {
    return protocol.GetMonitor(static_cast<std::size_t>(monitors->currentRow()));
}

DMHangingProtocolMonitorViewPort& DMHangingProtocolEditDialog::GetSelectedViewPort() {
    return GetSelectedMonitor().GetViewPortAt(matrix->GetSelected());
}

void DMHangingProtocolEditDialog::ShowSelectedMonitor() {
    const DMHangingProtocolMonitor& monitor = GetSelectedMonitor();
    platform::SetControlText(*Control(monitorGroup), platform::GetControlText(*monitors));
    Control<QCheckBox>(toolBarsBox)->setChecked(monitor.mbDisplayToolbars);
    matrix->Show(monitor);
    ShowDisplayCriteria();
    Enable({toolBarsBox, viewPortMatrix, matrixButton, criteriaButton, viewPortButton}, monitor.mbEnabled);
}

void DMHangingProtocolEditDialog::OnMonitorChecked(int row) {
    DMHangingProtocolMonitor& monitor = protocol.GetMonitor(static_cast<std::size_t>(row));
    const bool enable = monitors->item(row)->checkState() == Qt::Checked;
    if (enable == monitor.mbEnabled)
        return;
    if (enable && !MakeRoomForMonitor(row)) {
        monitors->item(row)->setCheckState(Qt::Unchecked);
        return;
    }
    monitor.mbEnabled = enable;
    monitors->setCurrentRow(row);
    ShowSelectedMonitor();
}

// Only one can show its images on the same monitor of this workstation.
bool DMHangingProtocolEditDialog::MakeRoomForMonitor(int row) {
    const auto& virtualMonitors = document.GetMonitorManager().GetVirtualMonitors();
    const DMVirtualMonitor& wanted = virtualMonitors.at(static_cast<std::size_t>(row));
    if (wanted.physicalMonitorNumber < 0) {
        platform::ShowMessageBox(platform::FormatString(text::VirtualMonitorNotMapped, {wanted.name}));
        return false;
    }
    for (std::size_t index = 0; index < virtualMonitors.size(); ++index) {
        const DMVirtualMonitor& other = virtualMonitors[index];
        if (static_cast<int>(index) == row || !protocol.GetMonitor(index).mbEnabled ||
            GetMonitorNumber(other) != GetMonitorNumber(wanted))
            continue;
        const auto place = static_cast<std::size_t>(wanted.physicalMonitorNumber);
        const std::string question = platform::FormatString(
            text::MonitorSharedQuestion, {other.name, document.GetMonitorManager().GetMonitor(place).name, other.name});
        if (platform::ShowMessageBox({.text = question, .buttons = platform::MessageBoxButtons::YesNo}) !=
            platform::IDYES)
            return false;
        protocol.GetMonitor(index).mbEnabled = false;
        monitors->item(static_cast<int>(index))->setCheckState(Qt::Unchecked);
    }
    return true;
}

// What other dialogs edit

void DMHangingProtocolEditDialog::ShowMatchingCriteria() {
    const std::string criteria = DescribeCriteria(protocol.mMatchingCriteria.GetCriteria());
    platform::SetControlText(*matching, criteria.empty() ? "none, the protocol is for all studies" : criteria);
}

void DMHangingProtocolEditDialog::ShowDisplayCriteria() {
    const std::string criteria = DescribeCriteria(GetSelectedViewPort().mDisplayCriteria.GetCriteria());
    platform::SetControlText(*displayed, criteria.empty() ? "No images: there are no display criteria" : criteria);
}

void DMHangingProtocolEditDialog::DefineMatchingCriteria() {
    DMHPMatchingCriteriaEditDialog dialog(protocol.mMatchingCriteria, this);
    if (dialog.DoModal() != platform::IDOK)
        return;
    protocol.mMatchingCriteria = dialog.GetCriteria();
    ShowMatchingCriteria();
}

void DMHangingProtocolEditDialog::DefineMatrix() {
    DMHangingProtocolMonitor& monitor = GetSelectedMonitor();
    DMSetMatrixDialog dialog({monitor.mRows, monitor.mColumns}, this);
    if (dialog.DoModal() != platform::IDOK)
        return;
    ChangeMatrix(monitor, dialog.GetMatrix());
    ShowSelectedMonitor();
}

void DMHangingProtocolEditDialog::DefineDisplayCriteria() {
    DMHangingProtocolMonitorViewPort& viewPort = GetSelectedViewPort();
    DMHPDisplayCriteriaEditDialog dialog(viewPort.mDisplayCriteria, this);
    if (dialog.DoModal() != platform::IDOK)
        return;
    viewPort.mDisplayCriteria = dialog.GetCriteria();
    ShowSelectedMonitor();
}

void DMHangingProtocolEditDialog::ConfigureViewPort() {
    DMHPViewPortCfgDlg dialog(document, GetSelectedViewPort(), this);
    if (dialog.DoModal() == platform::IDOK)
        GetSelectedViewPort() = dialog.GetViewPort();
}
