#pragma once

#include "archive/Archive.h"

#include <atomic>
#include <list>
#include <thread>

namespace archive {

// Lets the peers in, each on a thread of its own, and whoever gives orders through the control socket.
class Server {
public:
    // Port 0 stands for any free one.
    Server(Archive& served, const std::string& address, int port, std::filesystem::path controlSocket);
    ~Server();
    Server(const Server&) = delete;
    Server& operator=(const Server&) = delete;

    int Port() const;
    void Run(); // until the process is asked to end

    // Only Run is to get the signals that end the process. To be called before there is any other thread.
    static void HoldSignals();

private:
    using Serve = void (*)(Archive&, int socket);
    void LetIn(int listener, Serve serve);
    void ForgetFinished();

    struct Visit {
        std::atomic<bool> finished = false;
        std::thread thread;
    };

    Archive& archive;
    const std::filesystem::path controlPath;
    int peers = -1;
    int control = -1;
    std::list<Visit> visits;
};

} // namespace archive
