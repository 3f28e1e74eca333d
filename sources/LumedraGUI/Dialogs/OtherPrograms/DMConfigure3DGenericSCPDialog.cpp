#include "LumedraGUI/Dialogs/OtherPrograms/DMConfigure3DGenericSCPDialog.h"

#include "LumedraGUI/Dialogs/Common/FieldChecks.h"
#include "Platform/Dialogs/NumberEdit.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

#include <QPushButton>

namespace {

constexpr int executableEdit = 5653, browseButton = 5522, portEdit = 5673, aeTitleEdit = 5644;

}

DMConfigure3DGenericSCPDialog::DMConfigure3DGenericSCPDialog(const DMGenericScpConfiguration& edited, QWidget* parent)
    : Dialog("Configure 3D Generic SCP", parent), configuration(edited) {
    QLayout* const fields = Grid({
        {"E&xecutable:", New<QLineEdit>(executableEdit), New<QPushButton>(browseButton, "&Browse...")},
        {"&Port Number:", New<platform::NumberEdit>(portEdit)},
        {"Application &Entity Title:", New<QLineEdit>(aeTitleEdit)},
    });
    SetContent(Column({fields, Explanation("The program is started with this port, and gets the images by DICOM under "
                                           "this title.")}));
    constexpr int lettersOfPath = 40;
    Control(executableEdit)->setMinimumWidth(lettersOfPath * fontMetrics().averageCharWidth());
    Bind(executableEdit, configuration.executable);
    Bind(portEdit, configuration.port);
    Bind(aeTitleEdit, configuration.aeTitle);
    OnClick(browseButton, [this] {
        BrowseInto(executableEdit, platform::FileDialogKind::OpenFile, platform::LoadString(text::BrowseExecutable));
    });
}

void DMConfigure3DGenericSCPDialog::OnOK() {
    if (ReadControls() && Accept(executableEdit, CheckProgram(configuration.executable)) &&
        Accept(portEdit, CheckPort(configuration.port)) && Accept(aeTitleEdit, CheckAETitle(configuration.aeTitle)))
        EndDialog(platform::IDOK);
}
