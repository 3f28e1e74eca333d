#include "LumedraGUI/Dialogs/Archives/EditDicomNetwork.h"

#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Settings/Archives/DMDicomConnectivitySetting.h"
#include "LumedraDataModel/Settings/Archives/DMDicomNetworkConfiguration.h"
#include "LumedraDataModel/Settings/Archives/DMMwlServerLocationSetting.h"
#include "LumedraDataModel/Settings/DMPermission.h"
#include "LumedraGUI/Dialogs/Archives/DMConfigureDicomConnectivityDialog.h"
#include "LumedraGUI/Dialogs/Archives/DMMwlServerLocationEditDialog.h"
#include "LumedraGUI/Dialogs/Common/OthersChange.h"

// When the workstation cannot listen on the port, the user is told, and may choose another one or go back. The former
// port is only taken for now, such as by somebody else who has the program open here.
void EditDicomConnectivity(DMLumedraDoc& document, QWidget* parent) {
    DMDicomNetworkConfiguration& network = document.GetDicomNetwork();
    DMDicomConnectivityConfiguration former = network.GetDicomConnectivity();
    DMDicomConnectivitySetting stored(former);
    SeenMachineSettings seen(stored.GetName());
    if (GetPermission().IsAdministrator()) // others see what holds until the program ends
        stored.Load();
    DMConfigureDicomConnectivityDialog dialog(former, parent);
    bool isListening = true;
    while (dialog.DoModal() == platform::IDOK && !HaveOthersStored(seen, dialog.windowTitle().toStdString())) {
        network.SetDicomConnectivity(dialog.GetConfiguration());
        seen.Remember();
        isListening = network.StartDicomNetwork();
        if (isListening || dialog.GetConfiguration().GetPort() == former.GetPort())
            return;
    }
    if (isListening)
        return;
    if (!seen.HaveChanged())
        network.SetDicomConnectivity(former);
    network.StartDicomNetwork();
}

void EditWorkListServer(DMLumedraDoc& document, QWidget* parent) {
    DMDicomNetworkConfiguration& network = document.GetDicomNetwork();
    DMArchiveLocation former = network.GetMwlServerLocation();
    const SeenMachineSettings seen(DMMwlServerLocationSetting(former).GetName());
    network.LoadMwlServerLocation();
    DMMwlServerLocationEditDialog dialog(network.GetMwlServerLocation(), parent);
    if (dialog.DoModal() == platform::IDOK && !HaveOthersStored(seen, dialog.windowTitle().toStdString()))
        network.SetMwlServerLocation(dialog.GetLocation());
}
