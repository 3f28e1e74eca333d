#include "LumedraDataModel/Settings/Archives/DMMwlServerLocationSetting.h"

#include "StudyDataModel/Searches/DMArchiveLocation.h"

void DMMwlServerLocationSetting::ExchangeMembers(DMRegistryRecord& record) {
    struct {
        std::string host;
        int port = 0;
        std::string aeTitle;
    } stored; // what is not stored is empty: half of another server's address helps nobody
    if (!record.IsLoading())
        stored = {location.GetHostAddress(), location.GetPort(), location.GetAETitle()};

    record.Exchange("IP address", stored.host);
    record.Exchange("Port Number", stored.port, 0, 65535);
    record.Exchange("Application Entity Title", stored.aeTitle);

    if (record.IsLoading()) {
        location.SetHostAddress(stored.host);
        location.SetPort(stored.port);
        location.SetAETitle(stored.aeTitle);
        location.SetLocationType(ArchiveLocationType::WorklistServer);
    }
}
