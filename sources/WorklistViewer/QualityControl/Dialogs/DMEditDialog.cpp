#include "WorklistViewer/QualityControl/Dialogs/DMEditDialog.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/DataSets/Person.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Dialogs/ControlText.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "WorklistViewer/QualityControl/Actions/DMQCActionImport.h"
#include "WorklistViewer/QualityControl/Dialogs/DMElementListDialog.h"
#include "WorklistViewer/QualityControl/Dialogs/ValueBox.h"

#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

namespace {

enum Controls {
    backButton = 20502,
    findButton = 20514,
    nameLabel = 20517,
    matchBox = 20545,
    transferMatch = 20560,
    newValueEdit = 20563,
    nextButton = 20583,
    transferOriginal,
    originalBox,
    resetButton = 20607,
    toggleMatch = 20611,
    toggleOriginal
};

bool IsMove(const DMQCActionEdit& action) {
    return dynamic_cast<const DMQCActionMove*>(&action) != nullptr;
}

bool IsImport(const DMQCActionEdit& action) {
    return dynamic_cast<const DMQCActionImport*>(&action) != nullptr;
}

// What is known of the element, whose ancestors know better what they stand for.
DMDicomAttributesContainer CollectAttributes(const DMDicomTreeElement& element) {
    DMDicomAttributesContainer collected;
    for (const auto* next = &element; next && next->GetLevel() != level::WorkList; next = next->GetParent())
        for (const auto& [tag, attribute] : next->GetAttributes())
            collected.SetAttribute(attribute);
    return collected;
}

std::string GetValue(const DMDicomAttributesContainer& attributes, std::uint32_t tag) {
    const auto* const attribute = attributes.FindAttribute(tag);
    return attribute ? attribute->GetValue() : "";
}

std::string DescribeTask(const DMQCActionEdit& action) {
    const std::string next = " Nothing is written before you have seen all changes in the next step.";
    if (IsImport(action))
        return "The images will be stored under this patient. Type the right data, or take them over from a target." +
               next;
    if (IsMove(action))
        return "The images will go to this patient. Take the data over from a target, or type those of a new patient." +
               next;
    return "Type the right values, or take them over from a match." + next;
}

// The directory of a disc needs an ID. Where the images have none, one was invented: the same on the discs of others.
bool HasInventedId(const DMQCActionEdit& action) {
    const DMDataset* const image = action.GetFirstSource().GetDataset();
    return IsImport(action) && image && image->FindValue(tag::PatientID).value_or("").empty();
}

QLabel* MakeCaption(const char* text) {
    auto* const label = new QLabel(text);
    QFont font = label->font();
    font.setBold(true);
    label->setFont(font);
    return label;
}

} // namespace

DMEditDialog::DMEditDialog(DMQCActionEdit& action, const DMArchiveLocation& workListServer, QWidget* parent)
    : DMItemDialog("Edit Attributes", action, parent), workListServer(workListServer) {
    for (Item& item : items)
        if (item.tag == tag::PatientID && HasInventedId(action))
            item.original = item.newValue = "";
    auto* const grid = new QGridLayout;
    grid->addWidget(MakeCaption("Original Values:"), 0, 1);
    grid->addWidget(MakeCaption("New Values:"), 0, 2);
    grid->addWidget(MakeCaption("Matching Values:"), 0, 3);
    for (std::size_t i = 0; i < items.size(); ++i)
        rows.push_back(AddRow(i, *grid));
    for (const int column : {1, 2, 3})
        grid->setColumnStretch(column, 1);

    auto* const explanation = new QLabel(QString::fromStdString(DescribeTask(action)));
    explanation->setWordWrap(true);
    const std::string findText = platform::LoadString(IsMove(action) ? text::FindTargetButton : text::FindMatchButton);
    SetContent(Column({explanation, MakeScrollable(grid),
                       Row({New<QPushButton>(toggleOriginal, "&Toggle All"),
                            New<QPushButton>(transferOriginal, "Transfer &Original Data >>"), platform::Stretch(),
                            New<QPushButton>(resetButton, "&Reset"), platform::Stretch(),
                            New<QPushButton>(transferMatch, "<< Transfer &Matching Data"),
                            New<QPushButton>(toggleMatch, "Toggl&e All")})}),
               {{nextButton, "&Next   >>"}, {findButton, findText}, {platform::IDCANCEL, "&Cancel"}});
    for (std::size_t i = 1; i < rows.size(); ++i) // the Tab key goes down the new values, then through the rest
        setTabOrder(rows[i - 1].newValue, rows[i].newValue);
    setTabOrder(rows.back().newValue, rows.front().original);

    OnClick(nextButton, [this] { OnNext(); });
    OnClick(findButton, [this] { FindMatch(); });
    OnClick(resetButton, [this] { Reset(); });
    OnClick(toggleOriginal, [this] { Toggle(&Fields::original); });
    OnClick(toggleMatch, [this] { Toggle(&Fields::match); });
    OnClick(transferOriginal, [this] { Transfer(&Fields::original); });
    OnClick(transferMatch, [this] { Transfer(&Fields::match); });
}

