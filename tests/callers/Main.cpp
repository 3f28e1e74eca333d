#include "DicomDataModel/RawDicom.h"

#include <arpa/inet.h>
#include <chrono>
#include <iostream>
#include <poll.h>
#include <random>
#include <sys/socket.h>
#include <unistd.h>
#include <vector>

using namespace std::chrono_literals;

namespace {

constexpr const char* usage = R"(practice-callers PORT COUNT
So many callers at once to a port of this machine, until it is ended. None has an image that anybody waits for: some are
silent, others stop in the middle, do nothing with their association, call somebody else, talk nonsense or send 10 KB
of an image in a second. Who is sent away calls again after some seconds.
)";

using Clock = std::chrono::steady_clock;

constexpr auto breath = 1s; // between two things that a caller says

// What is said in turn. The last one is repeated, unless it is empty.
using Speech = std::vector<std::string>;

std::string RequestFor(const std::string& calledTitle) {
    const auto context = [](char id, const std::string& sopClass) {
        return test::Item(0x20, std::string{id, 0, 0, 0} + test::Item(0x30, sopClass) +
                                    test::Item(0x40, "1.2.840.10008.1.2"));
    };
    return test::Request(test::Item(0x10, "1.2.840.10008.3.1.1.1") + context(1, "1.2.840.10008.1.1") +
                             context(3, "1.2.840.10008.5.1.4.1.1.2") +
                             test::Item(0x50, test::Item(0x51, std::string("\0\0\x40\0", 4)) + test::Item(0x52, "1.2")),
                         calledTitle);
}

std::vector<Speech> MakeSpeeches() {
    constexpr int store = 0x0001, echo = 0x0030;
    const std::string request = RequestFor("XQZAE");
    const std::string image = test::Packet(3, test::Fragment::Dataset, std::string(10'000, '\0'));
    return {
        {""},
        {request.substr(0, request.size() / 2), ""},
        {request, ""},
        {RequestFor("SOMEBODY"), test::Packet(1, test::Fragment::LastOfCommand, test::Command(echo, false))},
        {"GET / HTTP/1.1\r\n\r\n", ""},
        {request, test::Packet(3, test::Fragment::LastOfCommand, test::Command(store, true)), image},
    };
}

class Caller {
public:
    Caller(const sockaddr_in& address, const Speech& speech) : address(address), speech(speech) {}

    int GetSocket() const { return connection; } // -1 while it does not call

    void Act() {
        if (Clock::now() < next)
            return;
        next = Clock::now() + breath;
        if (connection < 0)
            Call();
        const std::string& words = speech[std::min(said, speech.size() - 1)];
        if (words.empty() || send(connection, words.data(), words.size(), MSG_NOSIGNAL | MSG_DONTWAIT) >= 0)
            ++said;
    }

    void Listen() {
        char answer[1000];
        const ssize_t count = recv(connection, answer, sizeof answer, MSG_DONTWAIT);
        if (count > 0 || (count < 0 && errno == EAGAIN))
            return;
        close(connection);
        connection = -1;
        static std::minstd_rand random;
        next = Clock::now() + std::uniform_int_distribution(2000, 8000)(random) * 1ms;
    }

private:
    void Call() {
        said = 0;
        connection = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK, 0);
        connect(connection, reinterpret_cast<const sockaddr*>(&address), sizeof address);
    }

    const sockaddr_in& address;
    const Speech& speech;
    int connection = -1;
    std::size_t said = 0;
    Clock::time_point next;
};

} // namespace

int main(int argc, char** argv) {
    if (argc != 3) {
        std::cerr << usage;
        return 2;
    }
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    address.sin_port = htons(static_cast<std::uint16_t>(std::stoi(argv[1])));

    const std::vector<Speech> speeches = MakeSpeeches();
    std::vector<Caller> callers;
    for (std::size_t i = 0; i < std::stoul(argv[2]); ++i)
        callers.emplace_back(address, speeches[i % speeches.size()]);
    for (std::vector<pollfd> states(callers.size());;) {
        std::ranges::transform(callers, states.begin(), [](Caller& caller) {
            caller.Act();
            return pollfd{caller.GetSocket(), POLLIN, 0};
        });
        poll(states.data(), states.size(), 20);
        for (std::size_t i = 0; i < callers.size(); ++i)
            if (states[i].revents != 0)
                callers[i].Listen();
    }
}
