#pragma once

#include <map>
#include <mutex>
#include <string>

namespace archive {

// Where the archive sends objects: AE titles with their addresses, "host:port".
class Peers {
public:
    void Add(const std::string& title, const std::string& address) {
        const std::lock_guard guard(lock);
        addresses[title] = address;
    }

    std::string AddressOf(const std::string& title) const { // empty for a stranger
        const std::lock_guard guard(lock);
        const auto peer = addresses.find(title);
        return peer == addresses.end() ? std::string() : peer->second;
    }

private:
    mutable std::mutex lock;
    std::map<std::string, std::string> addresses;
};

} // namespace archive
