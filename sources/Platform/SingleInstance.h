#pragma once

#include <QLocalServer>

#include <functional>

namespace platform {

// Lets a user run the program once with the same settings. A second start asks the first to come to the front, and
// ends.
class SingleInstance {
public:
    SingleInstance();
    ~SingleInstance();
    SingleInstance(const SingleInstance&) = delete;
    SingleInstance& operator=(const SingleInstance&) = delete;

    bool IsFirst() const { return isFirst; }

    // In the first: called on the user-interface thread when the program is started again.
    void Listen(std::function<void()> onSecondStart);

    // In the second: false when the first has not answered within 200 ms.
    static bool AskFirst();

private:
    int lock = -1; // a file that the system unlocks when the process ends, however it ends
    bool isFirst = false;
    QLocalServer server;
};

} // namespace platform
