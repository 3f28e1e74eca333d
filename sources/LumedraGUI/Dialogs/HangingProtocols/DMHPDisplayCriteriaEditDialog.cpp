#include "LumedraGUI/Dialogs/HangingProtocols/DMHPDisplayCriteriaEditDialog.h"

#include "LumedraGUI/Dialogs/HangingProtocols/DMHPSubCriteriaEditDialog.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/Hanging/DMHangingProtocolMetaModel.h"

#include <QListWidget>
#include <QPushButton>

namespace {

constexpr int setButton = 5626, removeButton = 5834;

} // namespace

DMHPDisplayCriteriaEditDialog::DMHPDisplayCriteriaEditDialog(const DMCriteriumCollection& criteria, QWidget* parent)
    : CriteriaChoiceDialog(platform::LoadString(text::DefineDisplayCriteria), criteria,
                           DMHangingProtocolMetaModel::GetInstance().GetAllTagDefinitions(), parent) {
    QLayout* const lists = NewLists();
    QWidget* const operators = NewOperatorChoice();
    QWidget* const values = NewValuePlace();
    conditions = New<QListWidget>(5709);
    conditions->setSelectionMode(QAbstractItemView::NoSelection);
    conditions->setFocusPolicy(Qt::NoFocus);
    conditions->setWordWrap(true);
    conditions->setFixedHeight(4 * conditions->fontMetrics().lineSpacing());
    QLayout* const buttons =
        Row({New<QPushButton>(setButton, "&Set Condition"), New<QPushButton>(removeButton, "&Remove Condition")});
    QWidget* const group = Group(5902, "Condition selected DICOM Tag:", Column({conditions, buttons}));
    SetContent(Row({lists, Column({operators, values, group})}));
    OnClick(setButton, [this] { SetCondition(); });
    OnClick(removeButton, [this] { RemoveCondition(); });
}

void DMHPDisplayCriteriaEditDialog::OnSelected() {
    CriteriaChoiceDialog::OnSelected();
    RefreshConditions();
}

void DMHPDisplayCriteriaEditDialog::RefreshConditions() {
    const DMCriterium* const criterium = GetSelectedCriterium();
    conditions->clear();
    if (criterium)
        for (const DMCriterium& condition : criterium->GetSubCriteria())
            conditions->addItem(QString::fromStdString(DescribeCriteria({condition})));
    Enable({setButton}, criterium != nullptr);
    Enable({removeButton}, conditions->count() > 0);
}

void DMHPDisplayCriteriaEditDialog::SetCondition() {
    DMCriterium& criterium = *GetSelectedCriterium();
    DMHPSubCriteriaEditDialog dialog(criterium.GetSubCriteria(), this);
    if (dialog.DoModal() != platform::IDOK || dialog.GetCriteria().GetCriteria().empty())
        return;
    criterium.SetSubCriteria(dialog.GetCriteria().GetCriteria());
    RefreshConditions();
}

void DMHPDisplayCriteriaEditDialog::RemoveCondition() {
    GetSelectedCriterium()->SetSubCriteria({});
    RefreshConditions();
}
