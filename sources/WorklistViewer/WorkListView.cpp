#include "WorklistViewer/WorkListView.h"

#include "DicomDataModel/DMDicomTreeElement.h"
#include "DicomDataModel/DicomTags.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "Platform/CommandIds.h"
#include "Platform/CommandTarget.h"
#include "Platform/HandlerGuard.h"
#include "StudyDataModel/DMPACSMetaModel.h"
#include "StudyDataModel/DMWorkList.h"

namespace {

struct Column {
    std::uint32_t tag;
    int width;
};
constexpr Column shownColumns[] = {
    {tag::PatientName, 220},       {tag::PatientID, 130},        {tag::PatientBirthDate, 140},
    {tag::PatientSex, 100},        {tag::StudyDate, 110},        {tag::StudyTime, 90},
    {tag::ModalitiesInStudy, 140}, {tag::StudyDescription, 260}, {tag::AccessionNumber, 130}};

} // namespace

WorkListView::WorkListView(const platform::CreateContext& context, QWidget* parent)
    : CReportView(context, parent, ReportShowSelectionAlways | ReportShadeOddRows | ReportCellTips),
      document(dynamic_cast<DMLumedraDoc&>(*context.document)) {
    int index = 0;
    for (const auto& [tag, width] : shownColumns) {
        const std::string caption = DMPACSMetaModel::GetInstance().GetTagName(tag).value_or("");
        GetReportCtrl().DefineColumn(index, {.caption = caption, .width = width});
        GetReportCtrl().ActivateColumn(index, index);
        ++index;
    }
    GetReportCtrl().SetListener(*this);
}

void WorkListView::OnUpdate(View*, int hint, platform::Payload* payload) {
    switch (hint) {
    case 0:
    case hint::DocumentReady:
    case hint::ElementsLoaded:
    case hint::WorkListEmptied:
    case hint::WorkListOutdated:
        ShowStudies();
        break;
    case hint::SelectionChanged:
        MarkSelectedStudies();
        break;
    case hint::ElementsRemoved:
        ForgetStudiesBelow(GetPayload<DMRemovalHint>(payload).ancestor);
        break;
    }
}

// Their rows stay until it is known what takes their place.
void WorkListView::ForgetStudiesBelow(const DMDicomTreeElement& ancestor) {
    if (std::ranges::none_of(studies, [&](const auto* study) { return study->IsDescendantOf(ancestor); }))
        return;
    studies.clear();
    const auto show = platform::Guarded([this] { ShowStudies(); });
    QMetaObject::invokeMethod(this, show, Qt::QueuedConnection);
}

void WorkListView::ShowStudies() {
    CReportCtrl& list = GetReportCtrl();
    list.SetEmptyText(document.DescribeEmptyWorkList());
    list.DeleteAllRows();
    studies = document.GetCurrentWorkList().GetStudies();
    for (int item = 0; item < static_cast<int>(studies.size()); ++item) {
        list.InsertItemInfo({.item = item, .key = studies[item]->GetAttributeValue(tag::StudyInstanceUID)});
        int column = 0;
        for (const auto& [tag, width] : shownColumns)
            list.SetCellText(item, column++, studies[item]->GetAttributeValue(tag, Relatives::Ancestors));
    }
    list.Resort();
    MarkSelectedStudies();
}

void WorkListView::MarkSelectedStudies() {
    std::vector<int> selected;
    for (int item = 0; item < static_cast<int>(studies.size()); ++item)
        if (studies[item]->IsSelected())
            selected.push_back(item);
    GetReportCtrl().SelectItems(selected, false);
}

// The studies of two patients are never shown together: those of the last one that was chosen stay.
std::vector<int> WorkListView::KeepOnePatientSelected() {
    std::vector<int> selected = GetReportCtrl().CollectSelected();
    if (selected.empty())
        return selected;
    const DMDicomTreeElement* const patient = studies[selected.back()]->GetParent();
    if (std::erase_if(selected, [&](int item) { return studies[item]->GetParent() != patient; }) > 0)
        GetReportCtrl().SelectItems(selected, false);
    return selected;
}

bool WorkListView::HasSelectedPatient(const std::vector<int>& items) const {
    const DMWorkList& workList = document.GetCurrentWorkList();
    return workList.HasSelectedPatient() && std::ranges::any_of(items, [&](int item) {
               return studies[item]->GetParent() == workList.GetSelectedPatient();
           });
}

void WorkListView::OnSelectionDone() {
    DMLumedraDoc::Elements toSelect, toDeselect;
    const std::vector<int> selected = KeepOnePatientSelected();
    for (int item = 0; item < static_cast<int>(studies.size()); ++item) {
        const bool isWanted = std::ranges::find(selected, item) != selected.end();
        if (isWanted != studies[item]->IsSelected())
            (isWanted ? toSelect : toDeselect).push_back(studies[item]);
    }
    if (toSelect.empty() && toDeselect.empty())
        return;
    if (!HasSelectedPatient(selected)) // whose images must not be seen below the name of another one
        platform::RunApplicationCommand(command::ClearImageDisplay);
    if (!document.ExpandTreeElements(toSelect, toDeselect)) {
        DMDicomHint hint(level::Study);
        document.UpdateAllViews(this, hint::SelectionChanged, &hint);
    }
    document.UpdateTitle();
}
