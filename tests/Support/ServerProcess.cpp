#include "Support/ServerProcess.h"

#include "Support/Waiting.h"

#include <arpa/inet.h>
#include <atomic>
#include <csignal>
#include <fcntl.h>
#include <fstream>
#include <netinet/in.h>
#include <set>
#include <sstream>
#include <stdexcept>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

namespace test {

namespace {

std::filesystem::path NewOutputFile(const std::string& name) {
    static std::atomic<int> count = 0;
    return SandboxFolder() / (name + "-" + std::to_string(++count) + ".log");
}

// Between fork and exec only system calls are allowed: other threads may hold any lock.
[[noreturn]] void BecomeProgram(char* const* arguments, const char* folder, const char* output) {
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    const int null = open("/dev/null", O_RDONLY);
    const int file = open(output, O_WRONLY | O_CREAT | O_APPEND, 0600);
    if (dup2(null, STDIN_FILENO) < 0 || dup2(file, STDOUT_FILENO) < 0 || dup2(file, STDERR_FILENO) < 0 ||
        chdir(folder) != 0)
        _exit(126);
    execvp(arguments[0], arguments);
    _exit(127);
}

sockaddr_in Loopback(int port) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    address.sin_port = htons(static_cast<std::uint16_t>(port));
    return address;
}

bool Accepts(int port) {
    const int connection = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const auto address = Loopback(port);
    const bool accepted = connect(connection, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
    close(connection);
    return accepted;
}

} // namespace

ServerProcess::ServerProcess(std::vector<std::string> command, const std::filesystem::path& folder)
    : name(std::filesystem::path(command.at(0)).filename()), outputFile(NewOutputFile(name)) {
    std::vector<char*> arguments;
    for (auto& word : command)
        arguments.push_back(word.data());
    arguments.push_back(nullptr);
    process = fork();
    if (process == 0)
        BecomeProgram(arguments.data(), folder.c_str(), outputFile.c_str());
    if (process < 0)
        Fail("cannot be started");
}

ServerProcess::~ServerProcess() {
    Stop();
}

void ServerProcess::WaitForPort(int port, std::chrono::seconds limit) {
    if (!ProcessEventsUntil([&] { return Accepts(port) || !IsRunning(); }, limit))
        Fail("does not listen on port " + std::to_string(port));
    if (!IsRunning())
        Fail("has ended before it listened");
}

std::string ServerProcess::WaitForLine(const std::string& beginning, std::chrono::seconds limit) {
    std::string found;
    const auto isWritten = [&] {
        std::istringstream lines(Output());
        for (std::string line; std::getline(lines, line) && !lines.eof();) {
            if (line.starts_with(beginning)) {
                found = line;
                return true;
            }
        }
        return false;
    };
    if (!ProcessEventsUntil([&] { return isWritten() || !IsRunning(); }, limit) || (found.empty() && !isWritten()))
        Fail("does not write the line '" + beginning + "'");
    return found;
}

int ServerProcess::WaitForEnd(std::chrono::seconds limit) {
    if (!ProcessEventsUntil([&] { return !IsRunning(); }, limit))
        Fail("does not end");
    return *exitStatus;
}

bool ServerProcess::IsRunning() {
    int status = 0;
    if (!exitStatus && waitpid(process, &status, WNOHANG) == process)
        exitStatus = WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status);
    return !exitStatus;
}

void ServerProcess::Suspend() const {
    kill(process, SIGSTOP);
}

void ServerProcess::Resume() const {
    kill(process, SIGCONT);
}

int ServerProcess::Stop() {
    if (IsRunning())
        kill(process, SIGTERM);
    if (!ProcessEventsUntil([&] { return !IsRunning(); }))
        kill(process, SIGKILL);
    return WaitForEnd();
}

std::string ServerProcess::Output() const {
    std::ostringstream text;
    text << std::ifstream(outputFile).rdbuf();
    return text.str();
}

void ServerProcess::Fail(const std::string& what) const {
    throw std::runtime_error(name + " " + what + ". It wrote:\n" + Output());
}

std::filesystem::path BuiltProgram(const std::string& name) {
    return std::filesystem::read_symlink("/proc/self/exe").parent_path() / name;
}

int FreePort() {
    const int listener = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    auto address = Loopback(0);
    socklen_t length = sizeof address;
    const bool found = bind(listener, reinterpret_cast<sockaddr*>(&address), length) == 0 &&
                       getsockname(listener, reinterpret_cast<sockaddr*>(&address), &length) == 0;
    close(listener);
    if (!found)
        throw std::runtime_error("no free port");
    // Whoever got the last one may not listen there yet, and the system would give it away again.
    static std::set<int> given;
    const int port = ntohs(address.sin_port);
    return given.insert(port).second ? port : FreePort();
}

} // namespace test
