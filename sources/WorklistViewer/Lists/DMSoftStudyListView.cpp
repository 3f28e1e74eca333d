#include "WorklistViewer/Lists/DMSoftStudyListView.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Windows/FrameWindow.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

#include <algorithm>

DMSoftStudyListView::DMSoftStudyListView(const platform::CreateContext& context, QWidget* parent)
    : DMDicomAttributesListView(context, parent, level::Study, 7012, 5099, {level::Patient, level::Study}) {
    GetReportCtrl().ModifyReportStyle(0, ReportSingleSelection);
}

int DMSoftStudyListView::GetSelectionLevel() const {
    return level::Patient;
}

DMDicomAttributesListView::Elements DMSoftStudyListView::CollectRows() const {
    return GetLumedraDocument().GetCurrentWorkList().GetQueriedStudies();
}

// Whose study it is comes first.
std::vector<std::uint32_t> DMSoftStudyListView::GetDefaultColumns() const {
    auto tags = DMDicomAttributesListView::GetDefaultColumns();
    std::ranges::stable_partition(tags,
                                  [](std::uint32_t tag) { return tag == tag::PatientName || tag == tag::PatientID; });
    return tags;
}

void DMSoftStudyListView::OnUpdate(View* sender, int hint, platform::Payload* payload) {
    DMDicomAttributesListView::OnUpdate(sender, hint, payload);
    if (hint == hint::WorkListOutdated && GetParentFrame() == platform::GetMainFrame())
        setFocus();                       // for the keyboard: the user waits for what will be here
    if (hint == hint::WorkListConfigured) // when all others know it, too
        QMetaObject::invokeMethod(this, platform::Guarded([this] { SelectFirstStudy(); }), Qt::QueuedConnection);
}

void DMSoftStudyListView::SelectFirstStudy() {
    const bool isAnythingSelected = GetLumedraDocument().GetCurrentWorkList().HasSelectedPatient();
    if (!isAnythingSelected && GetReportCtrl().GetRowCount() > 0 && GetChosenItems().empty())
        SelectMarked({GetReportCtrl().GetItemAtRow(0)});
}

// No study of another patient stays selected, nor a prior one that is not listed here.
void DMSoftStudyListView::SelectMarked(const std::vector<int>& marked) {
    Elements toSelect, toDeselect = GetLumedraDocument().GetCurrentWorkList().GetSelectedStudies();
    for (const int item : marked) {
        auto* const study = GetRows()[item];
        if (std::erase(toDeselect, study) == 0 && study)
            toSelect.push_back(study);
    }
    ApplySelection(toSelect, toDeselect);
}
