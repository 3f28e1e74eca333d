#pragma once

#include <QLocalServer>

#include <functional>

namespace platform {

// To be called before there is an application. Where no runtime folder is named, as under sudo, Qt takes one of its own
// and would tell the user so each time.
void NameRuntimeFolder();

// Lets a user run the program once with the same settings. A second start asks the first to come to the front, and
// ends.
class SingleInstance {
public:
    SingleInstance();
    ~SingleInstance();
    SingleInstance(const SingleInstance&) = delete;
    SingleInstance& operator=(const SingleInstance&) = delete;

    bool IsFirst(); // a second becomes it when the first has ended

    // In the first: called on the user-interface thread when the program is started again. Answers whether there is a
    // window to go on with.
    void Listen(std::function<bool()> onSecondStart);

    // In the second: false when the first has not come to the front within 200 ms.
    static bool AskFirst();

private:
    const int lock; // a file that the system unlocks when the process ends, however it ends
    QLocalServer server;
};

} // namespace platform
