#include "Platform/System/SingleInstance.h"

#include <QCryptographicHash>
#include <QLocalSocket>
#include <QStandardPaths>

#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

namespace platform {

namespace {

constexpr int patience = 200; // milliseconds

// Programs with different settings do not know each other, as an installed workstation and one for practice.
QString InRuntimeFolder(const char* ending) {
    const QByteArray settings = QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation).toUtf8();
    const QByteArray number = QCryptographicHash::hash(settings, QCryptographicHash::Sha256).toHex().first(12);
    return QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + "/lumedra-" + number + ending;
}

QString SocketName() {
    return InRuntimeFolder(".socket");
}

} // namespace

void NameRuntimeFolder() {
    const auto usualHandler = qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString&) {});
    qputenv("XDG_RUNTIME_DIR", QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation).toUtf8());
    qInstallMessageHandler(usualHandler);
}

SingleInstance::SingleInstance()
    : lock(open(InRuntimeFolder(".lock").toUtf8().constData(), O_CREAT | O_RDWR | O_CLOEXEC, 0600)) {
    IsFirst();
}

SingleInstance::~SingleInstance() {
    if (lock >= 0)
        close(lock);
}

bool SingleInstance::IsFirst() {
    return flock(lock, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK;
}

void SingleInstance::Listen(std::function<bool()> onSecondStart) {
    QObject::connect(&server, &QLocalServer::newConnection, &server, [this, onSecondStart] {
        QLocalSocket* const second = server.nextPendingConnection();
        QObject::connect(second, &QLocalSocket::disconnected, second, &QObject::deleteLater);
        if (onSecondStart())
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
