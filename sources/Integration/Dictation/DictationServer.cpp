#include "Integration/Dictation/DictationServer.h"

#include "LumedraInfrastructure/Errors/Log.h"

#include <map>
#include <mutex>

namespace {

struct Servers {
    static Servers& Get() {
        static Servers servers;
        return servers;
    }

    std::mutex mutex;
    std::map<std::string, DictationObjectFactory> factories; // by class id
};

} // namespace

void RegisterDictationServer(const std::string& classId, DictationObjectFactory factory) {
    Servers& servers = Servers::Get();
    const std::lock_guard lock(servers.mutex);
    servers.factories[classId] = std::move(factory);
}

namespace dictation {

namespace {

// What a product throws by itself ends nothing but this call.
template <class Work>
auto Guard(const Work& work) {
    try {
        return work();
    } catch (const std::exception& exception) {
        LogTrace(LogLevel::Error, std::string("The dictation system has failed: ") + exception.what());
        throw Failure(unspecified);
    }
}

} // namespace

std::shared_ptr<DictationObject> Create(const std::string& classId) {
    Servers& servers = Servers::Get();
    std::unique_lock lock(servers.mutex);
    const DictationObjectFactory factory = servers.factories[classId];
    lock.unlock();
    if (!factory)
        throw Failure(unknownClass);
    auto object = Guard(factory);
    if (!object)
        throw Failure(unspecified);
    return object;
}

std::int32_t Call(const std::shared_ptr<DictationObject>& object, int method,
                  const std::vector<DictationArgument>& arguments) {
    if (!object)
        throw Failure(noObject);
    const std::int32_t status = Guard([&] { return object->Call(method, arguments); });
    if (status < 0)
        throw Failure(status);
    return status;
}

} // namespace dictation
