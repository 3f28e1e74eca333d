#pragma once

#include <QVariantList>

#include <chrono>
#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace platform {

// A method that other programs can call. Types are D-Bus signatures: "s" a text, "i" a number, "" nothing.
struct DBusMethod {
    std::string name;
    std::string inputs;
    std::string outputs;
    // Runs on the user-interface thread. Without a handler the method is accepted and answers 0 and empty texts.
    std::function<QVariantList(const QVariantList& inputs)> handler = {};
    // Callers give up after 25 s. When the handler takes longer, because the user has a question to answer, they hear
    // this in time.
    QVariantList lateAnswer = {};
    std::chrono::milliseconds answerTime = std::chrono::seconds(23);
};

// An object on the session bus. Its interface has the name of the service.
class DBusService {
public:
    DBusService(std::string name, std::string path, std::vector<DBusMethod> methods);
    ~DBusService();

    bool Start(); // false: there is no bus, or another program has the name

    // Calls that come while the program cannot serve them yet wait, and are answered in turn. Those whose callers have
    // given up by then are not carried out.
    void Hold();
    void Release();

private:
    class Object;

    std::string name;
    std::string path;
    std::unique_ptr<Object> object;
};

// Lets the bus start the program when somebody calls the service. Both answer whether the file could be changed.
bool RegisterDBusService(const std::string& name, const std::string& program);
bool UnregisterDBusService(const std::string& name);

} // namespace platform
