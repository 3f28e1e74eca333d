#include "LumedraGUI/Dialogs/Archives/DMConfigureDicomConnectivityDialog.h"

#include "LumedraDataModel/Settings/DMPermission.h"
#include "LumedraGUI/Dialogs/Common/FieldChecks.h"
#include "Platform/Dialogs/NumberEdit.h"

#include <QLineEdit>

namespace {

constexpr int aeTitleEdit = 5691, portEdit = 5692;

}

DMConfigureDicomConnectivityDialog::DMConfigureDicomConnectivityDialog(const DMDicomConnectivityConfiguration& edited,
                                                                       QWidget* parent)
    : Dialog("Configure DICOM Connectivity", parent),
      configuration(edited),
      aeTitle(edited.GetAETitle()),
      port(edited.GetPort()) {
    QLayout* const fields = Grid({
        {"Lumedra &Application Entity Title:", New<QLineEdit>(aeTitleEdit)},
        {"&Port Number:", New<platform::NumberEdit>(portEdit)},
    });
    std::string explanation = "Archives send images to this title and port. Each archive has to know them, with the "
                              "address of this workstation.";
    if (!GetPermission().IsAdministrator() && !edited.IsReadOnly())
        explanation +=
            "\n\nWhat you change holds until the program ends. Only an administrator of this workstation can "
            "change it for good.";
    SetContent(Column({fields, Explanation(explanation)}));
    Bind(aeTitleEdit, aeTitle);
    Bind(portEdit, port, 1, 65535);
    if (edited.IsReadOnly())
        MarkReadOnly();
}

void DMConfigureDicomConnectivityDialog::OnOK() {
    if (ReadControls() && Accept(aeTitleEdit, CheckAETitle(aeTitle)))
        EndDialog(platform::IDOK);
}

DMDicomConnectivityConfiguration DMConfigureDicomConnectivityDialog::GetConfiguration() const {
    DMDicomConnectivityConfiguration edited = configuration;
    edited.SetAETitle(aeTitle);
    edited.SetPort(port);
    return edited;
}
