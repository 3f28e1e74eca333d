#pragma once

namespace platform {
class Application;
}

// Searches, opens and scrolls studies in the whole program, which may have no more than 1,024 files open, alone and
// while 10,000 callers of all kinds are at its port. Tells how long the user has to wait for each answer. False when
// that is more than 2 s, or an image does not come.
bool ReadInCrowd(platform::Application& application);
