#include "LumedraDataModel/Settings/Archives/DMDicomConnectivitySetting.h"

#include "LumedraDataModel/Settings/DMPermission.h"
#include "StudyDataModel/Searches/DMDicomConnectivityConfiguration.h"

void DMDicomConnectivitySetting::ExchangeMembers(DMRegistryRecord& record) {
    std::string aeTitle = configuration.GetAETitle();
    int port = configuration.GetPort();
    const bool hasTitle = record.Exchange("Application Entity Title", aeTitle);
    const bool hasPort = record.Exchange("Port Number", port, 0, 65535);
    if (record.IsLoading() && (hasTitle || hasPort)) {
        configuration.SetAETitle(aeTitle);
        configuration.SetPort(port);
        configuration.SetReadOnly(!GetPermission().IsAdministrator());
    }
}
