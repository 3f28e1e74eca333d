#pragma once

namespace platform {
class Application;
}

// Runs the whole program with an archive that is silent, slow or stopped, and tells for each operation how long the
// windows were dead, whether the user could cancel it, and how long the program took to end in the middle of it. False
// when one of them took too long.
bool MeasureResponsiveness(platform::Application& application);
