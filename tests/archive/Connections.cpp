#include "archive/Connections.h"

#include <dcmtk/dcmnet/dcmtrans.h>

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

namespace archive {

namespace {

class Connection : public DcmTCPConnection {
public:
    Connection(int socket, Connections& owner) : DcmTCPConnection(socket), all(owner) { all.Add(socket); }
    ~Connection() override { Connection::closeTransportConnection(); }

    ssize_t read(void* buffer, size_t size) override {
        const auto count = DcmTCPConnection::read(buffer, size);
        // Peers that gather small packets wait for each acknowledgement; it is due at once, for every read anew.
        const int on = 1;
        setsockopt(getSocket(), IPPROTO_TCP, TCP_QUICKACK, &on, sizeof on);
        return count;
    }

    void close() override { closeTransportConnection(); }

    void closeTransportConnection() override {
        all.Remove(getSocket());
        DcmTCPConnection::closeTransportConnection();
    }

private:
    Connections& all;
};

} // namespace

DcmTransportConnection* Connections::createConnection(DcmNativeSocketType socket, OFBool) {
    const int on = 1;
    setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    return new Connection(socket, *this);
}

void Connections::Add(int socket) {
    const std::lock_guard guard(lock);
    sockets.insert(socket);
    if (cut)
        shutdown(socket, SHUT_RDWR);
}

void Connections::Remove(int socket) {
    const std::lock_guard guard(lock);
    sockets.erase(socket);
}

void Connections::CutAll() {
    const std::lock_guard guard(lock);
    cut = true;
    for (const int socket : sockets)
        shutdown(socket, SHUT_RDWR);
    ending.notify_all();
}

void Connections::Sleep(std::chrono::milliseconds time) {
    std::unique_lock guard(lock);
    ending.wait_for(guard, time, [this] { return cut; });
}

} // namespace archive
