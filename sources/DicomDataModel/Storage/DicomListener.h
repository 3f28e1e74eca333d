#pragma once

#include <chrono>
#include <cstddef>
#include <string_view>
#include <vector>

struct pollfd;

// A peer that asks for an association. Its request has been read from the socket already.
struct DicomCaller {
    int socket = -1;
    std::vector<std::byte> request;
};

// These may come by the thousand: only the first ones in a minute are written.
void LogFaultOfCaller(std::string_view text);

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
    };
    void TakeNewCallers();
    DicomCaller HearCallers(const std::vector<pollfd>& states);

    const int listening;
    std::vector<Caller> callers; // in the order in which they came
};
