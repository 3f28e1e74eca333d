#include "DicomDataModel/DicomListener.h"

#include "DicomDataModel/AssociationRequestPdu.h"
#include "DicomDataModel/DMDicomErrorCode.h"
#include "LumedraInfrastructure/Log.h"

#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

constexpr auto maximalTime = 30s;                    // for a caller to say what it wants
constexpr std::size_t maximalRequestLength = 262144; // with all 128 presentation contexts they have some 30000 bytes

[[noreturn]] void ThrowPortInUse(int port) {
    throw DMException(DMDicomErrorCode::PORT_IN_USE, "The (" + std::to_string(port) +
                                                         ") TCP/IP Port number is in used by other application.\n"
                                                         "Please change the configuration (DICOM Connectivity).");
}

// Without taking it from the socket.
std::vector<std::byte> Peek(int socket, std::size_t length) {
    std::vector<std::byte> bytes(length);
    const ssize_t count = recv(socket, bytes.data(), length, MSG_PEEK | MSG_DONTWAIT);
    bytes.resize(static_cast<std::size_t>(std::max<ssize_t>(count, 0)));
    return bytes;
}

} // namespace

DicomListener::DicomListener(int port) : listening(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0)) {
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

int DicomListener::WaitForCaller(std::chrono::milliseconds limit) {
    const auto end = Clock::now() + limit;
    do {
        std::vector<pollfd> states;
        for (const Caller& caller : callers)
            states.push_back({caller.socket, POLLIN, 0});
        states.push_back({listening, POLLIN, 0});
        const auto rest = std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now());
        poll(states.data(), states.size(), std::max(0, static_cast<int>(rest.count())));

        if (const int socket = HearCallers(states); socket >= 0)
            return socket;
        if (states.back().revents != 0)
            TakeNewCaller();
    } while (Clock::now() < end);
    return -1;
}

void DicomListener::TakeNewCaller() {
    Caller caller{accept4(listening, nullptr, nullptr, SOCK_CLOEXEC), Clock::now()};
    if (caller.socket < 0) {
        std::this_thread::sleep_for(10ms); // it has gone again, or this process has too many files open
        return;
    }
    AwaitBytes(caller, pduHeadLength);
    callers.push_back(caller);
}

// From now on the socket is only ready when it has so many bytes, or no more will come.
void DicomListener::AwaitBytes(Caller& caller, std::size_t length) {
    caller.awaitedLength = length;
    const int mark = static_cast<int>(length);
    setsockopt(caller.socket, SOL_SOCKET, SO_RCVLOWAT, &mark, sizeof mark);
}

int DicomListener::HearCallers(const std::vector<pollfd>& states) {
    int complete = -1;
    std::size_t index = 0;
    std::erase_if(callers, [&](Caller& caller) {
        const bool isReady = states[index++].revents != 0;
        if (complete >= 0 || (!isReady && Clock::now() - caller.since < maximalTime))
            return false;
        const auto bytes = Peek(caller.socket, caller.awaitedLength);
        const std::size_t length = bytes.size() < pduHeadLength ? 0 : GetPduLength(bytes);
        if (isReady && bytes.size() == pduHeadLength && length > pduHeadLength && length <= maximalRequestLength) {
            AwaitBytes(caller, length);
            return false;
        }
        if (isReady && IsAssociationRequest(bytes)) {
            AwaitBytes(caller, 1);
            complete = caller.socket;
            return true;
        }
        if (!bytes.empty())
            LogTrace(LogLevel::Error, "CSTORE Server: receive association fails. The caller does not speak DICOM.");
        close(caller.socket);
        return true;
    });
    return complete;
}
