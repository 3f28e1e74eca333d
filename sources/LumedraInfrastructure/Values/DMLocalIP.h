#pragma once

#include <string>
#include <vector>

// The IPv4 addresses under which others reach this computer, one after the other:
// for (DMLocalIP addresses; addresses.Next();) use(addresses.GetAddress());
class DMLocalIP {
public:
    DMLocalIP();

    bool Next(); // false when there is no further address
    const std::string& GetAddress() const { return addresses.at(position - 1); } // after Next, such as "10.0.0.7"

private:
    std::vector<std::string> addresses;
    std::size_t position = 0;
};
