#include "DicomDataModel/DMDicomNetwork.h"

#include "DicomDataModel/DMDicomErrorCode.h"
#include "LumedraInfrastructure/DMException.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

using Clock = std::chrono::steady_clock;

constexpr std::size_t maximalTitleLength = 19;
constexpr auto maximalSilence = 30s; // of a peer that has connected

// A port that takes calls, and the callers that have not said a word yet. Those must not hold up the others.
class Listener {
public:
    explicit Listener(int port);
    ~Listener();
    Listener(const Listener&) = delete;
    Listener& operator=(const Listener&) = delete;

    int GetPort() const;
    void Stop() { shutdown(listening, SHUT_RDWR); } // also for a thread that waits; the port is free at once
    int WaitForCaller(std::chrono::milliseconds limit);

private:
    struct Caller {
        int socket;
        Clock::time_point since;
    };
    int TakeSpeakingCaller(const std::vector<pollfd>& states);
    void TakeNewCaller();
    void DropSilentCallers();

    int listening;
    std::vector<Caller> callers;
};

[[noreturn]] void ThrowPortInUse(int port) {
    throw DMException(DMDicomErrorCode::PORT_IN_USE, "The (" + std::to_string(port) +
                                                         ") TCP/IP Port number is in used by other application.\n"
                                                         "Please change the configuration (DICOM Connectivity).");
}

Listener::Listener(int port) : listening(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0)) {
    const int reuse = 1; // of a port whose last connections have just ended
    setsockopt(listening, SOL_SOCKET, SO_REUSEADDR, &reuse, sizeof reuse);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(static_cast<std::uint16_t>(port));
    if (bind(listening, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0 &&
        listen(listening, SOMAXCONN) == 0)
        return;
    close(listening);
    ThrowPortInUse(port);
}

Listener::~Listener() {
    for (const Caller& caller : callers)
        close(caller.socket);
    close(listening);
}

int Listener::GetPort() const {
    sockaddr_in address{};
    socklen_t length = sizeof address;
    getsockname(listening, reinterpret_cast<sockaddr*>(&address), &length);
    return ntohs(address.sin_port);
}

int Listener::WaitForCaller(std::chrono::milliseconds limit) {
    const auto end = Clock::now() + limit;
    do {
        std::vector<pollfd> states;
        for (const Caller& caller : callers)
            states.push_back({caller.socket, POLLIN, 0});
        states.push_back({listening, POLLIN, 0});
        const auto rest = std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now());
        poll(states.data(), states.size(), std::max(0, static_cast<int>(rest.count())));

        if (const int socket = TakeSpeakingCaller(states); socket >= 0)
            return socket;
        if (states.back().revents != 0)
            TakeNewCaller();
        DropSilentCallers();
    } while (Clock::now() < end);
    return -1;
}

int Listener::TakeSpeakingCaller(const std::vector<pollfd>& states) {
    for (std::size_t index = 0; index < callers.size(); ++index)
        if (states[index].revents != 0) {
            const int socket = callers[index].socket;
            callers.erase(callers.begin() + static_cast<std::ptrdiff_t>(index));
            return socket;
        }
    return -1;
}

void Listener::TakeNewCaller() {
    const int socket = accept4(listening, nullptr, nullptr, SOCK_CLOEXEC);
    if (socket >= 0)
        callers.push_back({socket, Clock::now()});
    else
        std::this_thread::sleep_for(10ms); // it has gone again, or this process has too many files open
}

void Listener::DropSilentCallers() {
    std::erase_if(callers, [](const Caller& caller) {
        const bool silent = Clock::now() - caller.since > maximalSilence;
        if (silent)
            close(caller.socket);
        return silent;
    });
}

struct Identity {
    std::mutex lock;
    int port = 3000;
    std::string aeTitle = "XQZAE";
    std::shared_ptr<Listener> listener; // none until somebody needs it, and while the port cannot be had
    bool failureIsTold = false;

    void Listen(int newPort) {
        if (listener != nullptr)
            listener->Stop();
        listener.reset();
        port = newPort;
        listener = std::make_shared<Listener>(port);
        port = listener->GetPort();
        failureIsTold = false;
    }
};

Identity& GetIdentity() {
    static Identity identity;
    return identity;
}

// Null when the port cannot be had, which is only told once: it is tried again and again.
std::shared_ptr<Listener> GetListener() {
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

} // namespace

void InitDicomNetwork(int port, std::string_view aeTitle) {
    Identity& identity = GetIdentity();
    const std::lock_guard guard(identity.lock);
    identity.aeTitle = aeTitle.substr(0, maximalTitleLength);
    if (identity.listener != nullptr && port == identity.port)
        return;
    identity.failureIsTold = true; // by this call
    identity.Listen(port);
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

int WaitForCaller(std::chrono::milliseconds limit) {
    const std::shared_ptr<Listener> listener = GetListener();
    if (listener == nullptr) {
        std::this_thread::sleep_for(limit);
        return -1;
    }
    return listener->WaitForCaller(limit);
}
