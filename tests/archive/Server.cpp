#include "archive/Server.h"

#include "archive/Association.h"
#include "archive/Orders/ControlSocket.h"

#include <arpa/inet.h>
#include <csignal>
#include <netinet/in.h>
#include <poll.h>
#include <sys/signalfd.h>
#include <sys/socket.h>
#include <system_error>
#include <unistd.h>

namespace archive {

namespace {

sigset_t EndSignals() {
    sigset_t signals;
    sigemptyset(&signals);
    sigaddset(&signals, SIGTERM);
    sigaddset(&signals, SIGINT);
    return signals;
}

int ListenForPeers(const std::string& address, int port) {
    sockaddr_in name{};
    name.sin_family = AF_INET;
    name.sin_port = htons(static_cast<std::uint16_t>(port));
    const int listener = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const int on = 1;
    setsockopt(listener, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    if (inet_pton(AF_INET, address.c_str(), &name.sin_addr) != 1 ||
        bind(listener, reinterpret_cast<const sockaddr*>(&name), sizeof name) != 0 || listen(listener, SOMAXCONN) != 0)
        throw std::system_error(errno, std::generic_category(), address + ":" + std::to_string(port));
    return listener;
}

} // namespace

void Server::HoldSignals() {
    const auto signals = EndSignals();
    pthread_sigmask(SIG_BLOCK, &signals, nullptr);
    std::signal(SIGPIPE, SIG_IGN); // a peer that has gone shows as a failed write
}

Server::Server(Archive& served, const std::string& address, int port, std::filesystem::path controlSocket)
    : archive(served),
      controlPath(std::move(controlSocket)),
      peers(ListenForPeers(address, port)),
      control(ListenForOrders(controlPath)) {}

Server::~Server() {
    close(peers);
    close(control);
    std::error_code ignored;
    std::filesystem::remove(controlPath, ignored);
}

int Server::Port() const {
    sockaddr_in name{};
    socklen_t size = sizeof name;
    getsockname(peers, reinterpret_cast<sockaddr*>(&name), &size);
    return ntohs(name.sin_port);
}

void Server::Run() {
    const auto endSignals = EndSignals();
    const int signals = signalfd(-1, &endSignals, SFD_CLOEXEC);
    std::array<pollfd, 3> waiting{{{signals, POLLIN, 0}, {peers, POLLIN, 0}, {control, POLLIN, 0}}};
    while (waiting[0].revents == 0) {
        poll(waiting.data(), waiting.size(), -1);
        ForgetFinished();
        if (waiting[1].revents != 0)
            LetIn(peers, Association::Serve);
        if (waiting[2].revents != 0)
            LetIn(control, ServeOrder);
    }
    close(signals);
    archive.connections.CutAll();
    for (auto& visit : visits)
        visit.thread.join();
}

void Server::LetIn(int listener, Serve serve) {
    const int socket = accept4(listener, nullptr, nullptr, SOCK_CLOEXEC);
    if (socket < 0)
        return; // it has gone again
    auto& visit = visits.emplace_back();
    visit.thread = std::thread([this, &visit, serve, socket] {
        serve(archive, socket);
        visit.finished = true;
    });
}

void Server::ForgetFinished() {
    for (auto& visit : visits)
        if (visit.finished)
            visit.thread.join();
    std::erase_if(visits, [](const Visit& visit) { return !visit.thread.joinable(); });
}

} // namespace archive
