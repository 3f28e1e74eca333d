#pragma once

#include "LumedraGUI/Dialogs/Searches/CriteriaChoiceDialog.h"

class QListWidget;

// Edits which images a viewport of a hanging protocol shows. Each criterium can have conditions.
class DMHPDisplayCriteriaEditDialog : public CriteriaChoiceDialog {
public:
    DMHPDisplayCriteriaEditDialog(const DMCriteriumCollection& criteria, QWidget* parent);

private:
    CriteriumOperator GetFirstOperator(std::uint32_t) const override { return CriteriumOperator::IsEqual; }
    void OnSelected() override;
    void RefreshConditions();
    void SetCondition();
    void RemoveCondition();

    QListWidget* conditions;
};
