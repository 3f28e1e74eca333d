#pragma once

#include "DicomDataModel/DataSets/DMDicomAttribute.h"
#include "LumedraInfrastructure/Values/DMNamedObject.h"

#include <vector>

class DMDicomTreeElement;
class DMWorkList;

// What a selection filter selects.
enum class SelectionType : int {
    Element = 0,         // with everything below it
    MostRecentStudy = 1, // of those that the work list was searched for
    MostRecentStudyWithPriors = 2,
    MatchingStudies = 3, // any of the keys suffices
    MatchingStudiesWithPriors = 4,
    Patient = 5, // with everything below
};

// Selects elements of the work list after a query has filled it. Applied to the work list, all types but the first
// choose a patient: with keys the only one who has a matching study, as the first in the list may be somebody else;
// without keys the one who was selected before, else the first.
class DMSelectionFilter : public DMNamedObject {
public:
    explicit DMSelectionFilter(SelectionType type = SelectionType::Element, std::vector<DMDicomAttribute> keys = {})
        : type(type), keys(std::move(keys)) {}
    // What the user wants who has typed a number: the study that has it or, of a patient, the most recent one.
    static DMSelectionFilter ByNumber(const DMDicomAttribute& number);

    SelectionType GetType() const { return type; }
    const std::vector<DMDicomAttribute>& GetKeys() const { return keys; }

    // For a list that is asked for once more. The user's next order must not be about somebody else than the patient
    // who was selected before, unless the matching studies are with that one now.
    void ReplaceNoPatient() { replacesPatient = false; }
    // Of this patient the same studies, as long as he has got no new one.
    void KeepStudies() { keepsStudies = true; }

    // Without select, the element and everything below it is deselected.
    void ApplySelection(DMDicomTreeElement& element, bool select) const;

private:
    DMDicomTreeElement* ChoosePatient(const DMWorkList& workList) const; // null for nobody
    void SelectStudies(DMDicomTreeElement& patient) const;
    void SelectMatchingStudies(const DMDicomTreeElement& patient) const;
    bool IsMatching(const DMDicomTreeElement& study) const;

    SelectionType type;
    std::vector<DMDicomAttribute> keys;
    bool replacesPatient = true;
    bool keepsStudies = false;
};
