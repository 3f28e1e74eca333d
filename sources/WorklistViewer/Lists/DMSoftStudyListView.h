#pragma once

#include "WorklistViewer/Lists/DMDicomAttributesListView.h"

// The studies that the work list was asked for, in the order of the answers, of all patients. One of them is selected.
class DMSoftStudyListView : public DMDicomAttributesListView {
    Q_OBJECT

public:
    DMSoftStudyListView(const platform::CreateContext& context, QWidget* parent);

    void OnUpdate(View* sender, int hint, platform::Payload* payload) override;

private:
    int GetSelectionLevel() const override;
    Elements CollectRows() const override;
    bool IsBesideSelection(const DMDicomTreeElement&) const override { return false; }
    std::vector<std::uint32_t> GetDefaultColumns() const override;
    void SelectMarked(const std::vector<int>& marked) override;
    void SelectFirstStudy();
};
