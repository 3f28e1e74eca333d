#pragma once

#include "LumedraGUI/Dialogs/Searches/CriteriaChoiceDialog.h"

// Edits for which studies a hanging protocol is meant. How an attribute is compared is not up to the user.
class DMHPMatchingCriteriaEditDialog : public CriteriaChoiceDialog {
public:
    DMHPMatchingCriteriaEditDialog(const DMCriteriumCollection& criteria, QWidget* parent);

private:
    CriteriumOperator GetFirstOperator(std::uint32_t tag) const override;
};
