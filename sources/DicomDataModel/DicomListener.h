#pragma once

#include <chrono>
#include <vector>

struct pollfd;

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

    // The socket of a peer that has completely asked for an association; -1 when none does so in this time.
    int WaitForCaller(std::chrono::milliseconds limit);

private:
    using Clock = std::chrono::steady_clock;

    struct Caller {
        int socket;
        Clock::time_point since;
        std::size_t awaitedLength; // of what it has to say first
    };
    void TakeNewCaller();
    int HearCallers(const std::vector<pollfd>& states);
    static void AwaitBytes(Caller& caller, std::size_t length);

    const int listening;
    std::vector<Caller> callers;
};
