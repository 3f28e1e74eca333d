#pragma once

#include "LumedraGUI/Dialogs/Searches/CriteriaChoiceDialog.h"

// Edits the conditions under which a display criterium applies.
class DMHPSubCriteriaEditDialog : public CriteriaChoiceDialog {
public:
    DMHPSubCriteriaEditDialog(const std::vector<DMCriterium>& conditions, QWidget* parent);

private:
    CriteriumOperator GetFirstOperator(std::uint32_t) const override { return CriteriumOperator::IsEqual; }
};
