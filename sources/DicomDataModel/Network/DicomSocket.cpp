#include "DicomDataModel/Network/DicomSocket.h"

#include "DicomDataModel/Network/AssociationRequestPdu.h"

#include <fcntl.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>

using namespace std::chrono_literals;

namespace {

constexpr auto interruptionCheck = 20ms; // how late an interruption may be noticed
constexpr auto longestPause = 60s;       // of a peer in the middle of a message, or one that takes nothing in

constexpr std::size_t maximalPduLength = 262144; // 128 presentation contexts may have some 120000 bytes

void SetOption(int socket, int level, int option, int value) {
    setsockopt(socket, level, option, &value, sizeof value); // only makes things better: a failure does not matter
}

// The peer has most likely delayed its next small packet until the last one is acknowledged. The system forgets this
// option by itself.
void AcknowledgeAtOnce(int socket) {
    SetOption(socket, IPPROTO_TCP, TCP_QUICKACK, 1);
}

} // namespace

PduState HearPdu(int socket, std::vector<std::byte>& pdu) {
    std::array<std::byte, 65536> buffer;
    for (;;) {
        const std::size_t length = pdu.size() < pduHeadLength ? pduHeadLength : GetPduLength(pdu);
        if (length > maximalPduLength)
            return PduState::Lost;
        if (pdu.size() >= pduHeadLength && pdu.size() == length)
            return PduState::Complete;
        const ssize_t count = recv(socket, buffer.data(), std::min(length - pdu.size(), buffer.size()), MSG_DONTWAIT);
        if (count <= 0)
            return count < 0 && errno == EAGAIN ? PduState::Incomplete : PduState::Lost;
        AcknowledgeAtOnce(socket);
        pdu.insert(pdu.end(), buffer.begin(), buffer.begin() + count);
    }
}

bool DicomSocketControl::WaitFor(short events, Clock::duration limit) const {
    const auto end = Clock::now() + limit;
    while (!interrupted) {
        const auto rest = std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now());
        pollfd state{socket, events, 0};
        if (poll(&state, 1,
                 static_cast<int>(std::clamp<std::chrono::milliseconds>(rest, 0ms, interruptionCheck).count())) > 0)
            return true;
        if (rest <= 0ms)
            break;
    }
    errno = ETIMEDOUT;
    return false;
}

bool DicomSocketControl::HasUnreadData() const {
    char byte;
    return recv(socket, &byte, 1, MSG_PEEK | MSG_DONTWAIT) >= 0 || errno != EAGAIN;
}

bool DicomSocketControl::WaitForPdu(Clock::duration limit) {
    const auto end = Clock::now() + limit;
    while (HearPdu(socket, received) == PduState::Incomplete) {
        const auto rest = std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now());
        pollfd state{socket, POLLIN, 0};
        if (rest <= 0ms || poll(&state, 1, static_cast<int>(rest.count())) <= 0)
            return false;
    }
    return true;
}

DicomSocket::DicomSocket(DcmNativeSocketType socket, std::shared_ptr<DicomSocketControl> newControl)
    : DcmTCPConnection(socket), control(std::move(newControl)) {
    control->socket = socket;
    fcntl(socket, F_SETFD, FD_CLOEXEC); // not for the programs that we start
    SetOption(socket, IPPROTO_TCP, TCP_NODELAY, 1);
    // A peer whose machine has gone is noticed after two minutes, and earlier when we have told it something.
    SetOption(socket, SOL_SOCKET, SO_KEEPALIVE, 1);
    SetOption(socket, IPPROTO_TCP, TCP_KEEPIDLE, 60);
    SetOption(socket, IPPROTO_TCP, TCP_KEEPINTVL, 10);
    SetOption(socket, IPPROTO_TCP, TCP_KEEPCNT, 6);
    SetOption(socket, IPPROTO_TCP, TCP_USER_TIMEOUT, static_cast<int>(std::chrono::milliseconds(longestPause).count()));
}

DicomSocket::~DicomSocket() {
    control->socket = -1;
}

ssize_t DicomSocket::read(void* buffer, size_t length) {
    if (auto& received = control->received; !received.empty()) {
        const auto end = received.begin() + std::min(std::ssize(received), static_cast<ssize_t>(length));
        std::copy(received.begin(), end, static_cast<std::byte*>(buffer));
        const ssize_t count = end - received.begin();
        received.erase(received.begin(), end);
        return count;
    }
    while (!control->interrupted) {
        const ssize_t count = recv(getSocket(), buffer, length, MSG_DONTWAIT);
        if (count >= 0) {
            AcknowledgeAtOnce(getSocket());
            return count;
        }
        if (errno != EINTR && (errno != EAGAIN || !control->WaitFor(POLLIN, longestPause)))
            return -1;
    }
    errno = ECANCELED;
    return -1;
}

// All or nothing, as the toolkit expects.
ssize_t DicomSocket::write(void* buffer, size_t length) {
    const char* data = static_cast<const char*>(buffer);
    for (size_t written = 0; written < length;) {
        const ssize_t count = send(getSocket(), data + written, length - written, MSG_DONTWAIT | MSG_NOSIGNAL);
        if (count >= 0)
            written += static_cast<size_t>(count);
        else if (errno != EINTR && (errno != EAGAIN || !control->WaitFor(POLLOUT, longestPause)))
            return -1;
    }
    return static_cast<ssize_t>(length);
}

OFBool DicomSocket::networkDataAvailable(int seconds) {
    return !control->received.empty() || control->WaitFor(POLLIN, std::chrono::seconds(seconds));
}
