#include "archive/Orders/ControlClient.h"

#include <array>
#include <cstring>
#include <stdexcept>
#include <sys/socket.h>
#include <unistd.h>

namespace archive {

std::string GiveOrder(const std::filesystem::path& folder, const std::string& order) {
    const auto address = ControlAddress(ControlPath(folder));
    const int connection = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    std::string reply;
    if (connect(connection, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0 &&
        WriteText(connection, order + "\n"))
        reply = ReadText(connection, false);
    close(connection);
    if (!reply.starts_with("ok\n"))
        throw std::runtime_error(reply.empty() ? "No archive runs in this folder." : reply.substr(3));
    return reply.substr(3);
}

std::filesystem::path ControlPath(const std::filesystem::path& folder) {
    return folder / "control";
}

sockaddr_un ControlAddress(const std::filesystem::path& path) {
    sockaddr_un address{};
    address.sun_family = AF_UNIX;
    if (path.native().size() >= sizeof address.sun_path)
        throw std::invalid_argument("The path of the archive's folder is too long.");
    std::strcpy(address.sun_path, path.c_str());
    return address;
}

bool WriteText(int socket, const std::string& text) {
    for (std::size_t written = 0; written < text.size();) {
        const auto count = send(socket, text.data() + written, text.size() - written, MSG_NOSIGNAL);
        if (count <= 0)
            return false;
        written += static_cast<std::size_t>(count);
    }
    return true;
}

std::string ReadText(int socket, bool onlyLine) {
    std::string text;
    std::array<char, 65536> part;
    for (ssize_t count; (count = read(socket, part.data(), part.size())) > 0;) {
        text.append(part.data(), static_cast<std::size_t>(count));
        if (onlyLine && text.ends_with('\n'))
            break;
    }
    return text;
}

} // namespace archive
