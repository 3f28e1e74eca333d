#include "DicomDataModel/Network/DMDicomConnectionPool.h"

#include "DicomDataModel/Codecs/DMJpeg2000.h"
#include "DicomDataModel/Discs/DMDicomDirFile.h"
#include "DicomDataModel/Network/DMDicomAssociation.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "DicomDataModel/Network/DMDicomNetwork.h"
#include "LumedraInfrastructure/Errors/Log.h"

#include <thread>

using namespace std::chrono_literals;

namespace {

using Clock = DMDicomConnection::Clock;
using State = DMDicomConnection::State;

// For an archive that has no room for another association at the moment.
constexpr auto busyTime = 30s;
constexpr std::chrono::milliseconds shortestPause = 100ms, longestPause = 500ms; // before it is asked again
constexpr auto idleCheck = 20ms; // meanwhile, for a connection of our own that others have done with

constexpr auto callerTime = 250ms; // short, so that the storage service ends soon when it is told to

std::shared_ptr<DMDicomConnection> CreateConnection(const std::string& address, DicomService service,
                                                    const std::string& aeTitle, DicomConnectionType type,
                                                    int imageQuality) {
    switch (type) {
    case DicomConnectionType::DicomDir:
        LogTrace(LogLevel::Debug, "New Connection");
        return std::make_shared<DMDicomDirFile>(address, service, aeTitle);
    case DicomConnectionType::Archive:
    case DicomConnectionType::Worklist:
        return std::make_shared<DMDicomAssociation>(address, service, aeTitle, type, imageQuality);
    }
    throw DMException(DMDicomErrorCode::ILLEGAL_CALL, "Connection Type not implemented");
}

} // namespace

DMDicomConnectionPool& DMDicomConnectionPool::Instance() {
    static DMDicomConnectionPool pool;
    return pool;
}

DMDicomConnectionPool::DMDicomConnectionPool() {
    RegisterJpeg2000Codec();
}

std::shared_ptr<DMDicomConnection>
DMDicomConnectionPool::GetAssociation(const std::string& address, DicomService service, const std::string& aeTitle,
                                      DicomConnectionType type, int imageQuality, const std::string& sopClassUid,
                                      const std::stop_token& stop) {
    const auto findIdle = [&] {
        const auto found = std::ranges::find_if(connections, [&](const auto& candidate) {
            return candidate->TryReuse(address, service, aeTitle, type, imageQuality, sopClassUid);
        });
        return found == connections.end() ? nullptr : *found;
    };
    std::shared_ptr<DMDicomConnection> idle, connection;
    {
        const std::lock_guard guard(lock);
        LogTrace(LogLevel::Debug, "GetAssociation. Assoc Pool size " + std::to_string(connections.size()));
        if ((idle = findIdle())) {
            LogTrace(LogLevel::Debug, address);
            return idle;
        }
        connection = CreateConnection(address, service, aeTitle, type, imageQuality);
        connections.push_back(connection); // before it is open, so that it can be cancelled
    }
    try {
        const std::stop_callback canceller(stop, [&] { connection->Cancel(); });
        Open(*connection, sopClassUid, [&] {
            const std::lock_guard guard(lock);
            return (idle = findIdle()) != nullptr;
        });
    } catch (const DMException&) {
        Remove(*connection);
        throw;
    } catch (...) {
        Remove(*connection);
        throw DMException(DMDicomErrorCode::ARCHIVE_NOT_FOUND, "Dicom Command Type not implemented");
    }
    if (idle == nullptr)
        return connection;
    Remove(*connection);
    return idle;
}

void DMDicomConnectionPool::Reconnect(DMDicomConnection& connection) {
    Open(connection, {}, [] { return false; });
}

void DMDicomConnectionPool::Open(DMDicomConnection& connection, const std::string& sopClassUid,
                                 const std::function<bool()>& isObsolete) {
    const auto mark = [&](bool isOpening) {
        const std::lock_guard guard(lock);
        if (isOpening)
            opening.insert(&connection);
        else
            opening.erase(&connection);
    };
    mark(true);
    try {
        OpenPatiently(connection, sopClassUid, isObsolete);
    } catch (...) {
        mark(false);
        throw;
    }
    mark(false);
}

