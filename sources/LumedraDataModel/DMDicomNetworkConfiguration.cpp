#include "LumedraDataModel/DMDicomNetworkConfiguration.h"

#include "DicomDataModel/DMDicomConnectionPool.h"
#include "LumedraDataModel/Settings/DMDicomConnectivitySetting.h"
#include "LumedraDataModel/Settings/DMMwlServerLocationSetting.h"
#include "LumedraDataModel/Settings/DMPermission.h"
#include "LumedraInfrastructure/DMEasyPersist.h"
#include "LumedraInfrastructure/DMException.h"
#include "Platform/MessageBox.h"

bool DMDicomNetworkConfiguration::StartDicomNetwork() {
    DMDicomConnectivitySetting(connectivity).Load();
    try {
        DMDicomConnectionPool::Instance().ReinitNetwork(connectivity.GetPort(), connectivity.GetAETitle());
        return true;
    } catch (const DMException& exception) {
        platform::ShowMessageBox(exception.GetDescription());
        return false;
    }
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
