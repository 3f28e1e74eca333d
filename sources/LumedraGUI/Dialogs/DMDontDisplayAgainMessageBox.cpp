#include "LumedraGUI/Dialogs/DMDontDisplayAgainMessageBox.h"

#include "LumedraInfrastructure/DMEasyPersist.h"

#include <QCheckBox>

DMDontDisplayAgainMessageBox::DMDontDisplayAgainMessageBox(std::string subKey, std::string valueName, QWidget* parent)
    : Dialog("Warning", parent), subKey(std::move(subKey)), valueName(std::move(valueName)) {}

void DMDontDisplayAgainMessageBox::SetWarning(platform::FormItems warning) {
    SetContent(Column({Column(warning), New<QCheckBox>(5992, "Don't display this message again")}));
    Bind(5992, isSwitchedOff);
}

int DMDontDisplayAgainMessageBox::DoModal() {
    DWORD isDisabled = 0;
    DMEasyPersist::ReadDWORD(subKey, valueName, isDisabled, true);
    return isDisabled ? platform::IDOK : Dialog::DoModal();
}

// A refused write only means that the user is warned again next time.
void DMDontDisplayAgainMessageBox::OnOK() {
    ReadControls();
    if (isSwitchedOff)
        DMEasyPersist::WriteDWORD(subKey, valueName, true, true);
    EndDialog(platform::IDOK);
}
