#include "WorklistViewer/QualityControl/Dialogs/DMElementListDialog.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/Person.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfile.h"
#include "LumedraGUI/Dialogs/Searches/DMDicomAttributesEditDialog.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Dialogs/ControlText.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextCase.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/Searches/WorklistTags.h"
#include "StudyDataModel/Sorting/HasNumber.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"
#include "WorklistViewer/QualityControl/Actions/DMQCActionMove.h"
#include "WorklistViewer/QualityControl/Actions/WaitForArchive.h"
#include "WorklistViewer/QualityControl/Dialogs/ElementTable.h"

#include <QApplication>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

namespace {

enum Controls {
    matchesTable = 20501,
    freeQueryButton = 20503,
    accessionNumberButton,
    patientIdButton,
    accessionNumberEdit = 20512,
    patientIdEdit,
    explanationLabel = 20516,
    patientLevel = 20602,
    studyLevel,
    seriesLevel,
    workListServerLocation,
    archiveLocation
};

constexpr std::pair<int, int> levelButtons[] = {
    {level::Patient, patientLevel}, {level::Study, studyLevel}, {level::Series, seriesLevel}};

bool IsMove(const DMQCActionEdit& action) {
    return dynamic_cast<const DMQCActionMove*>(&action) != nullptr;
}

std::vector<std::uint32_t> GetReturnKeys() {
    std::vector<std::uint32_t> keys{tag::ReferringPhysicianName};
    for (const auto tag : ElementTable::GetTags())
        keys.push_back(ToWorklistTag(tag));
    return keys;
}

// A request on a modality as the patient, study and series that it is going to be. Its study does not exist yet.
std::unique_ptr<DMDicomTreeElement> MakePatient(const DMDicomTreeElement& request) {
    auto patient = std::make_unique<DMDicomTreeElement>(level::Patient);
    patient->AddChild(std::make_unique<DMDicomTreeElement>(level::Study));
    DMDicomTreeElement& study = *patient->GetChildren()[0];
    study.AddChild(std::make_unique<DMDicomTreeElement>(level::Series));
    for (const auto& [worklistTag, attribute] : request.GetAttributes()) {
        const auto tag = FromWorklistTag(worklistTag);
        const int level = DMPACSMetaModel::GetInstance().FindLevelOfTag(tag).value_or(0);
        if (tag == tag::StudyInstanceUID || level < level::Series)
            continue;
        DMDicomTreeElement* const elements[] = {study.GetChildren()[0].get(), &study, patient.get()};
        elements[level - level::Series]->SetAttributeValue(tag, attribute.GetValue());
    }
    return patient;
}

// As the first image of the study tells it.
std::string ReadPatientName(const std::string& study, DMArchiveLocation archive) {
    DMSearchFilter filter("", {DMDicomAttribute(tag::StudyInstanceUID, study)});
    const DMPACSProfile profile("", &archive, &filter, nullptr, DMSelectionFilter(SelectionType::Element), false, true,
                                true);
    DMWorkList found;
    DMQCActionEdit::QueryElementAndWait(found, profile);
    const auto images = found.GetImages();
    if (images.empty())
        return "";
    auto& image = dynamic_cast<DMImage&>(*images.front());
    WaitForArchive([&](DMLumedraWorkflow& workflow) { workflow.LoadImages({&image}, profile); });
    image.ValidateDataset();
    return image.GetDataset() ? image.GetDataset()->FindValue(tag::PatientName).value_or("") : "";
}

// That of which the archive has answered what it can write.
bool IsWholeName(const std::string& name, const DMDicomTreeElement& match) {
    const auto* answer = &match;
    while (answer->GetParent() && !answer->HasAttribute(tag::PatientName))
        answer = answer->GetParent();
    const std::string answered =
        answer->GetAttributeValue(tag::PatientName, Relatives::None, ValueForm::Stored).value_or("");
    return HasLostItsLetters(answered) ? IsNameAsFarAsKept(answered, name)
                                       : HasLostOnlyLettersBeyond(answer->GetCharacterSet(), answered, name);
}

} // namespace

