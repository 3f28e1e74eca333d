#include "DicomDataModel/Storage/DicomListener.h"

#include "DicomDataModel/Network/AssociationRequestPdu.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "DicomDataModel/Network/DicomSocket.h"
#include "LumedraInfrastructure/Errors/Log.h"

#include <cerrno>
#include <cstdio>
#include <fstream>
#include <netinet/in.h>
#include <poll.h>
#include <pwd.h>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

constexpr auto maximalTime = 30s;           // for a caller to say what it wants
constexpr std::size_t maximalCallers = 200; // who do so at once
constexpr int maximalFaults = 10;           // that are logged in a minute

// Who listens on the port, as the kernel lists it: "1: 00000000:0BB8 00000000:0000 0A 0:0 0:0 0 USER ...".
std::optional<uid_t> FindListeningUser(int port) {
    constexpr unsigned listening = 0x0A;
    for (const char* const list : {"/proc/net/tcp", "/proc/net/tcp6"}) {
        std::ifstream file(list);
        for (std::string line; std::getline(file, line);) {
            unsigned localPort = 0, state = 0, user = 0;
            if (std::sscanf(line.c_str(), "%*d: %*[^:]:%x %*s %x %*s %*s %*s %u", &localPort, &state, &user) == 3 &&
                state == listening && localPort == static_cast<unsigned>(port))
                return user;
        }
    }
    return std::nullopt;
}

[[noreturn]] void ThrowNoPort(int port, int reason) {
    if (reason == EACCES)
        throw DMException(
            DMDicomErrorCode::PORT_IN_USE,
            "Only administrators of this machine may use port " + std::to_string(port) +
                ".\nPlease choose one above 1023 (DICOM Connectivity), and enter it in the archives, too.");
    if (const auto user = FindListeningUser(port); user && *user != geteuid()) {
        const passwd* const account = getpwuid(*user);
        throw DMException(DMDicomErrorCode::PORT_IN_USE,
                          "Another user of this machine" + (account ? std::string(", ") + account->pw_name + "," : "") +
                              " has Lumedra open, or another program on port " + std::to_string(port) +
                              ".\nArchives cannot send images to you until it is closed there.");
    }
    throw DMException(DMDicomErrorCode::PORT_IN_USE, "The (" + std::to_string(port) +
                                                         ") TCP/IP Port number is in used by other application.\n"
                                                         "Please change the configuration (DICOM Connectivity).");
}

} // namespace

void LogFaultOfCaller(std::string_view text) {
    static std::mutex lock;
    static std::chrono::steady_clock::time_point minute;
    static int faults = 0;
    const std::lock_guard guard(lock);
    if (const auto now = std::chrono::steady_clock::now(); faults == 0 || now - minute > 1min) {
        minute = now;
        faults = 0;
    }
    if (++faults <= maximalFaults)
        LogTrace(LogLevel::Error, text);
    if (faults == maximalFaults)
        LogTrace(LogLevel::Error, "What else callers do wrong in this minute is not logged.");
}

DicomListener::DicomListener(int port) : listening(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0)) {
    const int reuse = 1; // of a port whose last connections have just ended
    setsockopt(listening, SOL_SOCKET, SO_REUSEADDR, &reuse, sizeof reuse);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(static_cast<std::uint16_t>(port));
    if (bind(listening, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0 &&
        listen(listening, SOMAXCONN) == 0)
        return;
    const int reason = errno;
    close(listening);
    ThrowNoPort(port, reason);
}

DicomListener::~DicomListener() {
    for (const Caller& caller : callers)
        close(caller.socket);
    close(listening);
}

int DicomListener::GetPort() const {
    sockaddr_in address{};
    socklen_t length = sizeof address;
    getsockname(listening, reinterpret_cast<sockaddr*>(&address), &length);
    return ntohs(address.sin_port);
}

void DicomListener::Stop() {
    shutdown(listening, SHUT_RDWR);
}

DicomCaller DicomListener::WaitForCaller(std::chrono::milliseconds limit, int descriptor) {
    const auto end = Clock::now() + limit;
    bool isDisturbed = false;
    do {
        std::vector<pollfd> states{{listening, POLLIN, 0}, {descriptor, POLLIN, 0}};
        for (const Caller& caller : callers)
            states.push_back({caller.socket, POLLIN, 0});
        const auto rest = std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now());
        poll(states.data(), states.size(), std::max(0, static_cast<int>(rest.count())));

        if (DicomCaller caller = HearCallers(states); caller.socket >= 0)
            return caller;
        if (states[0].revents != 0)
            TakeNewCallers();
        isDisturbed = states[1].revents != 0;
    } while (Clock::now() < end && !isDisturbed);
    return {};
}

void DicomListener::TakeNewCallers() {
    for (std::size_t i = 0; i < maximalCallers / 4; ++i) { // then the others are heard again
        const int socket = accept4(listening, nullptr, nullptr, SOCK_CLOEXEC);
        if (socket < 0 && errno != EAGAIN)
            std::this_thread::sleep_for(10ms); // this process has too many files open
        if (socket < 0)
            return;
        if (callers.size() == maximalCallers) {
            close(callers.front().socket);
            callers.erase(callers.begin());
        }
        callers.push_back({{socket, {}}, Clock::now()});
    }
}

DicomCaller DicomListener::HearCallers(const std::vector<pollfd>& states) {
    DicomCaller complete;
    auto state = states.end() - std::ssize(callers);
    std::erase_if(callers, [&](Caller& caller) {
        const bool isReady = state++->revents != 0;
        if (complete.socket >= 0 || (!isReady && Clock::now() - caller.since < maximalTime))
            return false;
        const PduState request = isReady ? HearPdu(caller.socket, caller.request) : PduState::Lost;
        if (request == PduState::Incomplete)
            return false;
        if (request == PduState::Complete && IsAssociationRequest(caller.request)) {
            complete = std::move(caller);
            return true;
        }
        if (!caller.request.empty())
            LogFaultOfCaller("CSTORE Server: receive association fails. The caller does not speak DICOM.");
        close(caller.socket);
        return true;
    });
    return complete;
}
