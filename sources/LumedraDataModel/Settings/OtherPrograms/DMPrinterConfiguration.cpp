#include "LumedraDataModel/Settings/OtherPrograms/DMPrinterConfiguration.h"

#include <cstdio>

void DMPrinterConfiguration::SetIPAddress(const IPAddress& address) {
    ipAddress.clear();
    for (const int number : address)
        ipAddress += (ipAddress.empty() ? "" : ".") + std::to_string(number & 0xff);
}

std::optional<DMPrinterConfiguration::IPAddress> DMPrinterConfiguration::GetIPAddress() const {
    IPAddress address{};
    auto& [first, second, third, fourth] = address;
    if (std::sscanf(ipAddress.c_str(), "%d.%d.%d.%d", &first, &second, &third, &fourth) != 4)
        return {};
    return address;
}
