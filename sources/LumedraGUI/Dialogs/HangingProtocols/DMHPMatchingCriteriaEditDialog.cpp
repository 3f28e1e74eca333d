#include "LumedraGUI/Dialogs/HangingProtocols/DMHPMatchingCriteriaEditDialog.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"

namespace {

CriteriumOperator GetOperator(std::uint32_t tag) {
    return tag == tag::BodyPartExamined ? CriteriumOperator::IsEqual : CriteriumOperator::Contains;
}

DMCriteriumCollection WithTheirOperators(DMCriteriumCollection criteria) {
    for (const DMDicomTag* const candidate : DMPACSMetaModel::GetInstance().GetHangingProtocolTags(false))
        if (criteria.HasCriterium(candidate->tag))
            criteria.GetCriteriumByTag(candidate->tag).mOperator = GetOperator(candidate->tag);
    return criteria;
}

} // namespace

DMHPMatchingCriteriaEditDialog::DMHPMatchingCriteriaEditDialog(const DMCriteriumCollection& criteria, QWidget* parent)
    : CriteriaChoiceDialog("Define Matching Criteria", WithTheirOperators(criteria),
                           DMPACSMetaModel::GetInstance().GetHangingProtocolTags(false), parent) {
    SetContent(Row({NewLists(), Column({NewOperatorChoice(), NewValuePlace()})}));
    Enable({5616}, false);
}

CriteriumOperator DMHPMatchingCriteriaEditDialog::GetFirstOperator(std::uint32_t tag) const {
    return GetOperator(tag);
}
