#pragma once

#include <functional>
#include <stop_token>
#include <string>

namespace platform {

// Something that the user has to wait for, because the next step needs it.
struct UserWait {
    std::function<bool()> isOver;         // asked every few milliseconds
    std::function<std::string()> getText; // what it is, and how far it has come
    std::string button = "Cancel";        // gives it up; empty: that cannot be done
};

// Returns when the wait is over. Windows go on painting, but take no orders; a dialog tells what the user waits for as
// soon as that takes longer than a moment. Posted work stays queued, so that no answer to something else changes what
// the caller holds. False when it was given up, by the user or because the program ends: then what was waited for still
// goes on.
bool LetUserWait(const UserWait& wait);

// Whether a handler further up the stack waits: for a dialog, a menu or an archive. It may hold what it works on.
bool IsAnyHandlerWaiting();

// For the end of a program whose display has gone: from now on nobody sees what he waits for, and events of the desktop
// are left alone, since Qt would end the program at the first.
void WaitWithoutDisplay();

// Has the work done on a thread of its own while the user waits as above; what it throws comes back to the caller. For
// work that waits in its turn, for the network say: it has to end soon after a stop is requested. On any other thread
// than that of the user interface it is simply done.
void RunInBackground(const std::function<std::string()>& getText,
                     const std::function<void(const std::stop_token&)>& work);
inline void RunInBackground(const std::string& text, const std::function<void(const std::stop_token&)>& work) {
    RunInBackground([&] { return text; }, work);
}

// For a dialog of the caller's that itself shows what the user waits for: as long as this lives, no other opens, and
// what is waited for is given up when the caller says so.
class WaitInDialog {
public:
    explicit WaitInDialog(std::function<bool()> isGivenUp);
    ~WaitInDialog();
    WaitInDialog(const WaitInDialog&) = delete;
    WaitInDialog& operator=(const WaitInDialog&) = delete;
};

} // namespace platform
