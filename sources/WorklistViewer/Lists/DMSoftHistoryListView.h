#pragma once

#include "WorklistViewer/Lists/DMDicomAttributesListView.h"

// All studies of the selected patient.
class DMSoftHistoryListView : public DMDicomAttributesListView {
    Q_OBJECT

public:
    DMSoftHistoryListView(const platform::CreateContext& context, QWidget* parent);

private:
    bool AcceptsChangeHint(int changedLevel) const override { return GetLevel() <= changedLevel; }
    std::vector<std::uint32_t> LoadColumnTags() const override;
};
