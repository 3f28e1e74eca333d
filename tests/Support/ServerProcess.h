#pragma once

#include "Support/Sandbox.h"

#include <chrono>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

namespace test {

// A program as a child of this process: a server that the tests talk to, or a tool that they call. It ends with this
// object, and with the thread that started it, whatever happens to the tests.
class ServerProcess {
public:
    // The command's first word is looked up on the PATH. The program runs in the folder, by default the current one.
    explicit ServerProcess(std::vector<std::string> command, const std::filesystem::path& folder = ".");
    ~ServerProcess();
    ServerProcess(const ServerProcess&) = delete;
    ServerProcess& operator=(const ServerProcess&) = delete;

    // These wait for a condition, not for a time. Past the limit, or when the program ends before, they throw a
    // std::runtime_error that holds what the program wrote.
    void WaitForPort(int port, std::chrono::seconds limit = std::chrono::seconds(30));
    std::string WaitForLine(const std::string& beginning, std::chrono::seconds limit = std::chrono::seconds(30));
    int
    WaitForEnd(std::chrono::seconds limit = std::chrono::seconds(60)); // answers the exit status, -signal when killed

    bool IsRunning();
    void Suspend() const; // it answers nobody any more, though its connections stay
    void Resume() const;
    int Stop(); // asks the program to end and waits for it; answers as WaitForEnd

    std::string Output() const; // what it has written so far, standard output and errors together

private:
    [[noreturn]] void Fail(const std::string& what) const;

    std::string name;
    std::filesystem::path outputFile;
    int process = -1;
    std::optional<int> exitStatus;
};

// One of our own programs, which are built into the folder of the test programs.
std::filesystem::path BuiltProgram(const std::string& name);

// A port of this machine that nobody listens on, for servers that cannot choose one themselves.
int FreePort();

} // namespace test
