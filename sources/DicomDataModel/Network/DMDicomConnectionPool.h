#pragma once

#include "DicomDataModel/Network/DMDicomConnection.h"

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <stop_token>
#include <string>
#include <vector>

class DMDicomAssociation;

// All open connections of the program. One that is idle is used again for the next request of the same kind, and closed
// when there is none for a while. Nobody waits for the pool while it waits for the network.
class DMDicomConnectionPool {
public:
    static DMDicomConnectionPool& Instance();

    // A connection in use, opened for this purpose or taken over from an earlier request. Give it back by SetIdle. An
    // archive that is busy gets time: this throws ARCHIVE_TIMEOUT when it is not enough. A stop cancels it all.
    std::shared_ptr<DMDicomConnection> GetAssociation(const std::string& address, DicomService service,
                                                      const std::string& aeTitle, DicomConnectionType type,
                                                      int imageQuality, const std::string& sopClassUid = {},
                                                      const std::stop_token& stop = {});
    void Reconnect(DMDicomConnection& connection);         // for the same service, with the same patience
    void ReleaseConnection(DMDicomConnection& connection); // ends it and forgets it; it may also come from elsewhere
    void CancelAll();                                      // everything that is in use
    void CleanupConnections(bool all);                     // closes those that nobody needs, or all that nobody holds

    // An association that a peer has opened; null when none does so for a moment, or when the descriptor can be read.
    std::shared_ptr<DMDicomAssociation> AcceptIncomingAssociation(int descriptor = -1);

    // Throws PORT_IN_USE when another program listens on the port.
    void ReinitNetwork(int port, const std::string& aeTitle);

    std::size_t GetSize() const;

private:
    DMDicomConnectionPool();
    void Open(DMDicomConnection& connection, const std::string& sopClassUid, const std::function<bool()>& isObsolete);
    void OpenPatiently(DMDicomConnection& connection, const std::string& sopClassUid,
                       const std::function<bool()>& isObsolete);
    bool IsServed(const DMDicomConnection& connection) const;
    bool WasBusy(const DMDicomConnection& connection) const;
    void MakeRoom(const DMDicomConnection& connection); // at its archive
    template <class Condition>
    void RemoveIf(Condition condition);
    void Remove(const DMDicomConnection& connection);

    mutable std::mutex lock;
    std::vector<std::shared_ptr<DMDicomConnection>> connections;              // in the order they were opened
    std::set<const DMDicomConnection*> opening;                               // those of them that are not open yet
    std::map<std::string, DMDicomConnection::Clock::time_point> busyArchives; // by address: when they last said so
};