DMEditDialog::Fields DMEditDialog::AddRow(std::size_t index, QGridLayout& grid) {
    const Item& item = items[index];
    const Fields row{.name = New<QLabel>(GetControlId(nameLabel, index), item.name),
                     .original = New<ValueBox>(GetControlId(originalBox, index)),
                     .newValue = New<QLineEdit>(GetControlId(newValueEdit, index)),
                     .match = New<ValueBox>(GetControlId(matchBox, index))};
    row.original->SetValue(item.original);
    row.newValue->setMinimumWidth(row.original->sizeHint().width());
    connect(row.newValue, &QLineEdit::textChanged, this, platform::Guarded([=](const QString& text) {
                QFont font = row.name->font(); // what is changed stands out
                font.setBold(text.toStdString() != item.original);
                row.newValue->setFont(font);
            }));
    row.newValue->setText(QString::fromStdString(item.newValue));
    for (ValueBox* const box : {row.original, row.match})
        box->setChecked(items.size() == 1);

    int column = 0;
    for (QWidget* const control : std::initializer_list<QWidget*>{row.name, row.original, row.newValue, row.match})
        grid.addWidget(control, static_cast<int>(index) + 1, column++);
    return row;
}

// A move begins with its target.
bool DMEditDialog::OnInitDialog() {
    EnableRowsForAction();
    Enable({findButton}, IsMove(action) || action.GetLevel() != level::Image);
    if (IsMove(action) && !IsImport(action) && action.GetTarget().GetAttributes().empty())
        FindMatch();
    const auto first = std::ranges::find_if(rows, [](const Fields& row) { return row.newValue->isEnabled(); });
    if (first != rows.end())
        first->newValue->setFocus();
    return first == rows.end();
}

void DMEditDialog::EnableRowsForAction() {
    const bool takesMatchesOnly = IsMove(action) && !action.NeedsExpert();
    EnableRows(
        [&](const Item& item) { return IsImport(action) || (!takesMatchesOnly && item.level == action.GetLevel()); });
}

void DMEditDialog::EnableRows(const std::function<bool(const Item&)>& isWanted) {
    const bool hasMatch = !action.GetTarget().GetAttributes().empty();
    for (std::size_t i = 0; i < rows.size(); ++i) {
        const bool isEnabled = isWanted(items[i]);
        for (QWidget* const control : std::initializer_list<QWidget*>{rows[i].name, rows[i].original, rows[i].newValue})
            control->setEnabled(isEnabled);
        rows[i].match->setEnabled(isEnabled && hasMatch);
    }
    Enable({transferMatch, toggleMatch}, hasMatch);
}

void DMEditDialog::FindMatch() {
    DMElementListDialog search(action, workListServer, isVisible() ? this : parentWidget());
    if (search.DoModal() == platform::IDOK) {
        TakeMatch(search.GetSelectedElement(), search.IsWorkListServerChosen());
    } else if (IsMove(action)) { // then it goes where the user says
        EnableRows([&](const Item& item) { return item.level >= action.GetLevel(); });
    }
}