// Whether the archive serves us in other connections for the same purpose. Then it is the turn of this one some time.
bool DMDicomConnectionPool::IsServed(const DMDicomConnection& connection) const {
    const std::lock_guard guard(lock);
    return std::ranges::any_of(connections, [&](const auto& other) {
        return !opening.contains(other.get()) && other->GetState() == State::InUse &&
               other->GetAddress() == connection.GetAddress() && other->GetServiceCode() == connection.GetServiceCode();
    });
}

// Waits for an archive that is busy, unless the connection is no longer needed.
void DMDicomConnectionPool::OpenPatiently(DMDicomConnection& connection, const std::string& sopClassUid,
                                          const std::function<bool()>& isObsolete) {
    auto end = Clock::now() + busyTime;
    auto pause = WasBusy(connection) ? longestPause : 0ms; // those who wait already go first, on other machines too
    for (;; pause = std::clamp(2 * pause, shortestPause, longestPause)) {
        for (const auto next = Clock::now() + pause; Clock::now() < next && !connection.IsCancelled();) {
            if (isObsolete())
                return;
            std::this_thread::sleep_for(idleCheck);
        }
        try {
            return connection.Connect(sopClassUid);
        } catch (const DMException& exception) {
            if (IsServed(connection))
                end = Clock::now() + busyTime;
            if (exception.GetErrorCode() != DMDicomErrorCode::ARCHIVE_TIMEOUT || Clock::now() > end)
                throw;
            LogException(LogLevel::Debug, exception);
        }
        if (isObsolete())
            return;
        MakeRoom(connection);
    }
}

bool DMDicomConnectionPool::WasBusy(const DMDicomConnection& connection) const {
    const std::lock_guard guard(lock);
    const auto found = busyArchives.find(connection.GetAddress());
    return found != busyArchives.end() && Clock::now() - found->second < 2 * longestPause;
}

// One that is still held would stay open all the same: it can be used again.
void DMDicomConnectionPool::MakeRoom(const DMDicomConnection& connection) {
    RemoveIf([&](const auto& other, bool isHeld) {
        return !isHeld && other.GetAddress() == connection.GetAddress() && other.GetState() == State::Idle;
    });
    const std::lock_guard guard(lock);
    busyArchives[connection.GetAddress()] = Clock::now();
}

template <class Condition>
void DMDicomConnectionPool::RemoveIf(Condition condition) {
    std::vector<std::shared_ptr<DMDicomConnection>> removed; // closed after the lock is free
    const std::lock_guard guard(lock);
    std::erase_if(connections, [&](auto& connection) {
        const bool isHeld = connection.use_count() > 1;
        if (!condition(*connection, isHeld))
            return false;
        removed.push_back(std::move(connection));
        return true;
    });
}

void DMDicomConnectionPool::Remove(const DMDicomConnection& connection) {
    RemoveIf([&](const auto& listed, bool) { return &listed == &connection; });
}

void DMDicomConnectionPool::ReleaseConnection(DMDicomConnection& connection) {
    connection.Release();
    Remove(connection);
}

void DMDicomConnectionPool::CancelAll() {
    const std::lock_guard guard(lock);
    for (const auto& connection : connections)
        connection->Cancel();
}

void DMDicomConnectionPool::CleanupConnections(bool all) {
    RemoveIf([all](const auto& connection, bool isHeld) {
        return !isHeld && (all || connection.IsExpired() || connection.IsCancelled());
    });
}

std::shared_ptr<DMDicomAssociation> DMDicomConnectionPool::AcceptIncomingAssociation(int descriptor) {
    DicomCaller caller = WaitForCaller(callerTime, descriptor);
    if (caller.socket < 0)
        return nullptr;
    auto association = std::make_shared<DMDicomAssociation>(GetLocalAddress(), DicomService::Incoming,
                                                            ::GetLocalAeTitle(), DicomConnectionType::Archive, 0);
    try {
        association->Accept(std::move(caller));
    } catch (const DMException& exception) {
        LogFaultOfCaller(exception.GetDescription());
        return nullptr;
    }
    const std::lock_guard guard(lock);
    connections.push_back(association);
    return association;
}

void DMDicomConnectionPool::ReinitNetwork(int port, const std::string& aeTitle) {
    if (port != GetListenPort())
        CleanupConnections(true);
    InitDicomNetwork(port, aeTitle);
}

std::size_t DMDicomConnectionPool::GetSize() const {
    const std::lock_guard guard(lock);
    return connections.size();
}
