#include "Integration/Dictation/CSpeechDlg.h"

#include "DicomDataModel/DataSets/DicomFormat.h"
#include "Integration/Dictation/DictationTextIds.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Texts/StringTable.h"

#include <QHeaderView>
#include <QLabel>
#include <QScrollBar>
#include <QTreeWidget>

namespace {

std::string FormatDateAndTime(const DMSpeechStudy& study) {
    return FormatDicomDate(study.studyDate) + " " + FormatTime(study.studyTime);
}

std::string FormatPatientName(const DMSpeechStudy& study) {
    return FormatPersonName(study.person.name);
}

} // namespace

CSpeechDlg::CSpeechDlg(const DMSpeechPatient& patient, QWidget* parent)
    : CSpeechDlg(patient, {{text::Diagnosed, [](const auto& study) { return study.diagnosedStatus; }}}, parent) {}

CSpeechDlg::CSpeechDlg(const DMSpeechPatient& patient, const std::vector<StudyColumn>& furtherColumns, QWidget* parent)
    : Dialog("Select Study to Dictate", parent), studies(patient.GetStudies()), list(New<QTreeWidget>(10502)) {
    auto* const name =
        New<QLabel>(10501, platform::FormatString(text::DictatedPatientName, {FormatPersonName(patient.person.name)}));
    auto* const id = New<QLabel>(10500, platform::FormatString(text::DictatedPatientId, {patient.person.id}));
    const auto isOther = [&](const DMSpeechStudy& study) {
        return study.accessionNumber != studies.front().accessionNumber;
    };
    const std::string reason =
        std::ranges::any_of(studies, isOther) ? "Selected patient has studies with different accession numbers.\n" : "";
    SetContent(Column(
        {name, id, New<QLabel>(10503, reason + "Please select one study and press OK."), Group("Studies", list)}));

    std::vector<StudyColumn> columns = {
        {text::Modality, [](const auto& study) { return study.modality; }},
        {text::BodyPart, [](const auto& study) { return study.bodyPart; }},
        {text::AccessionNumber, [](const auto& study) { return study.accessionNumber; }},
        {text::DateAndTime, FormatDateAndTime},
    };
    columns.insert(columns.end(), furtherColumns.begin(), furtherColumns.end());
    if (std::ranges::any_of(studies,
                            [&](const auto& study) { return study.person.name != studies.front().person.name; }))
        columns.push_back({text::PatientName, FormatPatientName});
    AddStudies(columns);
    connect(list, &QTreeWidget::itemDoubleClicked, this, platform::Guarded([this] { OnOK(); }));
}

void CSpeechDlg::AddStudies(const std::vector<StudyColumn>& columns) {
    QStringList captions;
    for (const auto& column : columns)
        captions << QString::fromStdString(platform::LoadString(column.caption));
    list->setHeaderLabels(captions);
    list->setRootIsDecorated(false);
    list->setAlternatingRowColors(true);
    list->setAllColumnsShowFocus(true);
    for (const auto& study : studies) {
        auto* const row = new QTreeWidgetItem(list);
        for (int column = 0; const auto& [caption, getText] : columns)
            row->setText(column++, QString::fromStdString(getText(study)));
    }
    for (int column = 0; column < list->columnCount(); ++column)
        list->resizeColumnToContents(column);
    list->setMinimumWidth(list->header()->length() + 3 * list->verticalScrollBar()->sizeHint().width());

    const auto expected = std::ranges::find(studies, false, &DMSpeechStudy::isDiagnosed);
    if (expected != studies.end())
        list->setCurrentItem(list->topLevelItem(static_cast<int>(expected - studies.begin())));
}

void CSpeechDlg::OnOK() {
    const auto selected = list->selectedItems();
    if (selected.empty())
        return (void)platform::ShowMessageBox(platform::LoadString(text::NoStudySelectedForDictation),
                                              platform::MessageBoxIcon::Error);
    chosenStudy = studies.at(static_cast<std::size_t>(list->indexOfTopLevelItem(selected.front())));
    EndDialog(platform::IDOK);
}
