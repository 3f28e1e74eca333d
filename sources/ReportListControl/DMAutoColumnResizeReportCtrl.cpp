#include "ReportListControl/DMAutoColumnResizeReportCtrl.h"

#include "ReportListControl/CReportHeaderCtrl.h"

#include <algorithm>

namespace {

constexpr int batchMargin = 4; // beside the captions of the default columns

} // namespace

int DMAutoColumnResizeReportCtrl::GetRoom(int definition) const {
    return targetWidth - GetColumns().GetTotalWidth() + GetColumns()[definition].width;
}

void DMAutoColumnResizeReportCtrl::SetTargetWidth(int width) {
    if (width <= 0 || width == targetWidth)
        return;
    targetWidth = width;
    FitLastColumn();
}

bool DMAutoColumnResizeReportCtrl::FitLastColumn() {
    const auto& shown = GetColumns().GetShown();
    if (shown.size() < 2)
        return false;
    const int room = GetRoom(shown.back());
    return room > 0 && room != GetColumns()[shown.back()].width && SetColumnWidth(shown.back(), room);
}

int DMAutoColumnResizeReportCtrl::ActivateColumn(int definition, int position) {
    const bool exists = definition >= 0 && definition < GetColumns().GetCount();
    const int ownWidth = exists ? GetColumns()[definition].width : 0;
    position = CReportCtrl::ActivateColumn(definition, position);
    if (position < 0)
        return position;
    int width = GetHeaderCtrl().IsLayoutBatch() ? GetColumns()[definition].width + batchMargin : ownWidth;
    SetColumnWidth(definition, width);
    if (const int room = GetRoom(definition); position > 0 && room < width && width > ReportColumns::defaultWidth)
        SetColumnWidth(definition, std::max(room, ReportColumns::defaultWidth));
    return position;
}

void DMAutoColumnResizeReportCtrl::OnColumnDroppedOff(int definition) {
    CReportCtrl::OnColumnDroppedOff(definition);
    FitLastColumn();
}

ReportLayout DMAutoColumnResizeReportCtrl::GetLayout() const {
    ReportLayout layout = CReportCtrl::GetLayout();
    layout.sort = {GetColumns().GetPosition(GetSortColumn()), GetColumns().IsSortAscending()};
    return layout;
}

void DMAutoColumnResizeReportCtrl::ApplyLayout(const ReportLayout& layout) {
    CReportCtrl::ApplyLayout(layout);
    if (layout.sort && layout.sort->position >= 0)
        SetSort(layout.shown[layout.sort->position], layout.sort->ascending);
}
