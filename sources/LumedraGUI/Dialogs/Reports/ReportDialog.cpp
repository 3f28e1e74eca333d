#include "LumedraGUI/Dialogs/Reports/ReportDialog.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraDataModel/Operations/FormerPatients.h"
#include "LumedraDataModel/Operations/OtherCalibrations.h"
#include "LumedraDataModel/Operations/WithOpenArchive.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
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
#include "StudyDataModel/WorkList/DMWorkList.h"

#include <QLineEdit>
#include <QPlainTextEdit>

using namespace std::chrono_literals;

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
    return IsStudyWhole(study, *report, document) && HasPresentLengths() && StoreDocument(*report, document);
}

// Those in the dialog stay as they were when it was opened.
bool ReportDialog::HasPresentLengths() {
    auto* const measured = report->GetCalibration() ? FindReportedImage() : nullptr;
    if (areLengthsOutdated)
        platform::ShowMessageBox("The lengths in this report may not be the latest. Copy what you have written, cancel "
                                 "the report, and choose it again.");
    else if (measured)
        areLengthsOutdated = !HaveLatestMeasurements({measured}, document, "The report was not stored.");
    return !areLengthsOutdated;
}

DMImage* ReportDialog::FindReportedImage() const {
    auto* const reported = study.Get();
    const auto images = reported ? reported->GetDescendants(level::Image) : std::vector<DMDicomTreeElement*>();
    const std::string uid = report->GetImageKeys().FindAttribute(tag::SOPInstanceUID)->GetValue();
    const auto found = std::ranges::find_if(
        images, [&](const auto* image) { return image->GetAttributeValue(tag::SOPInstanceUID) == uid; });
    return found == images.end() ? nullptr : dynamic_cast<DMImage*>(*found);
}

bool IsStudyWhole(const platform::WeakPointer<DMDicomTreeElement>& study, const ImageDocument& imageDocument,
                  DMLumedraDoc& document) {
    constexpr const char* question = "Store this all the same?";
    const auto* const described = study.Get();
    if (!described)
        return true;
    const auto others = GetOpenStudiesBeside(*described, document.GetWorkList());
    const std::vector<platform::WeakPointer<DMDicomTreeElement>> compared(others.begin(), others.end());
    const auto areListed = [&] { // while the user waits, they may go
        return study.Get() && std::ranges::all_of(compared, [](const auto& other) { return other.Get(); });
    };
    ImageChanges changes;
    WithOpenArchive(document, [&](const DMPACSProfile& profile) {
        if (areListed())
            changes = DMLumedraWorkflow::FindImageChanges(*described, profile, 20s, others);
    });
    if (areListed() && !ConfirmsStudiesBeside(*described, changes, others, question))
        return false;
    if (changes.removed.contains(imageDocument.GetImageKeys().FindAttribute(tag::SOPInstanceUID)->GetValue()))
        return true; // StoreDocument refuses it, and tells why
    std::string text;
    if (!changes.added.empty() && !document.GetWorkList().IsFromOrder())
        text = "Images that have come since you opened this study: " + std::to_string(changes.added.size()) + "\n\n";
    if (!changes.removed.empty())
        text += "Images that have gone from this study since you opened it: " + std::to_string(changes.removed.size()) +
                "\nQuality control may have moved them to another patient, or deleted them.\n\n";
    for (const std::string& correction : changes.corrections)
        text += "Corrected since you opened this study: " + correction + "\n\n";
    const bool hasSeveralPatients = changes.furtherPatient && !changes.patient;
    return text.empty() ||
           platform::ShowMessageBox(
               {.text =
                    text + (hasSeveralPatients ? "Store this for " + changes.furtherPatient->former + " all the same?"
                                               : question),
                .buttons = platform::MessageBoxButtons::YesNo,
                .icon = platform::MessageBoxIcon::Question,
                .defaultIsNo = true}) == platform::IDYES;
}

bool ReportDialog::BelongsToItsPatient() const {
    const auto* const reported = study.Get();
    return !reported || BelongToTheirPatients({reported}, *document.GetPACSProfileManager().GetSelectedProfile());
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
