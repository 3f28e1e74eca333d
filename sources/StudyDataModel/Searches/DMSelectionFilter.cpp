#include "StudyDataModel/Searches/DMSelectionFilter.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Searches/DMRelevantStudy.h"
#include "StudyDataModel/Sorting/HasNumber.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

#include <algorithm>

namespace {

// With those of the same day. In a list of certain studies one of them is to be read, and not what was made since. When
// they have gone, the patient's older ones do not take their place.
void SelectMostRecentStudy(const DMDicomTreeElement& patient) {
    const auto* const workList = dynamic_cast<const DMWorkList*>(patient.GetParent());
    std::vector<DMDicomTreeElement*> studies, searchedFor;
    for (const auto& study : patient.GetChildren()) {
        studies.push_back(study.get());
        if (workList && workList->IsSearchedFor(*study))
            searchedFor.push_back(study.get());
    }
    if (workList && workList->IsForCertainStudies() && searchedFor.empty()) {
        for (auto* const study : studies)
            study->SetSelected(false, false, true);
        return;
    }
    const auto newest =
        DMDicomTreeElement::GetElementsWithHighestValue(tag::StudyDate, searchedFor.empty() ? studies : searchedFor);
    const auto getDate = [](const auto* study) { return study->GetAttributeValue(tag::StudyDate).value_or(""); };
    for (auto* const study : studies)
        study->SetSelected(getDate(study) == getDate(newest.front()), false, true);
}

void SelectRelevantStudies(const DMDicomTreeElement& patient) {
    if (!patient.IsSelected())
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Passed tree-element is not selected.\n");
    for (auto* study : DMRelevantStudy::GetInstance().FindRelevantStudies(patient))
        study->SetSelected(true, false, true);
}

} // namespace

DMSelectionFilter DMSelectionFilter::ByNumber(const DMDicomAttribute& number) {
    return DMSelectionFilter(
        number.HasTag(tag::PatientID) ? SelectionType::MostRecentStudy : SelectionType::MatchingStudies, {number});
}

void DMSelectionFilter::ApplySelection(DMDicomTreeElement& element, bool select) const {
    if (!select) {
        element.SetSelected(false, true, true);
        return;
    }
    if (element.GetLevel() == level::Patient && element.GetParent())
        element.GetParent()->SetSelected(false, true, true); // only one patient is selected at a time

    auto* selected = &element;
    if (element.GetLevel() == level::WorkList && type != SelectionType::Element) {
        if (element.GetChildren().empty())
            return;
        element.SetSelected(false, false, true); // until a patient is
        selected = ChoosePatient(dynamic_cast<const DMWorkList&>(element));
        if (!selected)
            return;
    }
    const auto* const workList = dynamic_cast<const DMWorkList*>(selected->GetParent());
    if (keepsStudies && workList && workList->SelectStudiesAgain(*selected))
        return;
    const bool choosesStudies = type != SelectionType::Element && type != SelectionType::Patient;
    if (choosesStudies && selected->GetLevel() == level::Patient)
        SelectStudies(*selected);
    else
        selected->SetSelected(true, true, true);
}

DMDicomTreeElement* DMSelectionFilter::ChoosePatient(const DMWorkList& workList) const {
    auto* const former = workList.FindSelectedPatient();
    if (former && (keys.empty() || keepsStudies))
        return former;
    if (keys.empty())
        return replacesPatient || !workList.HadSelectedPatient()
                   ? workList.GetPatientInDirection(PatientDirection::First)
                   : nullptr;
    auto patients = workList.GetPatients();
    std::erase_if(patients, [this](const auto* patient) {
        return std::ranges::none_of(patient->GetChildren(), [this](const auto& study) { return IsMatching(*study); });
    });
    if (patients.size() == 1)
        return patients.front();
    return replacesPatient ? nullptr : former;
}

void DMSelectionFilter::SelectStudies(DMDicomTreeElement& patient) const {
    if (type == SelectionType::MatchingStudies || type == SelectionType::MatchingStudiesWithPriors) {
        SelectMatchingStudies(patient);
    } else {
        patient.SetSelected(true, true, false);
        SelectMostRecentStudy(patient);
    }
    if (type == SelectionType::MostRecentStudyWithPriors || type == SelectionType::MatchingStudiesWithPriors)
        SelectRelevantStudies(patient);
}

void DMSelectionFilter::SelectMatchingStudies(const DMDicomTreeElement& patient) const {
    for (const auto& study : patient.GetChildren())
        if (IsMatching(*study))
            study->SetSelected(true, true, true);
}

bool DMSelectionFilter::IsMatching(const DMDicomTreeElement& study) const {
    return std::ranges::any_of(keys, [&](const DMDicomAttribute& key) { return HasNumber(study, key); });
}
