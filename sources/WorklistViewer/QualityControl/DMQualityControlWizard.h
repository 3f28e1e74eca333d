#pragma once

#include "WorklistViewer/QualityControl/Actions/DMQCAction.h"

class DMLumedraDoc;
class DMQCActionEdit;

// Leads the user through an action: he completes it, sees what it will change, and has it carried out. Meanwhile the
// work list has to stay as it is.
class DMQualityControlWizard {
public:
    DMQualityControlWizard(DMQCAction& action, DMLumedraDoc& document) : action(action), document(document) {}

    // Returns when all is over. Throws when the user may not do it, or another wizard is at work.
    void Execute();

private:
    std::string DescribePeople() const; // when they are several
    void LetUserComplete();
    void LetUserEdit(DMQCActionEdit& edit);
    bool IsStillRight(DMQCActionEdit& edit, const DMDicomAttributesContainer& values);
    bool FindOwnersAgain();    // false: the archive has not told, and the user knows that
    bool IsChangedElsewhere(); // and the user knows that
    bool CarryOut();           // false: the archive has refused it, and may do it when it is asked again
    void ShowWhatIsThere();

    DMQCAction& action;
    DMLumedraDoc& document;
    DMQCAction::Owners owners;        // when the user began
    DMQCAction::Owners presentOwners; // when he had confirmed the change
    bool isWorkListOutdated = false;
};
