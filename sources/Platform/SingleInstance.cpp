#include "Platform/SingleInstance.h"

#include <QLocalSocket>
#include <QStandardPaths>

#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

namespace platform {

namespace {

constexpr int patience = 200; // milliseconds

QString InRuntimeFolder(const char* name) {
    return QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + '/' + name;
}

QString SocketName() {
    return InRuntimeFolder("lumedra.socket");
}

} // namespace

SingleInstance::SingleInstance()
    : lock(open(InRuntimeFolder("lumedra.lock").toUtf8().constData(), O_CREAT | O_RDWR | O_CLOEXEC, 0600)),
      isFirst(flock(lock, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK) {}

SingleInstance::~SingleInstance() {
    if (lock >= 0)
        close(lock);
}

void SingleInstance::Listen(std::function<void()> onSecondStart) {
    QObject::connect(&server, &QLocalServer::newConnection, &server, [this, onSecondStart] {
        QLocalSocket* const second = server.nextPendingConnection();
        QObject::connect(second, &QLocalSocket::disconnected, second, &QObject::deleteLater);
        onSecondStart();
        second->write("shown");
        second->disconnectFromServer();
    });
    QLocalServer::removeServer(SocketName()); // left by a process that was killed
    server.setSocketOptions(QLocalServer::UserAccessOption);
    server.listen(SocketName());
}

bool SingleInstance::AskFirst() {
    QLocalSocket first;
    first.connectToServer(SocketName());
    return first.waitForConnected(patience) && first.waitForReadyRead(patience);
}

} // namespace platform
