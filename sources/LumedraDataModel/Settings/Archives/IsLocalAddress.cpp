#include "LumedraDataModel/Settings/Archives/IsLocalAddress.h"

#include "LumedraInfrastructure/Values/DMLocalIP.h"

#include <arpa/inet.h>

bool IsLocalAddress(const DMArchiveLocation::IPAddress& address) {
    char text[INET_ADDRSTRLEN] = {};
    inet_ntop(AF_INET, address.data(), text, sizeof text);
    for (DMLocalIP addresses; addresses.Next();)
        if (addresses.GetAddress() == text)
            return true;
    return std::string_view(text) == "127.0.0.1";
}
