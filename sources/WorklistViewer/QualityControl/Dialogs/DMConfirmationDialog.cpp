#include "WorklistViewer/QualityControl/Dialogs/DMConfirmationDialog.h"

#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfile.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Dialogs/ControlText.h"
#include "Platform/Dialogs/MessageBox.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "WorklistViewer/QualityControl/Actions/DMQCActionEdit.h"
#include "WorklistViewer/QualityControl/Actions/PersonalData.h"
#include "WorklistViewer/QualityControl/Dialogs/DescribeImages.h"
#include "WorklistViewer/QualityControl/Dialogs/DescribeReading.h"

#include <QDateTime>
#include <QGridLayout>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>

#include <set>

namespace {

enum Controls {
    backButton = 20502,
    nameLabel = 20517,
    newValueLabel = 20563,
    originalLabel = 20585,
    commandText = 20600,
    writeButton = 20619
};

// Throws when the archive does not tell.
void FindInArchive(DMWorkList& found, const DMDicomAttribute& key, const DMQCActionEdit& action) {
    DMArchiveLocation location(action.GetArchiveLocation());
    DMSearchFilter filter("KnownImages", {key}, false);
    const DMPACSProfile profile("WLQueryProfile", &location, &filter, nullptr,
                                DMSelectionFilter(SelectionType::Element), false, true, false);
    DMQCActionEdit::QueryElementAndWait(found, profile);
}

// The archive changes all that it has of a patient, not only what the work list shows.
std::string DescribePatient(const DMQCActionEdit& action) {
    const auto images = action.GetImagesOfPatient();
    return "This changes " + (images.empty() ? "" : DescribeImages(images) + ": ") +
           "all that the archive has of the patient." + action.GetRemarks();
}

// The answers of an archive do not have all values, the images do.
std::string DescribeValue(const DMImage& image, std::uint32_t tag) {
    const auto value = GetStoredValue(image, tag);
    if (!value.empty())
        return value;
    const auto* const definition = DMPACSMetaModel::GetInstance().FindTagDefinition(tag);
    const bool isTold = definition && definition->queryUsage == 0;
    return isTold || image.IsLoaded() ? "(none)" : "(not known)";
}

std::string GetName(std::uint32_t tag) {
    const auto* const personal = std::ranges::find(personalData, tag, &PersonalValue::tag);
    return personal != std::end(personalData) ? personal->name
                                              : DMPACSMetaModel::GetInstance().GetTagName(tag).value_or("");
}

// A click on the patient selects the newest study only. Series without images are waveforms, plans and the like.
std::string DescribeWhatStaysOnDisc(const DMDicomTreeElement& patient) {
    std::string dates, unknown;
    for (const auto& study : patient.GetChildren()) {
        if (!study->IsSelected())
            dates += (dates.empty() ? "" : ", ") + FormatDicomDate(GetStoredValue(*study, tag::StudyDate));
        for (const auto& series : study->GetChildren())
            if (series->IsSelected() && series->GetChildren().empty())
                unknown += (unknown.empty() ? "" : ", ") + GetStoredValue(*series, tag::Modality);
    }
    return (dates.empty() ? ""
                          : "\nThe disc has more studies of this patient, which are not selected: " + dates + ".") +
           (unknown.empty() ? "" : "\nThese series have nothing that can be imported: " + unknown + ".");
}

// "CT Head, Doe, John (4711), study of 24-12-2026 10:00"
std::string DescribeStudyOf(const DMDicomTreeElement& image) {
    const std::string description = image.GetAttributeValue(tag::StudyDescription, Relatives::Ancestors).value_or("");
    return (description.empty() ? "" : description + ", ") + DescribeStudy(image);
}

// A device does not know what is corrected here. When images move, the archive puts the rest into the former study.
std::string DescribeImagesToCome(const DMQCActionEdit& action) {
    constexpr int longestStudy = 6 * 3600; // seconds; one that has begun before midnight may go on
    const auto begin = QDateTime::currentDateTime().addSecs(-longestStudy).toString("yyyyMMdd").toStdString();
    const auto mayGoOn = [&](const auto* image) { return GetStoredValue(*image, tag::StudyDate) >= begin; };
    if (!action.AreSourcesArchived() || std::ranges::none_of(action.GetSources(), mayGoOn))
        return "";
    return action.MovesImages() || action.GetLevel() > level::Image
               ? "\nImages that are still to come will have the former data."
               : "";
}

// What was noted for an emergency is his own, but an order that was chosen by mistake tells of somebody else.
std::string DescribePersonalData(DMQCActionEdit& action) {
    if (!action.IsForAnotherPerson() || action.MovesImages())
        return "";
    DMImage& image = action.GetFirstSource();
    action.LoadValues({&image});
    std::string noted;
    for (const auto& [tag, name] : personalData)
        if (const std::string value = GetStoredValue(image, tag); !value.empty())
            noted += std::string(noted.empty() ? "" : ", ") + name + " \"" + value + '"';
    return noted.empty() ? "" : "\nWhat the images tell of the former patient goes along: " + noted + ".";
}

// Of several people without an ID, say, who stand in one row, one is changed.
std::string DescribeExtent(DMQCActionEdit& action) {
    const std::string later = DescribeImagesToCome(action);
    if (action.ChangesPatient())
        return DescribePatient(action) + DescribePersonalData(action) + later;
    auto images = action.GetImagesOfPatient();
    if (images.empty())
        std::ranges::copy(action.GetSources(), std::back_inserter(images));
    std::set<std::string> studies;
    for (const auto* const image : images)
        studies.insert(GetStoredValue(*image, tag::StudyInstanceUID));
    const DMImage& first = action.GetFirstSource();
    return "This concerns " + DescribeImages(images) + (studies.size() == 1 ? ": " + DescribeStudyOf(first) : "") +
           "." + (action.AreSourcesArchived() ? "" : DescribeWhatStaysOnDisc(*first.GetAncestor(level::Patient))) +
           action.DescribeDocuments() + later;
}

// The report has gone to the former person, and nobody looks for one that is missing. Or it names the wrong side.
std::string DescribeFormerReading(const DMQCActionEdit& action) {
    constexpr std::uint32_t readTags[] = {tag::StudyDate,          tag::StudyTime,         tag::StudyDescription,
                                          tag::AccessionNumber,    tag::SeriesDescription, tag::BodyPartExamined,
                                          tag::PatientOrientation, tag::ImageLaterality,   tag::Laterality,
                                          tag::ViewPosition};
    const bool changesReading = std::ranges::any_of(readTags, [&](auto tag) { return action.IsModified(tag); });
    if (!action.IsForAnotherPerson() && !changesReading)
        return "";
    return DescribeReading(action, action.ChangesPatient() ? tag::PatientID : tag::StudyInstanceUID);
}

} // namespace

