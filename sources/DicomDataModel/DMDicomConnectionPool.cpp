#include "DicomDataModel/DMDicomConnectionPool.h"

#include "DicomDataModel/DMDicomAssociation.h"
#include "DicomDataModel/DMDicomDirFile.h"
#include "DicomDataModel/DMDicomErrorCode.h"
#include "DicomDataModel/DMDicomNetwork.h"
#include "DicomDataModel/DMJpeg2000.h"
#include "LumedraInfrastructure/Log.h"

using namespace std::chrono_literals;

namespace {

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
                                      DicomConnectionType type, int imageQuality, const std::string& sopClassUid) {
    std::shared_ptr<DMDicomConnection> connection;
    {
        const std::lock_guard guard(lock);
        LogTrace(LogLevel::Debug, "GetAssociation. Assoc Pool size " + std::to_string(connections.size()));
        for (const auto& candidate : connections)
            if (candidate->TryReuse(address, service, aeTitle, type, imageQuality, sopClassUid)) {
                LogTrace(LogLevel::Debug, address);
                return candidate;
            }
        connection = CreateConnection(address, service, aeTitle, type, imageQuality);
        connections.push_back(connection); // before it is open, so that it can be cancelled
    }
    try {
        connection->Connect(sopClassUid);
        return connection;
    } catch (const DMException&) {
        Remove(*connection);
        throw;
    } catch (...) {
        Remove(*connection);
        throw DMException(DMDicomErrorCode::ARCHIVE_NOT_FOUND, "Dicom Command Type not implemented");
    }
}

void DMDicomConnectionPool::Remove(const DMDicomConnection& connection) {
    const std::lock_guard guard(lock);
    std::erase_if(connections, [&](const auto& listed) { return listed.get() == &connection; });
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
    std::vector<std::shared_ptr<DMDicomConnection>> removed; // closed after the lock is free
    const std::lock_guard guard(lock);
    std::erase_if(connections, [&](auto& connection) {
        const bool isHeld = connection.use_count() > 1;
        if (isHeld || !(all || connection->IsExpired() || connection->IsCancelled()))
            return false;
        removed.push_back(std::move(connection));
        return true;
    });
}

std::shared_ptr<DMDicomAssociation> DMDicomConnectionPool::AcceptIncomingAssociation() {
    const int socket = WaitForCaller(callerTime);
    if (socket < 0)
        return nullptr;
    auto association = std::make_shared<DMDicomAssociation>(GetLocalAddress(), DicomService::Incoming,
                                                            ::GetLocalAeTitle(), DicomConnectionType::Archive, 0);
    association->Accept(socket);
    const std::lock_guard guard(lock);
    connections.push_back(association);
    return association;
}

void DMDicomConnectionPool::ReinitNetwork(int port, const std::string& aeTitle) {
    if (port != GetListenPort())
        CleanupConnections(true);
    InitDicomNetwork(port, aeTitle);
}

std::string DMDicomConnectionPool::GetLocalAeTitle() const {
    return ::GetLocalAeTitle();
}

std::size_t DMDicomConnectionPool::GetSize() const {
    const std::lock_guard guard(lock);
    return connections.size();
}
