#include "LumedraGUI/Dialogs/Reports/DMDontDisplayAgainMessageBox.h"

#include "LumedraInfrastructure/Settings/SingleSettings.h"

#include <QCheckBox>

DMDontDisplayAgainMessageBox::DMDontDisplayAgainMessageBox(Setting hide, QWidget* parent)
    : Dialog("Warning", parent), hide(hide) {}

void DMDontDisplayAgainMessageBox::SetWarning(platform::FormItems warning) {
    SetContent(Column({Column(warning), New<QCheckBox>(5992, "Don't display this message again")}));
    Bind(5992, isSwitchedOff);
}

int DMDontDisplayAgainMessageBox::DoModal(bool hasSpecialReason) {
    return ReadNumber(hide) != 0 && !hasSpecialReason ? platform::IDOK : Dialog::DoModal();
}

// A refused write only means that the user is warned again next time.
void DMDontDisplayAgainMessageBox::OnOK() {
    ReadControls();
    if (isSwitchedOff)
        WriteNumber(hide, true);
    EndDialog(platform::IDOK);
}
