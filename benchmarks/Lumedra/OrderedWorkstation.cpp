#include "OrderedWorkstation.h"

#include "LumedraDataModel/Settings/Archives/DMDicomNetworkConfiguration.h"
#include "ObedientUser.h"
#include "Platform/Windows/Application.h"
#include "Support/Sandbox.h"

#include <csignal>
#include <fcntl.h>
#include <fstream>
#include <sstream>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

void MoveTo(const std::filesystem::path& home) {
    setenv("HOME", home.c_str(), 1); // for settings, notes of unfinished work and the log
    setenv("LUMEDRA_SYSTEM_FOLDER", (home / "system").c_str(), 1);
    std::filesystem::create_directories(home / "system");
    std::filesystem::current_path(home);
    const int output = open("output", O_WRONLY | O_CREAT | O_APPEND, 0600);
    dup2(output, STDOUT_FILENO);
    dup2(output, STDERR_FILENO);
}

int RunWorkstation(int number, const ArchiveAddress& archive, int socket) {
    char name[] = "lumedra";
    char* arguments[] = {name, nullptr};
    int count = 1;
    platform::Application application(count, arguments);
    DMDicomNetworkConfiguration().SetDicomConnectivity({"READER" + std::to_string(number), 3000 + number});
    ObedientUser user(socket);
    return RunProgram(application, archive, [&](DMLumedraApp& app) { user.Serve(app); });
}

} // namespace

OrderedWorkstation::OrderedWorkstation(int number, ArchiveAddress archive)
    : number(number),
      archive(std::move(archive)),
      home(test::SandboxFolder() / ("workstation-" + std::to_string(number))) {
    Start();
}

OrderedWorkstation::~OrderedWorkstation() {
    Kill();
    close(socket);
}

void OrderedWorkstation::Start() {
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0 || (process = fork()) < 0)
        throw std::runtime_error("A workstation cannot be started.");
    if (process == 0) {
        prctl(PR_SET_PDEATHSIG, SIGKILL);
        close(ends[0]);
        MoveTo(home);
        std::exit(RunWorkstation(number, archive, ends[1]));
    }
    close(ends[1]);
    socket = ends[0];
    heard.clear();
}

void OrderedWorkstation::Kill() {
    if (process > 0)
        kill(process, SIGKILL);
}

void OrderedWorkstation::Order(const std::string& order) {
    const std::string line = order + '\n';
    send(socket, line.data(), line.size(), MSG_NOSIGNAL); // one that has ended says so
}

std::optional<std::string> OrderedWorkstation::Listen() {
    char text[4096];
    ssize_t size = 0;
    while (socket >= 0 && (size = recv(socket, text, sizeof text, MSG_DONTWAIT)) > 0)
        heard.append(text, static_cast<std::size_t>(size));
    if (const auto end = heard.find('\n'); end != heard.npos) {
        const std::string line = heard.substr(0, end);
        heard.erase(0, end + 1);
        return line;
    }
    if (socket < 0 || size < 0)
        return {};
    close(std::exchange(socket, -1));
    int status = 0;
    waitpid(std::exchange(process, 0), &status, 0);
    return "ended " + std::to_string(WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status));
}

std::string OrderedWorkstation::GetOutput() const {
    std::ostringstream text;
    text << std::ifstream(home / "output").rdbuf();
    return text.str();
}
