#include "archive/Orders/ControlSocket.h"

#include "archive/Orders/ControlClient.h"
#include "archive/Orders/Orders.h"

#include <sys/socket.h>
#include <system_error>
#include <unistd.h>

namespace archive {

int ListenForOrders(const std::filesystem::path& path) {
    std::filesystem::remove(path); // left over from an archive that was killed
    const auto address = ControlAddress(path);
    const int listener = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    if (bind(listener, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0 ||
        listen(listener, SOMAXCONN) != 0)
        throw std::system_error(errno, std::generic_category(), path);
    return listener;
}

void ServeOrder(Archive& archive, int socket) {
    archive.connections.Add(socket);
    std::string reply;
    try {
        reply = "ok\n" + CarryOutOrder(archive, ReadText(socket, true));
    } catch (const std::exception& refusal) {
        reply = std::string("no\n") + refusal.what() + '\n';
    }
    WriteText(socket, reply);
    archive.connections.Remove(socket);
    close(socket);
}

} // namespace archive
