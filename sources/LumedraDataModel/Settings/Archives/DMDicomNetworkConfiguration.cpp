#include "LumedraDataModel/Settings/Archives/DMDicomNetworkConfiguration.h"

#include "DicomDataModel/Network/DMDicomConnectionPool.h"
#include "LumedraDataModel/Settings/Archives/DMDicomConnectivitySetting.h"
#include "LumedraDataModel/Settings/Archives/DMMwlServerLocationSetting.h"
#include "LumedraDataModel/Settings/DMPermission.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "Platform/Dialogs/MessageBox.h"

bool DMDicomNetworkConfiguration::StartDicomNetwork() {
    isOnAnyPort = false;
    DMDicomConnectivitySetting(connectivity).Load();
    try {
        DMDicomConnectionPool::Instance().ReinitNetwork(connectivity.GetPort(), connectivity.GetAETitle());
        return true;
    } catch (const DMException& exception) {
        platform::ShowMessageBox(exception.GetDescription());
        return false;
    }
}

void DMDicomNetworkConfiguration::StartOnAnyPort() {
    isOnAnyPort = true;
    DMDicomConnectivitySetting(connectivity).Load();
    DMDicomConnectionPool::Instance().ReinitNetwork(0, connectivity.GetAETitle());
}

void DMDicomNetworkConfiguration::SetDicomConnectivity(const DMDicomConnectivityConfiguration& values) {
    connectivity = values;
    if (GetPermission().IsAdministrator())
        RequireSaved(DMDicomConnectivitySetting(connectivity).Save(), "Could not save the DICOM connectivity.\n",
                     false);
}

void DMDicomNetworkConfiguration::LoadMwlServerLocation() {
    DMMwlServerLocationSetting(mwlServerLocation).Load();
}

void DMDicomNetworkConfiguration::SetMwlServerLocation(const DMArchiveLocation& values) {
    mwlServerLocation = values;
    if (GetPermission().IsAdministrator())
        RequireSaved(DMMwlServerLocationSetting(mwlServerLocation).Save(),
                     "Could not save the server of the modality work list.\n", false);
}
