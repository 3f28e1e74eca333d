#pragma once

namespace platform {
class Application;
}

// Reads 300 studies of all kinds in the whole program, one patient after the other: opens, scrolls, windows, measures,
// closes. Tells after each round what the program holds, and in the end what it does when nobody uses it. False when
// that has grown from round to round, or the program does not rest.
bool ReadAllDay(platform::Application& application);
