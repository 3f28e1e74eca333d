#include "LumedraGUI/Dialogs/Searches/CriteriaChoiceDialog.h"

#include "DicomDataModel/DataSets/DMDicomTag.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraGUI/Dialogs/Searches/DMSearchFilterListSubDialog.h"
#include "LumedraGUI/Dialogs/Searches/DMSubDialogPredefinedList.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextCase.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/Hanging/DMHangingProtocolMetaModel.h"

#include <QComboBox>

namespace {

constexpr int operatorChoice = 5616;

std::string Join(const std::vector<std::string>& texts, const char* separator) {
    std::string joined;
    for (const std::string& text : texts)
        joined += (joined.empty() ? "" : separator) + text;
    return joined;
}

std::string Describe(const DMCriterium& criterium) {
    const std::string conditions = DescribeCriteria(criterium.GetSubCriteria());
    return DMHangingProtocolMetaModel::GetInstance().GetTagName(criterium.mTag).value_or("") + " [" +
           GetOperatorName(criterium.mOperator) + "] : " + Join(criterium.GetValues(), "\\") +
           (conditions.empty() ? "" : " if " + conditions);
}

} // namespace

std::string DescribeCriteria(const std::vector<DMCriterium>& criteria) {
    std::vector<std::string> texts;
    std::ranges::transform(criteria, std::back_inserter(texts), Describe);
    return Join(texts, " and ");
}

CriteriaChoiceDialog::CriteriaChoiceDialog(const std::string& caption, DMCriteriumCollection criteria,
                                           std::vector<const DMDicomTag*> candidates, QWidget* parent)
    : AttributeChoiceDialog(caption, parent), criteria(std::move(criteria)), candidates(std::move(candidates)) {}

QWidget* CriteriaChoiceDialog::NewOperatorChoice() {
    QWidget* const group = Group("Operator :", operators = New<QComboBox>(operatorChoice));
    std::vector<std::pair<std::string, int>> entries; // codes count from 1
    for (const std::string& name : GetOperatorNames())
        entries.emplace_back(name, static_cast<int>(entries.size()) + 1);
    FillCombo(operatorChoice, entries, 0);
    connect(operators, &QComboBox::activated, this, platform::Guarded([this] {
                if (DMCriterium* const criterium = GetSelectedCriterium())
                    criterium->mOperator = static_cast<CriteriumOperator>(GetChosen(operatorChoice).value());
            }));
    return group;
}

bool CriteriaChoiceDialog::OnInitDialog() {
    ListAttributes(candidates, [this](std::uint32_t tag) {
        const DMCriterium* const criterium = criteria.GetCriterium(tag);
        return criterium ? std::optional(criterium->GetValues()) : std::nullopt;
    });
    return !StartTyping();
}

DMCriterium* CriteriaChoiceDialog::GetSelectedCriterium() {
    return GetSelectedTag() == 0 ? nullptr : &criteria.GetCriteriumByTag(GetSelectedTag());
}

void CriteriaChoiceDialog::OnSelected() {
    const std::uint32_t tag = GetSelectedTag();
    if (tag != 0 && !criteria.HasCriterium(tag))
        criteria.AddCriterium({tag, GetFirstOperator(tag), {}});
    const int chosen = tag == 0 ? 0 : static_cast<int>(GetSelectedCriterium()->mOperator);
    operators->setCurrentIndex(operators->findData(chosen));
}

void CriteriaChoiceDialog::OnOK() {
    if (!CheckValues())
        return;
    ReadValues();
    OfferToRemoveReports();
    EndDialog(platform::IDOK);
}

// A criterium without values would mean nothing.
void CriteriaChoiceDialog::ReadValues() {
    for (const std::uint32_t tag : GetChosenTags()) {
        if (const Values values = GetValues(tag); !values.empty())
            criteria.GetCriteriumByTag(tag).SetValues(values);
        else
            criteria.RemoveCriterium(tag);
    }
}

void CriteriaChoiceDialog::OfferToRemoveReports() {
    if (!criteria.HasCriterium(tag::Modality))
        return;
    DMCriterium& modality = criteria.GetCriteriumByTag(tag::Modality);
    Values images = modality.GetValues();
    const auto isReport = [](const std::string& value) { return platform::ToUpper(value) == "SR"; };
    if (std::erase_if(images, isReport) == 0 ||
        platform::ShowMessageBox({.text = platform::LoadString(text::ReportsNeedNoCriterion),
                                  .buttons = platform::MessageBoxButtons::YesNo}) != platform::IDYES)
        return;
    if (images.empty())
        criteria.RemoveCriterium(tag::Modality);
    else
        modality.SetValues(images);
}

DMSearchFilterSubDialog* CriteriaChoiceDialog::NewForm(std::uint32_t tag, QWidget& place) {
    using List = DMSubDialogPredefinedList;
    switch (tag) {
    case tag::StudyDate:
    case tag::SeriesDate:
        return new List(place, GetRecencyNames(), List::Choice::One);
    case tag::ImagePlane:
        return new List(place, GetPlaneNames(), List::Choice::Several);
    case tag::Modality:
        return new ModalityListSubDialog(place);
    default:
        return new DMSearchFilterListSubDialog(place);
    }
}
