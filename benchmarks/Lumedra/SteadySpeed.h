#pragma once

namespace platform {
class Application;
}

// Whether the program stays quick when somebody else writes the settings, with many viewports, while images arrive,
// with images that nearly fill the memory, and in long linked series. False when it does not.
//
// Further arguments choose among "settings", "viewports", "arrival", "memory" and "links".
// Under "strace -f -e trace=file,network" nothing may stand between "mouse moves begin" and "mouse moves end".
bool MeasureSteadySpeed(platform::Application& application);
