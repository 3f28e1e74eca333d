#include "LumedraGUI/Dialogs/Archives/EditDicomNetwork.h"

#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Settings/Archives/DMDicomConnectivitySetting.h"
#include "LumedraDataModel/Settings/Archives/DMDicomNetworkConfiguration.h"
#include "LumedraDataModel/Settings/DMPermission.h"
#include "LumedraGUI/Dialogs/Archives/DMConfigureDicomConnectivityDialog.h"
#include "LumedraGUI/Dialogs/Archives/DMMwlServerLocationEditDialog.h"

// When the workstation cannot listen on the port, the user is told, and may choose another one or go back. The former
// port is only taken for now, such as by somebody else who has the program open here.
void EditDicomConnectivity(DMLumedraDoc& document, QWidget* parent) {
    DMDicomNetworkConfiguration& network = document.GetDicomNetwork();
    DMDicomConnectivityConfiguration former = network.GetDicomConnectivity();
    if (GetPermission().IsAdministrator()) // others see what holds until the program ends
        DMDicomConnectivitySetting(former).Load();
    DMConfigureDicomConnectivityDialog dialog(former, parent);
    bool isListening = true;
    while (dialog.DoModal() == platform::IDOK) {
        network.SetDicomConnectivity(dialog.GetConfiguration());
        isListening = network.StartDicomNetwork();
        if (isListening || dialog.GetConfiguration().GetPort() == former.GetPort())
            return;
    }
    if (isListening)
        return;
    network.SetDicomConnectivity(former);
    network.StartDicomNetwork();
}

void EditWorkListServer(DMLumedraDoc& document, QWidget* parent) {
    DMDicomNetworkConfiguration& network = document.GetDicomNetwork();
    network.LoadMwlServerLocation();
    DMMwlServerLocationEditDialog dialog(network.GetMwlServerLocation(), parent);
    if (dialog.DoModal() == platform::IDOK)
        network.SetMwlServerLocation(dialog.GetLocation());
}
