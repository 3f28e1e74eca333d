#pragma once

#include "WorklistViewer/QualityControl/DMQCAction.h"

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
    bool IsPatientClear(const DMQCAction::Owners& owners) const;
    bool Prepare(); // false: the user does not want it
    bool PrepareEdit(DMQCActionEdit& edit);
    bool IsStillRight(DMQCActionEdit& edit, const DMDicomAttributesContainer& values);
    bool FindOwnersAgain(); // false: the archive has not told, and the user knows that
    void CarryOut();
    void ShowWhatIsThere();

    DMQCAction& action;
    DMLumedraDoc& document;
    DMQCAction::Owners presentOwners; // when the user had confirmed the change
};
