#include "WorklistViewer/QualityControl/ElementTable.h"

#include "DicomDataModel/DicomTags.h"
#include "StudyDataModel/DMPACSMetaModel.h"

#include <QHeaderView>

namespace {

constexpr std::uint32_t columnTags[] = {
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
    tag::InstanceNumber,
};

// The number of its first image says nothing of a series.
std::string GetText(const DMDicomTreeElement& element, std::uint32_t tag) {
    const auto relatives = tag == tag::InstanceNumber ? Relatives::None : Relatives::All;
    return element.GetAttributeValue(tag, relatives).value_or("");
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
    for (int column = 0; column < columnCount(); ++column) {
        const bool isEmpty = std::ranges::all_of(rows, [&](const auto* row) { return row->text(column).isEmpty(); });
        setColumnHidden(column, isEmpty && !rows.empty());
        resizeColumnToContents(column);
    }
}

DMDicomTreeElement* ElementTable::GetCurrent() const {
    const auto selected = selectedItems();
    return selected.empty() ? nullptr : elements.at(static_cast<std::size_t>(indexOfTopLevelItem(selected[0]))).Get();
}

QSize ElementTable::sizeHint() const {
    return {110 * fontMetrics().averageCharWidth(), 12 * fontMetrics().lineSpacing()};
}
