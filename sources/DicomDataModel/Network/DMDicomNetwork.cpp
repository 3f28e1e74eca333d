#include "DicomDataModel/Network/DMDicomNetwork.h"

#include "DicomDataModel/DataSets/DicomStrings.h"
#include "LumedraInfrastructure/Errors/DMException.h"

#include <thread>

namespace {

constexpr std::size_t maximalTitleLength = 19;

struct Identity {
    std::mutex lock;
    int port = 3000;
    std::string aeTitle = "XQZAE";
    std::shared_ptr<DicomListener> listener; // none until somebody needs it, and while the port cannot be had
    bool failureIsTold = false;

    void Listen(int newPort) {
        if (listener != nullptr)
            listener->Stop();
        listener.reset();
        port = newPort;
        listener = std::make_shared<DicomListener>(port);
        port = listener->GetPort();
        failureIsTold = false;
    }
};

Identity& GetIdentity() {
    static Identity identity;
    return identity;
}

// Null when the port cannot be had, which is only told once: it is tried again and again.
std::shared_ptr<DicomListener> GetListener() {
    Identity& identity = GetIdentity();
    const std::lock_guard guard(identity.lock);
    if (identity.listener == nullptr) {
        try {
            identity.Listen(identity.port);
        } catch (const DMException&) {
            if (!std::exchange(identity.failureIsTold, true))
                throw;
        }
    }
    return identity.listener;
}

// Blanks around a title do not belong to it.
std::string_view WithoutBlanks(std::string_view title) {
    title.remove_prefix(std::min(title.find_first_not_of(' '), title.size()));
    return WithoutTrailingSpaces(title);
}

} // namespace

void InitDicomNetwork(int port, std::string_view aeTitle) {
    Identity& identity = GetIdentity();
    const std::lock_guard guard(identity.lock);
    identity.aeTitle = WithoutBlanks(aeTitle).substr(0, maximalTitleLength);
    if (identity.listener != nullptr && port == identity.port)
        return;
    identity.failureIsTold = true; // by this call
    identity.Listen(port);
}

void CheckImagesCanCome() {
    Identity& identity = GetIdentity();
    const std::lock_guard guard(identity.lock);
    if (identity.listener == nullptr)
        identity.Listen(identity.port);
}

int GetListenPort() {
    const std::lock_guard guard(GetIdentity().lock);
    return GetIdentity().port;
}

std::string GetLocalAeTitle() {
    const std::lock_guard guard(GetIdentity().lock);
    return GetIdentity().aeTitle;
}

std::string GetLocalAddress() {
    return "127.0.0.1:" + std::to_string(GetListenPort());
}

DicomCaller WaitForCaller(std::chrono::milliseconds limit, int descriptor) {
    const std::shared_ptr<DicomListener> listener = GetListener();
    if (listener == nullptr) {
        std::this_thread::sleep_for(limit);
        return {};
    }
    return listener->WaitForCaller(limit, descriptor);
}
