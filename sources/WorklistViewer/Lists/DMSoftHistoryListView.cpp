#include "WorklistViewer/Lists/DMSoftHistoryListView.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"

#include <algorithm>

DMSoftHistoryListView::DMSoftHistoryListView(const platform::CreateContext& context, QWidget* parent)
    : DMDicomAttributesListView(context, parent, level::Study, 7011, 5099, {level::Patient, level::Study}) {}

std::vector<std::uint32_t> DMSoftHistoryListView::LoadColumnTags() const {
    auto tags = DMDicomAttributesListView::LoadColumnTags();
    std::ranges::stable_partition(
        tags, [](std::uint32_t tag) { return DMPACSMetaModel::GetInstance().FindLevelOfTag(tag) == level::Study; });
    return tags;
}