DMElementListDialog::DMElementListDialog(DMQCActionEdit& action, const DMArchiveLocation& workListServer,
                                         QWidget* parent)
    : Dialog("", parent), action(action), workListServer(workListServer) {
    SetCaption(platform::LoadString(IsMove(action) ? text::FindTarget : text::FindMatch));
    auto* const queries = Grid({
        {"Patient ID", New<QLineEdit>(patientIdEdit), New<QPushButton>(patientIdButton, "Query &Patient ID")},
        {"Accession Number", New<QLineEdit>(accessionNumberEdit),
         New<QPushButton>(accessionNumberButton, "Query &Acc. nr.")},
        {"", "", New<QPushButton>(freeQueryButton, "&Searchfilter Query")},
    });
    auto* const locations = Column(
        {New<QRadioButton>(workListServerLocation, "DMWLS"), New<QRadioButton>(archiveLocation, "PACS-Archive")});
    auto* const levels = Column({New<QRadioButton>(patientLevel, "Patient"), New<QRadioButton>(studyLevel, "Study"),
                                 New<QRadioButton>(seriesLevel, "Series")});
    table = New<ElementTable>(matchesTable);
    auto* const explanation = New<QLabel>(explanationLabel);
    explanation->setWordWrap(true);
    explanation->setMinimumHeight(3 * explanation->fontMetrics().lineSpacing()); // the table keeps its size
    explanation->setAlignment(Qt::AlignTop);
    SetContent(Column({Row({Group("Query:", queries), Group("Location:", locations), Group("Level:", levels)}),
                       Group("Matches:", {table, explanation})}));

    QueryWith(patientIdEdit, patientIdButton, tag::PatientID);
    QueryWith(accessionNumberEdit, accessionNumberButton, tag::AccessionNumber);
    OnClick(freeQueryButton, [this] { QueryFreely(); });
    for (const int button : {workListServerLocation, archiveLocation})
        OnClick(button, [this] {
            OfferLevels();
            ForgetResults();
        });
    for (const auto& [level, button] : levelButtons)
        OnClick(button, [this] {
            hasUserChosenLevel = true;
            ShowResults();
        });
    // What follows may have to wait for an archive, which the click must not.
    connect(table, &QTreeWidget::itemSelectionChanged, this, platform::Guarded([this] { OnSelectionChanged(); }),
            Qt::QueuedConnection);
    connect(table, &QTreeWidget::itemDoubleClicked, this, platform::Guarded([this] { OnOK(); }));
}

// The button is there once there is something to ask for, and Enter in the edit presses it.
void DMElementListDialog::QueryWith(int edit, int button, std::uint32_t tag) {
    auto* const value = Control<QLineEdit>(edit);
    auto* const query = Control<QPushButton>(button);
    query->setEnabled(false);
    connect(value, &QLineEdit::textChanged, query,
            [=](const QString& text) { query->setEnabled(!text.trimmed().isEmpty()); });
    connect(qApp, &QApplication::focusChanged, value, [=](const QWidget*, const QWidget* now) {
        if (now == value)
            query->setDefault(true);
    });
    OnClick(button, [=, this] {
        Query(DMSearchFilter("QCQuery", {DMDicomAttribute(tag, value->text().trimmed().toStdString())}));
    });
}

bool DMElementListDialog::OnInitDialog() {
    const bool hasWorkListServer = workListServer.IsWorklistServerConfigured();
    Enable({workListServerLocation}, hasWorkListServer);
    const bool prefersIt = hasWorkListServer && !action.NeedsExpert();
    Control<QRadioButton>(prefersIt ? workListServerLocation : archiveLocation)->setChecked(true);
    OfferLevels();
    ForgetResults();
    Control(patientIdEdit)->setFocus();
    return false;
}

