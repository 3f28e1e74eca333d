#pragma once

#include "LumedraGUI/Dialogs/Searches/AttributeChoiceDialog.h"
#include "StudyDataModel/Hanging/DMCriteriumCollection.h"

class QComboBox;

// "StudyDate [IsEqual] : MostRecent and Modality [Contains] : CT\MR"; empty without any.
std::string DescribeCriteria(const std::vector<DMCriterium>& criteria);

// Base of the dialogs for the criteria of hanging protocols: besides its values each attribute has an operator that
// compares them. Criteria for attributes that can't be chosen stay as they are.
class CriteriaChoiceDialog : public AttributeChoiceDialog {
public:
    const DMCriteriumCollection& GetCriteria() const { return criteria; } // after OK what the user wants

protected:
    CriteriaChoiceDialog(const std::string& caption, DMCriteriumCollection criteria,
                         std::vector<const DMDicomTag*> candidates, QWidget* parent);

    QWidget* NewOperatorChoice(); // to be laid out by the derived class
    bool OnInitDialog() override;
    void OnOK() override;
    void OnSelected() override;
    DMCriterium* GetSelectedCriterium(); // null when none is selected

    virtual CriteriumOperator GetFirstOperator(std::uint32_t tag) const = 0; // of a new criterium

private:
    DMSearchFilterSubDialog* NewForm(std::uint32_t tag, QWidget& place) override;
    void OnRemoved(std::uint32_t tag) override { criteria.RemoveCriterium(tag); }
    void ReadValues();
    void OfferToRemoveReports();

    DMCriteriumCollection criteria;
    const std::vector<const DMDicomTag*> candidates;
    QComboBox* operators = nullptr;
};
