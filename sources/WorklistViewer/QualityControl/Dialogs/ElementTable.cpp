#include "WorklistViewer/QualityControl/Dialogs/ElementTable.h"

#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"

#include <QHeaderView>

namespace {

constexpr std::uint32_t columnTags[] = {
    tag::InstanceNumber, // tells images apart
    tag::PatientID,
    tag::PatientName,
    tag::PatientSex,
    tag::PatientBirthDate,
    tag::AccessionNumber,
    tag::StudyDate,
    tag::StudyTime,
    tag::StudyDescription,
    tag::RequestedProcedureDescription,
    tag::ModalitiesInStudy,
    tag::BodyPartExamined,
    tag::SeriesDate,
    tag::SeriesTime,
    tag::SeriesDescription,
    tag::Modality,
    tag::NumberOfSeriesRelatedInstances,
    tag::SeriesNumber,
};

// What is known of the element or its ancestors, else of the only one below it.
std::string GetText(const DMDicomTreeElement& element, std::uint32_t tag) {
    auto value = element.GetAttributeValue(tag, Relatives::Ancestors);
    for (const auto* next = &element; !value && next->GetChildren().size() == 1;) {
        next = next->GetChildren()[0].get();
        value = next->GetAttributeValue(tag);
    }
    const bool isDate = DMPACSMetaModel::GetInstance().GetTagValueRepresentation(tag) == DMValueRepresentation::DA;
    return isDate ? FormatDicomDate(value.value_or("")) : value.value_or(""); // as in the work list
}

} // namespace

ElementTable::ElementTable(QWidget* parent) : QTreeWidget(parent) {
    QStringList captions;
    for (const auto tag : columnTags)
        captions << QString::fromStdString(DMPACSMetaModel::GetInstance().GetTagName(tag).value_or(""));
    setHeaderLabels(captions);
    setRootIsDecorated(false);
    setUniformRowHeights(true);
    setAlternatingRowColors(true);
    setAllColumnsShowFocus(true);
    header()->setStretchLastSection(false);
}

std::span<const std::uint32_t> ElementTable::GetTags() {
    return std::span(columnTags).subspan(1);
}

void ElementTable::SetElements(const std::vector<DMDicomTreeElement*>& newElements) {
    clear();
    elements.assign(newElements.begin(), newElements.end());
    QList<QTreeWidgetItem*> rows;
    for (const auto* const element : newElements) {
        QStringList texts;
        for (const auto tag : columnTags)
            texts << QString::fromStdString(GetText(*element, tag));
        rows << new QTreeWidgetItem(texts);
    }
    addTopLevelItems(rows);
    const bool areImages = !newElements.empty() && newElements.front()->GetLevel() == level::Image;
    for (int column = 0; column < columnCount(); ++column) {
        const bool isEmpty = std::ranges::all_of(rows, [&](const auto* row) { return row->text(column).isEmpty(); });
        const bool isOfOthers = column == 0 && !areImages;
        setColumnHidden(column, isOfOthers || (isEmpty && !rows.empty()));
        resizeColumnToContents(column);
    }
}

DMDicomTreeElement* ElementTable::GetCurrent() const {
    const auto selected = selectedItems();
    return selected.empty() ? nullptr : elements.at(static_cast<std::size_t>(indexOfTopLevelItem(selected[0]))).Get();
}

QSize ElementTable::sizeHint() const {
    const int width = topLevelItemCount() > 0 ? header()->length() : 0;
    return {std::max(width + 30, 110 * fontMetrics().averageCharWidth()), 12 * fontMetrics().lineSpacing()};
}
