#pragma once

#include <chrono>
#include <cstddef>
#include <vector>

struct pollfd;

// A peer that asks for an association. Its request has been read from the socket already.
struct DicomCaller {
    int socket = -1;
    std::vector<std::byte> request;
};

// A port that takes calls. It hears each caller out before anybody is bothered with it: those who fall silent must not
// hold up the others, and nonsense must not reach the toolkit.
class DicomListener {
public:
    explicit DicomListener(int port); // 0 for any free one; throws PORT_IN_USE
    ~DicomListener();
    DicomListener(const DicomListener&) = delete;
    DicomListener& operator=(const DicomListener&) = delete;

    int GetPort() const;
    void Stop(); // frees the port at once, also while a thread waits for callers

    // A peer that has completely asked for an association. It has no socket when none does so in this time, or before
    // the descriptor can be read.
    DicomCaller WaitForCaller(std::chrono::milliseconds limit, int descriptor = -1);

private:
    using Clock = std::chrono::steady_clock;

    struct Caller : DicomCaller {
        Clock::time_point since;
        std::size_t awaitedLength; // of what it has to say first
    };
    void TakeNewCaller();
    DicomCaller HearCallers(const std::vector<pollfd>& states);
    static bool Hear(Caller& caller);

    const int listening;
    std::vector<Caller> callers;
};
