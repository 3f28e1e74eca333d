#include "LumedraGUI/Dialogs/Reports/ReportDialog.h"

#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "LumedraInfrastructure/SettingTypes/DMRegistryRect.h"
#include "Platform/Dialogs/ControlText.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Drawing/Drawing.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Windows/Monitors.h"
#include "Reporting/AddToStudy.h"
#include "Reporting/DMSRDataset.h"
#include "Reporting/StoreDocument.h"
#include "StudyDataModel/Images/DMImage.h"

#include <QLineEdit>
#include <QPlainTextEdit>

ReportDialog::ReportDialog(Kind kind, DMLumedraDoc& document, const DMImage& image, std::unique_ptr<DMSRDataset> report,
                           QWidget* parent)
    : Dialog(kind.caption, parent),
      kind(std::move(kind)),
      document(document),
      study(image.GetAncestor(level::Study)),
      report(std::move(report)) {}

ReportDialog::~ReportDialog() = default;

QWidget* ReportDialog::NewSubject() {
    return Explanation(DescribeStudy(*study.Get(), document.GetDisplaySets()));
}

QWidget* ReportDialog::NewValue(int id, const std::string& text) {
    auto* const edit = New<QLineEdit>(id);
    edit->setText(QString::fromStdString(text));
    const int frame = edit->sizeHint().height(); // with room to spare: a value without its beginning is a wrong one
    edit->setMinimumWidth(edit->fontMetrics().horizontalAdvance(edit->text()) + frame);
    edit->setReadOnly(true);
    edit->setFocusPolicy(Qt::ClickFocus);
    edit->setAlignment(Qt::AlignCenter);
    return edit;
}

QWidget* ReportDialog::NewComments(int id, const DMCalibrationInfo& calibration) {
    constexpr unsigned lengthsAtDetector = 6115;
    auto* const edit = New<QPlainTextEdit>(id);
    if (calibration.atDetector)
        edit->setPlainText(QString::fromStdString(platform::LoadString(lengthsAtDetector)));
    edit->setTabChangesFocus(true);
    return edit;
}

std::string ReportDialog::GetComments(int id) const {
    const std::string comments = platform::GetControlText(*Control(id));
    return comments.empty() ? "" : comments + "\n";
}

bool ReportDialog::OnInitDialog() {
    DMRectSetting place(kind.placeName);
    if (DMRegistryRect(kind.settingsKey, place, true).Read() &&
        platform::MonitorFromRect(place.GetValue(), platform::MonitorDefault::None))
        setGeometry(platform::ToQRect(place.GetValue()));
    offered = GetContent();
    return Dialog::OnInitDialog();
}

void ReportDialog::SavePlace() const {
    DMRectSetting place(kind.placeName, platform::ToRect(geometry()));
    std::ignore = DMRegistryRect(kind.settingsKey, place, true).Write(); // a failure is logged
}

void ReportDialog::OnOK() {
    if (!ReadControls() || !IsComplete())
        return;
    SavePlace();
    try {
        if (!Store())
            return;
    } catch (const DMException& exception) {
        LogException(LogLevel::Error, exception);
        platform::ShowMessageBox(platform::LoadString(kind.refusal) + "\n" + exception.GetDescription());
        return;
    }
    EndDialog(platform::IDOK);
    if (DMDicomTreeElement* const reported = study.Get())
        AddToStudy(*reported, std::move(report), document);
}

// The archive may have the report though storing failed: what is stored once more without a change is the same
// document.
bool ReportDialog::Store() {
    if (const auto entered = GetContent(); std::exchange(content, entered) != entered) {
        report->SetDocumentContent(entered);
        report->Create(platform::LoadString(kind.seriesDescription));
    }
    sent.emplace(*report);
    return StoreDocument(*report, document);
}

bool ReportDialog::HasNewContent() {
    const bool canEnter = report && ReadControls();
    return canEnter && GetContent() != offered;
}

void ReportDialog::OnCancel() {
    if (HasNewContent() && !ConfirmsDiscardingText())
        return;
    SavePlace();
    Dialog::OnCancel();
}

void ReportDialog::OnInterrupted() {
    if (!HasNewContent())
        return;
    report->SetDocumentContent(GetContent());
    KeepUnstoredText(*report);
}

bool ConfirmsDiscardingText() {
    return platform::ShowMessageBox({.text = "Do you want to discard what you have entered?",
                                     .buttons = platform::MessageBoxButtons::YesNo,
                                     .icon = platform::MessageBoxIcon::Question,
                                     .defaultIsNo = true}) == platform::IDYES;
}
