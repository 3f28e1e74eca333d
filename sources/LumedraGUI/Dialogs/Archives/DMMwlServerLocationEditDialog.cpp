#include "LumedraGUI/Dialogs/Archives/DMMwlServerLocationEditDialog.h"

#include "LumedraDataModel/Settings/DMPermission.h"
#include "LumedraGUI/Dialogs/Common/FieldChecks.h"
#include "Platform/Dialogs/IpAddressEdit.h"
#include "Platform/Dialogs/NumberEdit.h"

#include <QLineEdit>

using platform::IpAddressEdit;

namespace {

constexpr int addressEdit = 5702, portEdit = 5673, aeTitleEdit = 5644;

}

DMMwlServerLocationEditDialog::DMMwlServerLocationEditDialog(const DMArchiveLocation& edited, QWidget* parent)
    : Dialog("Modality Worklist Server Location", parent),
      location(edited),
      port(edited.GetPort()),
      aeTitle(edited.GetAETitle()) {
    QLayout* const fields = Grid({
        {"&IP Address:", New<IpAddressEdit>(addressEdit)},
        {"&Port Number:", New<platform::NumberEdit>(portEdit)},
        {"Application &Entity Title:", New<QLineEdit>(aeTitleEdit)},
    });
    SetContent(Column({fields, Explanation("The address 127.0.0.1 means that there is no such server.")}));
    Control<IpAddressEdit>(addressEdit)->SetAddress(location.GetIPAddress());
    Bind(portEdit, port, 1, 65535);
    Bind(aeTitleEdit, aeTitle);
    if (!GetPermission().IsAdministrator())
        MarkReadOnly();
}

void DMMwlServerLocationEditDialog::OnOK() {
    const auto address = Control<IpAddressEdit>(addressEdit)->GetAddress();
    if (!ReadControls() || !Accept(addressEdit, CheckAddress(address)))
        return;
    DMArchiveLocation server = location;
    server.SetLocationType(ArchiveLocationType::WorklistServer);
    server.SetIPAddress(*address);
    server.SetPort(port);
    server.SetAETitle(aeTitle);
    if (server.IsWorklistServerConfigured() && !Accept(aeTitleEdit, CheckAETitle(aeTitle)))
        return;
    location = server;
    EndDialog(platform::IDOK);
}