DMConfirmationDialog::DMConfirmationDialog(DMQCActionEdit& action, const std::string& people, QWidget* parent)
    : DMItemDialog("Check the modifications and write them to the database.", action, parent) {
    AddConsequences();
    // Until now only the first image had to be known.
    const auto isOfImages = [&](const Item& item) { return item.level == level::Image && action.IsModified(item.tag); };
    if (std::ranges::any_of(items, isOfImages))
        action.LoadValues(action.GetSources());
    for (Item& item : items)
        if (!action.IsModified(item.tag))
            item.newValue = DescribeOriginal(item.tag);
    const std::string targetStudy = TakeOverTargetStudy();
    // What changes is seen first, also where there is no room for all.
    std::ranges::stable_partition(items, [&](const Item& item) { return Changes(item); });
    auto* const grid = new QGridLayout;
    grid->addWidget(new QLabel("Original Values:"), 0, 1);
    grid->addWidget(new QLabel("New Values:"), 0, 2);
    for (std::size_t i = 0; i < items.size(); ++i)
        AddRow(i, *grid);
    for (const int column : {1, 2})
        grid->setColumnStretch(column, 1);

    auto* const command = New<QPlainTextEdit>(commandText);
    command->setReadOnly(true);
    command->setTabChangesFocus(true);
    command->setFixedHeight(12 * command->fontMetrics().lineSpacing());
    SetContent(Column({Group("The attributes (modified attributes are displayed in bold font):", MakeScrollable(grid)),
                       Group("QC command to be executed:", command)}),
               {{writeButton, "&Write Data"}, {backButton, "<<   &Back"}, {platform::IDCANCEL, "&Cancel"}});
    platform::SetControlText(
        *command, action.GetHint() + people + (people.empty() ? "" : "\nAll of them get the new values in bold.") +
                      action.DescribeOrderOfAnotherPerson() + "\n" + DescribeExtent(action) +
                      (action.ChangesAges() ? "\nPatient's Age changes with the date of birth." : "") +
                      DescribeLostDifferences() + targetStudy + DescribeFormerReading(action) +
                      "\nArchive: " + action.GetArchiveLocation().GetName());

    Enable({writeButton}, action.IsValid());
    OnClick(writeButton, [this] { OnNext(); });
    OnClick(backButton, [this] { OnBack(); });
}