// An edit takes the values of its own level. A move leads to a patient or, but for whole patients, to a study. An order
// is meant with its study, unless the user says otherwise; to who imports a disc it only tells the patient.
void DMElementListDialog::OfferLevels() {
    const auto* const move = dynamic_cast<const DMQCActionMove*>(&action);
    std::vector<int> offered;
    for (const auto& [level, button] : levelButtons) {
        const bool isOffered =
            move ? level >= std::max(move->GetSourceSpreadLevel(), int{level::Study}) : level == action.GetLevel();
        Enable({button}, isOffered);
        if (isOffered)
            offered.push_back(button);
    }
    const bool isOrderMeant = IsWorkListServerChosen() && action.AreSourcesArchived();
    if (!offered.empty() && !hasUserChosenLevel)
        Control<QRadioButton>(isOrderMeant ? offered.back() : offered.front())->setChecked(true);
}

void DMElementListDialog::QueryFreely() {
    DMSearchFilter filter("QCQuery");
    DMDicomAttributesEditDialog dialog(platform::LoadString(text::CustomQuery), filter, this);
    if (dialog.DoModal() != platform::IDOK)
        return;
    filter.SetAttributes(dialog.GetCollection().GetAttributes());
    if (filter.GetAttributes().empty())
        platform::ShowMessageBox(platform::LoadString(text::QueryWithoutCriteria));
    else
        Query(filter);
}

// A search that has failed tells nothing, least of all that there is no such patient.
void DMElementListDialog::Query(const DMSearchFilter& filter) {
    ForgetResults();
    try {
        if (IsWorkListServerChosen())
            QueryWorkListServer(filter);
        else
            QueryArchive(filter);
    } catch (const DMException&) {
        ForgetResults();
        throw;
    }
    ShowResults();
    table->setFocus();
    if (const auto row = FindMatch(filter))
        table->setCurrentItem(table->topLevelItem(*row));
    if (results.GetChildren().empty())
        platform::ShowMessageBox(platform::LoadString(text::NoQueryResult), platform::MessageBoxIcon::Information);
}

// The row of what was searched for. Its patient may have other studies, which are listed, too, and so are those whose
// ID or accession number only begins with what was typed.
std::optional<int> DMElementListDialog::FindMatch(const DMSearchFilter& filter) const {
    const auto rows = results.GetElementsOfLevel(FindChosenLevel().value_or(level::Patient));
    const auto& keys = filter.GetAttributes();
    const auto number = std::ranges::find_if(
        keys, [](const auto& key) { return key.HasTag(tag::PatientID) || key.HasTag(tag::AccessionNumber); });
    if (number == keys.end())
        return rows.size() == 1 ? std::optional(0) : std::nullopt;
    const auto isMatch = [&](DMDicomTreeElement* row) {
        const auto studies = row->GetDescendants(std::min(row->GetLevel(), int{level::Study}));
        return std::ranges::any_of(studies, [&](const auto* study) { return HasNumber(*study, *number); });
    };
    if (std::ranges::count_if(rows, isMatch) != 1)
        return std::nullopt;
    return static_cast<int>(std::ranges::find_if(rows, isMatch) - rows.begin());
}

void DMElementListDialog::QueryArchive(const DMSearchFilter& filter) {
    DMArchiveLocation location(action.GetArchiveLocation());
    DMSearchFilter searchFilter(filter);
    const DMPACSProfile profile("WLQueryProfile", &location, &searchFilter, nullptr, DMSelectionFilter(), false, true,
                                false);
    DMQCActionEdit::QueryElementAndWait(results, profile);
}

void DMElementListDialog::QueryWorkListServer(const DMSearchFilter& filter) {
    DMDicomTreeElement requests(1);
    DMQCActionEdit::FlatQueryAndWait(requests, GetReturnKeys(), workListServer, filter);
    for (const auto& request : requests.GetChildren())
        results.AddChild(MakePatient(*request));
}

void DMElementListDialog::ForgetResults() {
    results.RemoveAllChildren();
    results.ClearQueriedStudyUids();
    ShowResults();
}