// Archives leave out letters of names that they cannot write, if need be all. Then the images know better.
bool DMEditDialog::IsBetterKnown(const Item& item, const std::string& matching) const {
    return item.tag == tag::PatientName && matching != item.original &&
           (matching.empty() ? IsImport(action) : IsNameAsFarAsKept(matching, item.original));
}

// An order tells when the study was planned, not when it was made, and does not name all that is known. But what tells
// whose the study was does not stay when it comes to somebody else.
bool DMEditDialog::IsLeftOpenByOrder(const Item& item, const std::string& ordered) const {
    if (item.tag == tag::StudyDate)
        return true;
    const bool tellsWhose =
        item.level == level::Patient || item.tag == tag::AccessionNumber || item.tag == tag::ReferringPhysicianName;
    const bool isOfSomebodyElse =
        GetValue(action.GetTarget(), tag::PatientID) != GetStoredValue(action.GetFirstSource(), tag::PatientID);
    return ordered.empty() && !(tellsWhose && isOfSomebodyElse);
}

// A move takes over what the match knows, and keeps the rest, as it is or as the user has typed it; an edit is only
// about one level.
void DMEditDialog::TakeMatch(const DMDicomTreeElement& match, bool isOrder) {
    const DMDicomAttributesContainer target = CollectAttributes(match);
    action.SetTarget(target);
    EnableRowsForAction();
    for (std::size_t i = 0; i < rows.size(); ++i) {
        const std::string matching = GetValue(target, items[i].tag);
        rows[i].match->SetValue(matching);
        const bool isWanted = IsMove(action) || items[i].level == action.GetLevel();
        const bool isBetterKnown = IsBetterKnown(items[i], matching);
        const bool isOfEachStudy = items[i].tag == tag::StudyTime; // which tells it from others of the day
        const bool isLeftOpen =
            items[i].level < match.GetLevel() || isOfEachStudy || (isOrder && IsLeftOpenByOrder(items[i], matching));
        const bool isTyped = rows[i].newValue->isModified();
        rows[i].original->setChecked(isWanted && (isBetterKnown || (isLeftOpen && !isTyped)));
        rows[i].match->setChecked(isWanted && !isBetterKnown && !isLeftOpen);
    }
    Transfer(&Fields::original);
    Transfer(&Fields::match);
}

// A match is taken over with all that it tells. An original value that the user cannot tick is only left as it was.
void DMEditDialog::Transfer(Box box) {
    for (Fields& row : rows)
        if ((row.*box)->isChecked()) {
            row.newValue->setText(QString::fromStdString(platform::GetControlText(*(row.*box))));
            row.isTakenOver = box == &Fields::match || row.original->isEnabled();
        }
}

void DMEditDialog::Toggle(Box box) {
    for (const Fields& row : rows)
        if ((row.*box)->isEnabled())
            (row.*box)->toggle();
}

void DMEditDialog::Reset() {
    for (std::size_t i = 0; i < rows.size(); ++i) {
        rows[i].newValue->setText(QString::fromStdString(items[i].original));
        rows[i].isTakenOver = false;
    }
}

void DMEditDialog::GoToValue(std::uint32_t tag) {
    const auto item = std::ranges::find(items, tag, &Item::tag);
    if (item == items.end())
        return;
    QLineEdit* const newValue = rows[static_cast<std::size_t>(item - items.begin())].newValue;
    newValue->setFocus();
    newValue->selectAll();
}

DMDicomAttributesContainer DMEditDialog::GetNewValues() const {
    DMDicomAttributesContainer values;
    for (std::size_t i = 0; i < rows.size(); ++i)
        values.AddAttribute(DMDicomAttribute(items[i].tag, platform::GetControlText(*rows[i].newValue)));

    // Where images go, as long as the patient and accession number stay those of the match
    if (const auto* const study = action.GetTarget().FindAttribute(tag::StudyInstanceUID);
        study && !study->GetValue().empty())
        values.AddAttribute(*study);
    return values;
}

std::set<std::uint32_t> DMEditDialog::GetChosenTags() const {
    std::set<std::uint32_t> tags;
    for (std::size_t i = 0; i < rows.size(); ++i)
        if (rows[i].isTakenOver || rows[i].newValue->isModified())
            tags.insert(items[i].tag);
    return tags;
}
