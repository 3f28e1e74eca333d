#include "Platform/System/DBusService.h"

#include "Platform/Commands/HandlerGuard.h"

#include <QDBusConnection>
#include <QDBusConnectionInterface>
#include <QDBusMessage>
#include <QDBusVirtualObject>
#include <QDeadlineTimer>
#include <QDir>
#include <QSaveFile>
#include <QStandardPaths>
#include <QTimer>
#include <QXmlStreamWriter>

#include <algorithm>
#include <chrono>
#include <utility>

namespace platform {

namespace {

QVariantList GetEmptyAnswer(const std::string& outputs) {
    QVariantList answer;
    for (const char type : outputs)
        answer.append(type == 's' ? QVariant(QString()) : QVariant(0));
    return answer;
}

void DescribeArguments(QXmlStreamWriter& xml, const std::string& types, const char* direction) {
    for (const char type : types) {
        xml.writeEmptyElement("arg");
        xml.writeAttribute("type", QString(QChar(type)));
        xml.writeAttribute("direction", direction);
    }
}

QString GetServiceFile(const std::string& name) {
    return QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/dbus-1/services/" +
           QString::fromStdString(name) + ".service";
}

// The bus watches only folders that were there when it began.
void TellBus() {
    QDBusConnection::sessionBus().call(QDBusMessage::createMethodCall("org.freedesktop.DBus", "/org/freedesktop/DBus",
                                                                      "org.freedesktop.DBus", "ReloadConfig"));
}

} // namespace

class DBusService::Object : public QDBusVirtualObject {
public:
    Object(const std::string& interface, std::vector<DBusMethod> methods)
        : interface(QString::fromStdString(interface)), methods(std::move(methods)) {}

    QString introspect(const QString&) const override {
        QString text;
        QXmlStreamWriter xml(&text);
        xml.writeStartElement("interface");
        xml.writeAttribute("name", interface);
        for (const DBusMethod& method : methods) {
            xml.writeStartElement("method");
            xml.writeAttribute("name", QString::fromStdString(method.name));
            DescribeArguments(xml, method.inputs, "in");
            DescribeArguments(xml, method.outputs, "out");
            xml.writeEndElement();
        }
        xml.writeEndElement();
        return text;
    }

    bool handleMessage(const QDBusMessage& message, const QDBusConnection& connection) override {
        if (!message.interface().isEmpty() && message.interface() != interface)
            return false;
        if (isHeld)
            waiting.push_back({message, connection, QDeadlineTimer(callersPatience)});
        else
            Answer(message, connection);
        return true;
    }

    void Hold() { isHeld = true; }

    void Release() {
        isHeld = false;
        for (const WaitingCall& call : std::exchange(waiting, {})) {
            const bool isAwaited = !call.end.hasExpired() &&
                                   call.connection.interface()->isServiceRegistered(call.message.service()).value();
            if (isAwaited)
                Answer(call.message, call.connection);
            else
                call.connection.send(call.message.createErrorReply(QDBusError::TimedOut, "The program was not ready."));
        }
    }

private:
    struct WaitingCall {
        QDBusMessage message;
        QDBusConnection connection;
        QDeadlineTimer end;
    };

    static constexpr std::chrono::seconds callersPatience{20}; // they wait for 25

    void Answer(const QDBusMessage& message, const QDBusConnection& connection) const {
        const auto method = std::ranges::find(methods, message.member().toStdString(), &DBusMethod::name);
        if (method == methods.end()) {
            connection.send(message.createErrorReply(QDBusError::UnknownMethod, "No such method."));
            return;
        }
        bool isAnswered = false;
        const auto send = [&](const QDBusMessage& answer) {
            if (!std::exchange(isAnswered, true))
                connection.send(answer);
        };
        QTimer end;
        end.callOnTimeout([&] { send(message.createReply(method->lateAnswer)); });
        if (!method->lateAnswer.isEmpty())
            end.start(method->answerTime);
        send(Call(*method, message));
    }

    static QDBusMessage Call(const DBusMethod& method, const QDBusMessage& message) {
        if (message.signature().toStdString() != method.inputs)
            return message.createErrorReply(QDBusError::InvalidArgs,
                                            "Expected arguments: " + QString::fromStdString(method.inputs));
        QVariantList answer = GetEmptyAnswer(method.outputs);
        if (method.handler && !RunGuarded([&] { answer = method.handler(message.arguments()); }))
            return message.createErrorReply(QDBusError::Failed, "The call failed.");
        return message.createReply(answer);
    }

    QString interface;
    std::vector<DBusMethod> methods;
    bool isHeld = false;
    std::vector<WaitingCall> waiting;
};

DBusService::DBusService(std::string serviceName, std::string objectPath, std::vector<DBusMethod> methods)
    : name(std::move(serviceName)),
      path(std::move(objectPath)),
      object(std::make_unique<Object>(name, std::move(methods))) {}

DBusService::~DBusService() {
    QDBusConnection bus = QDBusConnection::sessionBus();
    bus.unregisterService(QString::fromStdString(name));
    bus.unregisterObject(QString::fromStdString(path));
}

bool DBusService::Start() {
    QDBusConnection bus = QDBusConnection::sessionBus();
    return bus.registerVirtualObject(QString::fromStdString(path), object.get()) &&
           bus.registerService(QString::fromStdString(name));
}

void DBusService::Hold() {
    object->Hold();
}

void DBusService::Release() {
    object->Release();
}

bool RegisterDBusService(const std::string& name, const std::string& program) {
    const QString path = GetServiceFile(name);
    QDir().mkpath(QFileInfo(path).path());
    QSaveFile file(path);
    if (!file.open(QIODevice::WriteOnly))
        return false;
    // The bus reads the command as a shell would, but runs none.
    QString quoted = QString::fromStdString(program);
    quoted.replace("'", "'\\''");
    file.write(("[D-BUS Service]\nName=" + QString::fromStdString(name) + "\nExec='" + quoted + "'\n").toUtf8());
    const bool isWritten = file.commit();
    TellBus();
    return isWritten;
}

bool UnregisterDBusService(const std::string& name) {
    const QString path = GetServiceFile(name);
    const bool isGone = !QFile::exists(path) || QFile::remove(path);
    TellBus();
    return isGone;
}

} // namespace platform
