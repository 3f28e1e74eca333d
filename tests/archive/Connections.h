#pragma once

#include <dcmtk/config/osconfig.h>
#include <dcmtk/dcmnet/dcmlayer.h>

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <set>

namespace archive {

// All open connections of the archive, incoming and outgoing. When the archive ends it cuts them, which wakes every
// thread that waits for a peer.
class Connections : public DcmTransportLayer {
public:
    DcmTransportConnection* createConnection(DcmNativeSocketType socket, OFBool secure) override;

    void Add(int socket);
    void Remove(int socket); // before it is closed: its number may be another connection's right after

    void CutAll(); // and each that comes later
    // Waits for the time given, or until the connections are cut.
    void Sleep(std::chrono::milliseconds time);

private:
    std::mutex lock;
    std::condition_variable ending;
    std::set<int> sockets;
    bool cut = false;
};

} // namespace archive