void DMConfirmationDialog::AddConsequences() {
    for (const auto& [tag, attribute] : action.GetModifiedAttributes().GetAttributes()) {
        const std::string name = GetName(tag);
        const bool isShown = std::ranges::find(items, tag, &Item::tag) != items.end();
        if (!name.empty() && !isShown && tag != tag::StudyInstanceUID)
            items.push_back({.tag = tag, .name = name, .newValue = attribute.GetValue()});
    }
}

// What the images of one study have in common comes from that study. And whoever types an accession number may not know
// what else was examined under it.
std::string DMConfirmationDialog::TakeOverTargetStudy() {
    const auto* const study = action.GetModifiedAttributes().FindAttribute(tag::StudyInstanceUID);
    if (!study || study->GetValue() == GetStoredValue(action.GetFirstSource(), tag::StudyInstanceUID))
        return "";
    DMWorkList found;
    try {
        FindInArchive(found, *study, action);
    } catch (const DMException& exception) {
        LogException(LogLevel::Warn, exception);
        return "\nThe archive did not tell what the target study has already.";
    }
    auto images = found.GetImages(); // of all studies of the patient
    std::erase_if(
        images, [&](const auto* image) { return GetStoredValue(*image, tag::StudyInstanceUID) != study->GetValue(); });
    if (images.empty())
        return "";
    for (Item& item : items)
        if (item.level == level::Study && !action.IsModified(item.tag))
            item.newValue = DescribeValue(dynamic_cast<const DMImage&>(*images.front()), item.tag);
    const bool isRead = images.front()->GetAttributeValue(tag::Diagnosed, Relatives::Ancestors) == "Y";
    return "\nThe target study has " + DescribeImages(images) + " already: " + DescribeStudyOf(*images.front()) + "." +
           (isRead ? "\nIt has been marked as diagnosed." : "");
}

bool DMConfirmationDialog::Changes(const Item& item) const {
    return action.IsDisputed(item.tag) || item.newValue != DescribeOriginal(item.tag);
}

void DMConfirmationDialog::AddRow(std::size_t index, QGridLayout& grid) {
    const Item& item = items[index];
    const std::string texts[] = {item.name, DescribeOriginal(item.tag),
                                 item.newValue.empty() ? "(none)" : item.newValue};
    constexpr int ids[] = {nameLabel, originalLabel, newValueLabel};
    for (int column = 0; column < 3; ++column) {
        auto* const label = New<QLabel>(GetControlId(ids[column], index), texts[column]);
        label->setWordWrap(column > 0);
        QFont font = label->font();
        font.setBold(Changes(item));
        label->setFont(font);
        grid.addWidget(label, static_cast<int>(index) + 1, column);
    }
}

std::set<std::string> DMConfirmationDialog::GetOriginals(std::uint32_t tag) const {
    auto values = tag == tag::PatientName ? action.FindOtherNamesInImages() : std::set<std::string>();
    if (const auto* const present = action.GetPresentValues().FindAttribute(tag))
        values.insert(present->GetValue());
    else if (action.GetLevel() > level::Image)
        values.insert(DescribeValue(action.GetFirstSource(), tag));
    else
        for (const DMImage* const image : action.GetSources())
            values.insert(DescribeValue(*image, tag));
    return values;
}

std::string DMConfirmationDialog::DescribeOriginal(std::uint32_t tag) const {
    std::string text;
    for (const std::string& value : GetOriginals(tag))
        text += (text.empty() ? "" : ", ") + value;
    return text;
}

// Whoever corrects one of several views has seen only the values of the first, and may not know of the others.
std::string DMConfirmationDialog::DescribeLostDifferences() const {
    std::string names;
    for (const Item& item : items)
        if (action.IsModified(item.tag) && GetOriginals(item.tag).size() > 1)
            names += (names.empty() ? "" : ", ") + item.name;
    return names.empty() || action.GetSources().size() == 1
               ? ""
               : "\nThe images differ in " + names + ", and all of them get the new value." +
                     (action.AreSourcesArchived()
                          ? ""
                          : " If they are of several people, cancel, and import the studies of each one alone.");
}