void DMElementListDialog::ShowResults() {
    table->SetElements(results.GetElementsOfLevel(FindChosenLevel().value_or(level::Patient)));
    OnSelectionChanged();
}

std::string DMElementListDialog::DescribeTask() const {
    if (IsMove(action))
        return "Find the patient or study that the images are to go to, and select it. Cancel lets you type the data "
               "of a new patient.";
    return "Find the " + platform::ToLower(DMDicomTreeElement::GetLevelName(action.GetLevel())) +
           " whose data are right, and select it.";
}

// Tells what would become of the images, or why they cannot go there.
void DMElementListDialog::OnSelectionChanged() {
    const DMDicomTreeElement* const selected = table->GetCurrent();
    bool isPossible = selected != nullptr;
    std::string explanation = selected ? "" : DescribeTask() + "\n" + results.GetSearchGaps().Describe();
    if (selected && IsWorkListServerChosen()) {
        isPossible = CheckRequest(*selected);
        explanation = IsMove(action) || !isPossible ? action.GetHint() : "";
    } else if (selected && IsMove(action)) {
        action.SetHint(selected->GetLevel(), false);
        explanation = action.GetHint();
    }
    platform::SetControlText(*Control(explanationLabel), explanation);
    Enable({platform::IDOK}, isPossible);
    if (isPossible)
        Control<QPushButton>(platform::IDOK)->setDefault(true);
}

// Whether what it says goes together with what the archive holds. The hint tells why not.
bool DMElementListDialog::CheckRequest(const DMDicomTreeElement& request) {
    DMDicomAttributesContainer keys;
    for (const auto tag :
         {tag::PatientID, tag::PatientName, tag::PatientSex, tag::PatientBirthDate, tag::AccessionNumber})
        if (const auto value = request.GetAttributeValue(tag, Relatives::All, ValueForm::Stored))
            keys.SetAttributeValue(tag, *value);
    action.CheckTarget(keys);
    return action.HasValidTarget();
}

// Answers to searches lack the letters that the archive cannot write in them. Its images have the whole name, or, where
// the archive sends them uncorrected, a former one.
void DMElementListDialog::CompleteName(DMDicomTreeElement& match) const {
    const auto study = match.GetAttributeValue(tag::StudyInstanceUID, Relatives::All, ValueForm::Stored);
    const auto answered = match.GetAttributeValue(tag::PatientName, Relatives::All, ValueForm::Stored).value_or("");
    if (!study || answered == GetStoredValue(action.GetFirstSource(), tag::PatientName))
        return;
    try {
        const std::string name = ReadPatientName(*study, action.GetArchiveLocation());
        if (!IsWholeName(name, match))
            return;
        for (auto* next = &match; next && next->GetLevel() != level::WorkList; next = next->GetParent())
            next->SetAttributeValue(tag::PatientName, name);
    } catch (const DMException& exception) {     // also when the user does not wait for it
        LogException(LogLevel::Warn, exception); // he sees the name, and can correct it
    }
}

void DMElementListDialog::OnOK() {
    if (!Control(platform::IDOK)->isEnabled())
        return;
    if (!IsWorkListServerChosen() && (IsMove(action) || action.GetLevel() == level::Patient))
        CompleteName(*table->GetCurrent());
    EndDialog(platform::IDOK);
}

const DMDicomTreeElement& DMElementListDialog::GetSelectedElement() const {
    if (const auto* const selected = table->GetCurrent())
        return *selected;
    throw DMException(DMBasicErrorCode::POINTER_INVALID, "Selected attributes are invalid.\n");
}

bool DMElementListDialog::IsWorkListServerChosen() const {
    return Control<QRadioButton>(workListServerLocation)->isChecked();
}

std::optional<int> DMElementListDialog::FindChosenLevel() const {
    for (const auto& [level, button] : levelButtons)
        if (Control<QRadioButton>(button)->isChecked())
            return level;
    return std::nullopt;
}
