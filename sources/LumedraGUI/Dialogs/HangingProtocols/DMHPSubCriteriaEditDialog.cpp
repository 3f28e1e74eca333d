#include "LumedraGUI/Dialogs/HangingProtocols/DMHPSubCriteriaEditDialog.h"

#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/Hanging/DMHangingProtocolMetaModel.h"

DMHPSubCriteriaEditDialog::DMHPSubCriteriaEditDialog(const std::vector<DMCriterium>& conditions, QWidget* parent)
    : CriteriaChoiceDialog(platform::LoadString(text::DefineConditions), DMCriteriumCollection({}, conditions),
                           DMHangingProtocolMetaModel::GetInstance().GetAllTagDefinitions(), parent) {
    SetContent(Row({NewLists(), Column({NewOperatorChoice(), NewValuePlace()})}));
}
