#include "LumedraGUI/Dialogs/DMHPSubCriteriaEditDialog.h"

#include "Platform/StringTable.h"
#include "Platform/TextIds.h"
#include "StudyDataModel/DMHangingProtocolMetaModel.h"

DMHPSubCriteriaEditDialog::DMHPSubCriteriaEditDialog(const std::vector<DMCriterium>& conditions, QWidget* parent)
    : CriteriaChoiceDialog(platform::LoadString(text::DefineConditions), DMCriteriumCollection({}, conditions),
                           DMHangingProtocolMetaModel::GetInstance().GetAllTagDefinitions(), parent) {
    SetContent(Row({NewLists(), Column({NewOperatorChoice(), NewValuePlace()})}));
}
