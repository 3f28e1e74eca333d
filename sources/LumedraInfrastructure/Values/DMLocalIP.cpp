#include "LumedraInfrastructure/Values/DMLocalIP.h"

#include <arpa/inet.h>
#include <ifaddrs.h>

// The interfaces are asked, because the host's name often stands for a loopback address only.
DMLocalIP::DMLocalIP() {
    ifaddrs* list = nullptr;
    if (getifaddrs(&list) != 0)
        return;
    for (const auto* entry = list; entry; entry = entry->ifa_next) {
        if (!entry->ifa_addr || entry->ifa_addr->sa_family != AF_INET)
            continue;
        const auto address = reinterpret_cast<const sockaddr_in*>(entry->ifa_addr)->sin_addr;
        const bool isLoopback = ntohl(address.s_addr) >> 24 == IN_LOOPBACKNET;
        char text[INET_ADDRSTRLEN];
        if (!isLoopback && inet_ntop(AF_INET, &address, text, sizeof text))
            addresses.emplace_back(text);
    }
    freeifaddrs(list);
}

bool DMLocalIP::Next() {
    if (position == addresses.size())
        return false;
    ++position;
    return true;
}
