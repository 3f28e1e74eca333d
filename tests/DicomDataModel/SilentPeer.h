#pragma once

#include <arpa/inet.h>
#include <array>
#include <string>
#include <sys/socket.h>
#include <unistd.h>

namespace test {

// A peer that never says a word: it only has a socket.
class SilentPeer {
public:
    enum Kind {
        Connects,
        Unreachable // does not even answer the first packet, as if its machine were switched off
    };

    explicit SilentPeer(Kind kind = Connects) : listening(socket(AF_INET, SOCK_STREAM, 0)) {
        listen(listening, kind == Connects ? 100 : 0); // on any free port
        socklen_t length = sizeof address;
        getsockname(listening, reinterpret_cast<sockaddr*>(&address), &length);
        inet_pton(AF_INET, "127.0.0.1", &address.sin_addr);
        for (int& caller : callers) {
            caller = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK, 0);
            if (kind == Unreachable) // once its queue is full
                connect(caller, reinterpret_cast<sockaddr*>(&address), sizeof address);
        }
    }
    ~SilentPeer() {
        for (const int caller : callers)
            close(caller);
        close(listening);
    }
    SilentPeer(const SilentPeer&) = delete;
    SilentPeer& operator=(const SilentPeer&) = delete;

    std::string Address() const { return "127.0.0.1:" + std::to_string(ntohs(address.sin_port)); }

private:
    const int listening;
    sockaddr_in address{};
    std::array<int, 3> callers;
};

} // namespace test
