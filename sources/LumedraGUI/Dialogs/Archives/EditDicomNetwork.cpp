#include "LumedraGUI/Dialogs/Archives/EditDicomNetwork.h"

#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Settings/Archives/DMDicomNetworkConfiguration.h"
#include "LumedraGUI/Dialogs/Archives/DMConfigureDicomConnectivityDialog.h"
#include "LumedraGUI/Dialogs/Archives/DMMwlServerLocationEditDialog.h"

// When the workstation cannot listen on the port, the user is told, and may choose another one or go back.
void EditDicomConnectivity(DMLumedraDoc& document, QWidget* parent) {
    DMDicomNetworkConfiguration& network = document.GetDicomNetwork();
    const DMDicomConnectivityConfiguration former = network.GetDicomConnectivity();
    DMConfigureDicomConnectivityDialog dialog(former, parent);
    bool isListening = true;
    while (dialog.DoModal() == platform::IDOK) {
        network.SetDicomConnectivity(dialog.GetConfiguration());
        isListening = network.StartDicomNetwork();
        if (isListening)
            return;
    }
    if (isListening)
        return;
    network.SetDicomConnectivity(former);
    network.StartDicomNetwork();
}

void EditWorkListServer(DMLumedraDoc& document, QWidget* parent) {
    DMDicomNetworkConfiguration& network = document.GetDicomNetwork();
    DMMwlServerLocationEditDialog dialog(network.GetMwlServerLocation(), parent);
    if (dialog.DoModal() == platform::IDOK)
        network.SetMwlServerLocation(dialog.GetLocation());
}
